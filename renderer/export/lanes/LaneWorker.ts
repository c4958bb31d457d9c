/*
 * Turns messages to and from a worker into promises. `call` posts a name with its argument and
 * leaves its promise in `waiting`; a plain answer resolves it, while a failure ends the worker for
 * good. Packets may arrive in between and go to `onPacket` without settling the call.
 */
import type { LaneAnswer, LaneCalls, LanePacket } from './laneMessages';

/** The page's end of a lane. It carries out one call at a time. */
export class LaneWorker {
  private readonly worker = new Worker(new URL('./lane.worker.ts', import.meta.url), {
    type: 'module',
  });
  private failure: Error | null = null;
  private waiting: { resolve(): void; reject(error: Error): void } | null = null;
  onPacket: (packet: LanePacket) => void = () => {};

  constructor() {
    this.worker.onmessage = ({ data }: MessageEvent<LaneAnswer>) => {
      if (data.status === 'encoded') this.onPacket(data.packet);
      else if (data.status === 'failed') this.end(new Error(data.message));
      else this.waiting?.resolve();
    };
    this.worker.onerror = (event) =>
      this.end(new Error(event.message || 'A part of the export stopped'));
  }

  call<Name extends keyof LaneCalls>(
    name: Name,
    argument?: Parameters<LaneCalls[Name]>[0],
    transfer: Transferable[] = [],
  ): Promise<void> {
    if (this.failure) return Promise.reject(this.failure);
    return new Promise((resolve, reject) => {
      // There is one place for a pending call, so the next may only be made after the answer.
      this.waiting = { resolve, reject };
      this.worker.postMessage({ name, argument }, transfer);
    });
  }

  close(): void {
    this.end(new Error('The export has ended'));
  }

  private end(reason: Error): void {
    // The first reason stays: closing after a failure doesn't replace it, and later calls are
    // rejected with it.
    this.failure ??= reason;
    this.worker.terminate();
    this.waiting?.reject(this.failure);
  }
}
