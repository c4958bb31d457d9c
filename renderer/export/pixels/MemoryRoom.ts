import type { PixelMemory } from './PixelMemory';

/** Room whose length may change. */
export class MemoryRoom {
  private address = 0;
  private length = 0;

  constructor(private readonly memory: PixelMemory) {}

  /** What was in it stays, as long as there is enough room. */
  take(length: number): number {
    if (length > this.length) {
      // A quarter more than is needed, so that slow growth doesn't ask for new room at each step.
      this.length = this.length ? 1.25 * length : length;
      this.address = this.memory.allocate(this.length);
    }
    return this.address;
  }
}
