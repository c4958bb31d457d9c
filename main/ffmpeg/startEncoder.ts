import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { constants, setPriority } from 'node:os';
import { PassThrough, type Readable } from 'node:stream';
import { describeFfmpegFailure } from './ffmpegProcess';

/** FFmpeg at work on video that it is handed piece by piece. */
export interface Encoder {
  /** Settles once FFmpeg has taken the bytes. After a failure nothing more is taken. */
  write(data: Uint8Array): Promise<void>;
  /** Ends the video; settles when its file is complete. */
  finish(): Promise<void>;
  /** Settles once FFmpeg is gone. */
  kill(): Promise<void>;
  /** What it writes on its standard output, however long that waits to be read; null unless asked for. */
  output: Readable | null;
}

const stalledAfterMs = 15_000;
/** The first messages tell the reason, and a broken stream can cause one for each frame. */
const keptComplaints = 16_384;

/** Encodes with lower priority, so that the programs that people use meanwhile don't stutter. */
function letOthersGoFirst(pid: number) {
  try {
    setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
  } catch {
    // It has ended already, or the system doesn't allow it.
  }
}

/** Fails when FFmpeg can't be started. */
export async function startEncoder(
  ffmpegPath: string,
  args: readonly string[],
  /** What is live can't wait: its frames would be lost. */
  { timeLimitMs = stalledAfterMs, hasOutput = false, isLive = false } = {},
): Promise<Encoder> {
  const child = spawn(ffmpegPath, args, { stdio: ['pipe', 'pipe', 'pipe'] });
  const output = hasOutput ? new PassThrough({ highWaterMark: Number.MAX_SAFE_INTEGER }) : null;
  if (output) child.stdout.pipe(output);
  else child.stdout.resume();
  let stderr = '';
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    if (stderr.length < keptComplaints) stderr += text;
  });
  // `write` reports this error. Without a listener here, it would end the whole program.
  child.stdin.on('error', () => {});
  child.on('error', () => {});
  const ended = new Promise<void>((resolve, reject) => {
    child.once('close', (code, signal) => {
      if (code === 0) resolve();
      else reject(new Error(describeFfmpegFailure({ stderr, code, signal })));
    });
  });
  ended.catch(() => {});
  await once(child, 'spawn');
  if (!isLive) letOthersGoFirst(child.pid!);

  let failure: Error | null = null;

  const hand = (data: Uint8Array) =>
    new Promise<void>((resolve, reject) => {
      const timer = setTimeout(() => {
        reject(new Error('Timed out while waiting for native export writer backpressure to clear'));
      }, timeLimitMs);
      child.stdin.write(data, (error) => {
        clearTimeout(timer);
        // Node.js reports data as written that was still on its way when FFmpeg ended.
        if (error || child.stdin.destroyed) explainBrokenInput().catch(reject);
        else resolve();
      });
    });

  /**
   * The error of a broken pipe doesn't say why FFmpeg has ended. This waits for FFmpeg's own
   * reason.
   */
  async function explainBrokenInput(): Promise<never> {
    await ended;
    throw new Error('Native video export encoder is not accepting frames');
  }

  return {
    output,
    async write(data) {
      if (failure) throw failure;
      try {
        await hand(data);
      } catch (error) {
        failure = error as Error;
        throw error;
      }
    },
    async finish() {
      // After a failed write the file would be incomplete.
      if (failure) throw failure;
      child.stdin.end();
      await ended;
    },
    async kill() {
      child.stdin.destroy();
      child.kill('SIGKILL');
      await ended.catch(() => {});
    },
  };
}

/** One that is started when there is something to write. */
export function startLater(start: () => Promise<Encoder>): Encoder {
  let started: Promise<Encoder> | null = null;
  const open = () => {
    started ??= start();
    return started;
  };
  return {
    output: null,
    write: async (data) => (await open()).write(data),
    finish: async () => (await open()).finish(),
    async kill() {
      await (await started?.catch(() => null))?.kill();
    },
  };
}
