import { awaitedLater } from '../../../bridge/awaitedLater';
import type { FinishedFile } from '../types';
import type { GifFrame } from './encodeGifFrame';
import type { GifFile } from './GifFile';
import { keepUnchanged } from './keepUnchanged';

const TRAILER = Uint8Array.of(0x3b);
const MOST_WORKERS = 8;
/** Finished frames that wait in memory, where writing them takes longer than drawing. */
const MOST_UNWRITTEN = 16;

/** One processor is left for drawing the frames. */
export function countGifWorkers(processors = 4): number {
  return Math.max(1, Math.min(MOST_WORKERS, processors - 1));
}

/** Compresses the frames of a GIF in workers and writes them, while the next ones are drawn. */
export class GifEncoder {
  /** Of each frame that isn't in the file yet, when it will be. */
  private readonly unwritten: Promise<void>[] = [];
  private isEmpty = true;
  private readonly workers: Worker[] = [];
  private readonly idle: Worker[] = [];
  private readonly waiting: ((worker: Worker) => void)[] = [];
  private readonly shown: Uint32Array;
  private encodedCount = 0;
  private stop!: (reason: Error) => void;
  /** Rejects when the encoder is closed, one of its workers ends, or the file can't be written. */
  private readonly stopped = new Promise<never>((_, reject) => {
    this.stop = reject;
  });

  constructor(
    private readonly file: GifFile,
    private readonly options: {
      width: number;
      height: number;
      repeat: number;
      workerCount: number;
      onProgress?(encodedFrames: number): void;
    },
  ) {
    this.shown = new Uint32Array(options.width * options.height);
    this.stopped.catch(() => {});
    for (let index = 0; index < options.workerCount; index++) this.addWorker();
  }

  /** Closes the frame, and waits until a worker is free: never more wait than there are workers. */
  async addFrame(frame: VideoFrame, delay: number): Promise<void> {
    const pixels = await takePixels(frame);
    if (this.unwritten.length >= MOST_UNWRITTEN) await this.unwritten[0];
    const worker = await Promise.race([this.takeWorker(), this.stopped]);
    keepUnchanged(pixels, this.shown);
    const { width, height, repeat } = this.options;
    const task: GifFrame = { pixels, width, height, delay, ...(this.isEmpty && { repeat }) };
    this.isEmpty = false;
    this.write(awaitedLater(Promise.race([this.encode(worker, task), this.stopped])));
  }

  async finish(): Promise<FinishedFile> {
    await this.unwritten.at(-1);
    await this.file.add(TRAILER);
    return this.file.finish();
  }

  close(): void {
    this.stop(new Error('The GIF encoder is closed'));
    for (const worker of this.workers) worker.terminate();
  }

  /** Frames are finished in any order, and written in their own. */
  private write(encoded: Promise<Uint8Array<ArrayBuffer>>): void {
    const before = this.unwritten.at(-1);
    const written = (async () => {
      await before;
      await this.file.add(await encoded);
      this.unwritten.shift();
    })();
    written.catch((error) => this.stop(error));
    this.unwritten.push(written);
  }

  private addWorker(): void {
    const worker = new Worker(new URL('./gifFrame.worker.ts', import.meta.url), { type: 'module' });
    worker.onerror = ({ message }) => this.stop(new Error(message || 'The GIF encoder has failed'));
    this.workers.push(worker);
    this.idle.push(worker);
  }

  private takeWorker(): Promise<Worker> {
    const worker = this.idle.pop();
    return worker ? Promise.resolve(worker) : new Promise((resolve) => this.waiting.push(resolve));
  }

  private releaseWorker(worker: Worker): void {
    const next = this.waiting.shift();
    if (next) next(worker);
    else this.idle.push(worker);
  }

  private encode(worker: Worker, frame: GifFrame): Promise<Uint8Array<ArrayBuffer>> {
    return new Promise((resolve) => {
      worker.onmessage = ({ data }: MessageEvent<Uint8Array<ArrayBuffer>>) => {
        this.releaseWorker(worker);
        this.options.onProgress?.(++this.encodedCount);
        resolve(data);
      };
      worker.postMessage(frame, [frame.pixels.buffer as ArrayBuffer]);
    });
  }
}

async function takePixels(frame: VideoFrame): Promise<Uint32Array> {
  try {
    const pixels = new Uint32Array(frame.codedWidth * frame.codedHeight);
    await frame.copyTo(pixels, { format: 'RGBX' });
    return pixels;
  } finally {
    frame.close();
  }
}
