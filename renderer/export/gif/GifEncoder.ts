import { awaitedLater } from '../../../bridge/awaitedLater';
import type { GifFrame } from './encodeGifFrame';
import { keepUnchanged } from './keepUnchanged';

const TRAILER = Uint8Array.of(0x3b);
const MOST_WORKERS = 8;

/** One processor is left for drawing the frames. */
export function countGifWorkers(processors = 4): number {
  return Math.max(1, Math.min(MOST_WORKERS, processors - 1));
}

/** Compresses the frames of a GIF in workers while the next ones are drawn. */
export class GifEncoder {
  private readonly parts: Promise<Uint8Array<ArrayBuffer>>[] = [];
  private readonly workers: Worker[] = [];
  private readonly idle: Worker[] = [];
  private readonly waiting: ((worker: Worker) => void)[] = [];
  private readonly shown: Uint32Array;
  private encodedCount = 0;
  private stop!: (reason: Error) => void;
  /** Rejects when the encoder is closed, or one of its workers ends. */
  private readonly stopped = new Promise<never>((_, reject) => {
    this.stop = reject;
  });

  constructor(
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
    const worker = await Promise.race([this.takeWorker(), this.stopped]);
    keepUnchanged(pixels, this.shown);
    const { width, height, repeat } = this.options;
    const isFirst = this.parts.length === 0;
    const task: GifFrame = { pixels, width, height, delay, ...(isFirst && { repeat }) };
    this.parts.push(awaitedLater(Promise.race([this.encode(worker, task), this.stopped])));
  }

  async finish(): Promise<Blob> {
    return new Blob([...(await Promise.all(this.parts)), TRAILER], { type: 'image/gif' });
  }

  close(): void {
    this.stop(new Error('The GIF encoder is closed'));
    for (const worker of this.workers) worker.terminate();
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
