import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { ServerResponse } from 'node:http';
import { constants, setPriority } from 'node:os';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { inputArgs } from '../ffmpeg/inputArgs';
import { hasErrorCode } from '../ground/hasErrorCode';
import { LevelMeter, type LoudnessRequest } from './LevelMeter';
import type { Pause } from './Pause';

/** Whatever the file has: so the page can tell which time a level belongs to. */
const sampleRate = 48_000;

const loudnessArgs = (path: string, startTime: number) => [
  ...['-v', 'error', '-nostdin', ...(startTime > 0 ? ['-ss', `${startTime}`] : [])],
  ...[...inputArgs(path), '-map', '0:a:0'],
  // Silence where the sound begins late or has a gap.
  ...['-af', `aresample=${sampleRate}:async=1:first_pts=0`],
  // Levels are counted here: FFmpeg's own statistics take as long as the decoding.
  // A title would stand before the samples, whatever it says.
  ...['-map_metadata', '-1'],
  ...['-c:a', 'pcm_s16le', '-f', 'wav', '-flush_packets', '0', '-'],
];

function createLevelReader(request: LoudnessRequest, pause: Pause | null): Transform {
  const meter = new LevelMeter(request);
  const toBytes = (levels: readonly number[]) => Buffer.from(Float32Array.from(levels).buffer);
  return new Transform({
    async transform(piece: Buffer, _, done) {
      // FFmpeg stands still as soon as nobody takes what it writes.
      await pause?.whenOver();
      done(null, toBytes(meter.read(piece)));
    },
    flush: (done) => done(null, toBytes(meter.end())),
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
  await pause?.whenOver();
  const child = spawn(ffmpegPath, loudnessArgs(path, request.startTime), {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  await once(child, 'spawn');
  try {
    // Runs with lower priority, because the recording may be playing meanwhile.
    setPriority(child.pid!, constants.priority.PRIORITY_LOW);
    const ended = once(child, 'exit');
    response.setHeader('Content-Type', 'application/octet-stream');
    await pipeline(child.stdout, createLevelReader(request, pause), response, { end: false });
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
