import type { Stereo } from './stereo';

const LOUDEST = 0.985;
/**
 * Encoders add to the loudest samples. Sounds that were raised would then peak above full scale, all the
 * time.
 */
export const LOUDEST_RAISED = 0.8;
/** Gains are found for so many samples at once, a millisecond. */
const STEP = 48;
/**
 * How many steps the limiter looks ahead: enough to turn the sound down so gently that nobody hears
 * it.
 */
const AHEAD_STEPS = 6;
/** How much of the way back to full volume it goes in each step. */
const RELEASE = 0.01;

/** The gain under which nothing of a step is too loud; 1 for most. */
function findNeededGains([left, right]: Stereo, loudest: number): Float32Array {
  const needed = new Float32Array(Math.ceil(left.length / STEP)).fill(1);
  for (let i = 0; i < left.length; i++) {
    const peak = Math.max(Math.abs(left[i]!), Math.abs(right[i]!));
    const step = Math.floor(i / STEP);
    if (peak * needed[step]! > loudest) needed[step] = loudest / peak;
  }
  return needed;
}

/**
 * Turns loud passages down before they come, where several sounds together would be cut off at the
 * top. Blocks come out one later than they go in.
 */
export class Limiter {
  private waiting: { block: Stereo; needed: Float32Array } | null = null;
  private gain = 1;

  constructor(private readonly loudest = LOUDEST) {}

  /** The block before this one; null ends the sound. */
  push(block: Stereo | null): Stereo | null {
    const next = block && { block, needed: findNeededGains(block, this.loudest) };
    const { waiting } = this;
    this.waiting = next;
    if (waiting) this.limit(waiting.block, waiting.needed, next?.needed ?? new Float32Array(0));
    return waiting?.block ?? null;
  }

  private limit(block: Stereo, needed: Float32Array, following: Float32Array): void {
    const needAt = (step: number) =>
      step < needed.length ? needed[step]! : (following[step - needed.length] ?? 1);
    for (let step = 0; step < needed.length; step++) {
      let target = 1;
      for (let ahead = 0; ahead <= AHEAD_STEPS; ahead++) {
        // The gain falls gradually towards a loud step that is still further ahead.
        const share = ahead <= 1 ? 1 : (AHEAD_STEPS + 1 - ahead) / AHEAD_STEPS;
        target = Math.min(target, 1 - share * (1 - needAt(step + ahead)));
      }
      const from = this.gain;
      const to = Math.min(target, from + RELEASE * (1 - from));
      this.gain = to;
      if (from === 1 && to === 1) continue;
      const start = step * STEP;
      const count = Math.min(STEP, block[0].length - start);
      for (const samples of block) {
        for (let i = 0; i < count; i++) {
          const gain = from + ((to - from) * (i + 1)) / count;
          const limited = gain * samples[start + i]!;
          samples[start + i] = Math.max(-this.loudest, Math.min(this.loudest, limited));
        }
      }
    }
  }
}
