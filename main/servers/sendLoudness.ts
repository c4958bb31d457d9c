import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { ServerResponse } from 'node:http';
import { constants, setPriority } from 'node:os';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { hasErrorCode } from '../ground/hasErrorCode';
import type { Pause } from './Pause';

/** Whatever the file has: so the page can tell which time a level belongs to. */
const sampleRate = 48_000;

/** What is told of each stretch of a sound. */
interface LoudnessRequest {
  samplesPerLevel: number;
  /** The level of its mean power follows that of its loudest sample. */
  hasMeans: boolean;
}

function loudnessArgs(path: string, { samplesPerLevel, hasMeans }: LoudnessRequest): string[] {
  const levels = hasMeans ? 'Peak_level+RMS_level' : 'Peak_level';
  const filters = [
    // Silence where the sound begins late or has a gap.
    `aresample=${sampleRate}:async=1:first_pts=0`,
    `asetnsamples=n=${samplesPerLevel}:p=0`,
    `astats=metadata=1:reset=1:measure_perchannel=none:measure_overall=${levels}`,
    'ametadata=print:file=-',
  ];
  return [
    ...['-v', 'error', '-nostdin', '-i', path, '-map', '0:a:0'],
    ...['-af', filters.join(), '-f', 'null', '-'],
  ];
}

/** From FFmpeg's lines, with levels in decibels, to 32-bit numbers from 0 to 1. */
function createLevelReader(pause: Pause | null): Transform {
  let rest = '';
  return new Transform({
    async transform(text: Buffer, _, done) {
      // FFmpeg stands still as soon as nobody takes its lines.
      await pause?.whenOver();
      const lines = (rest + text.toString('latin1')).split('\n');
      rest = lines.pop()!;
      const levels = lines
        .filter((line) => line.startsWith('lavfi'))
        .map(
          (line) =>
            10 ** (Number(line.slice(line.indexOf('=') + 1).replace('inf', 'Infinity')) / 20),
        );
      done(null, Buffer.from(Float32Array.from(levels).buffer));
    },
  });
}

/**
 * Sends how loud a file's sound is, stretch by stretch, as fast as FFmpeg reads: hours of it in seconds,
 * for which a page needs minutes.
 */
export async function sendLoudness(
  ffmpegPath: string,
  path: string,
  request: LoudnessRequest,
  response: ServerResponse,
  pause: Pause | null,
): Promise<void> {
  const child = spawn(ffmpegPath, loudnessArgs(path, request), {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  await once(child, 'spawn');
  try {
    // Runs with lower priority, because the recording may be playing meanwhile.
    setPriority(child.pid!, constants.priority.PRIORITY_LOW);
    const ended = once(child, 'exit');
    response.setHeader('Content-Type', 'application/octet-stream');
    await pipeline(child.stdout, createLevelReader(pause), response, { end: false });
    const [code] = await ended;
    if (code !== 0) throw new Error(`FFmpeg exited with code ${code}`);
    response.end();
  } catch (error) {
    // The page was closed, or has cancelled the request.
    if (!hasErrorCode(error, 'ERR_STREAM_PREMATURE_CLOSE')) throw error;
  } finally {
    child.kill('SIGKILL');
  }
}
