/*
 * Lets the drawn cursor trail the recorded one with two springs, one for each axis, that share one
 * clock. Every update steps them by the time since the previous one, so updates must come in
 * rising time order to be smoothed. The first update, a jump back in time or a smoothing factor of
 * zero or less puts the cursor right on the target.
 */
import { createSpringState, landSpring, resetSpringState, stepSpring } from '../motion/spring';
import { cursorSpringConfig, type SpringTuning } from '../motion/springConfigs';

/** The cursor's position as fractions of the captured frame, chasing the recorded one. */
export class SmoothedCursorState {
  smoothingFactor: number;
  springTuning: SpringTuning;
  private readonly xSpring = createSpringState(0.5);
  private readonly ySpring = createSpringState(0.5);
  private lastTimeMs: number | null = null;

  constructor(options: { smoothingFactor: number; springTuning: SpringTuning }) {
    this.smoothingFactor = options.smoothingFactor;
    this.springTuning = options.springTuning;
  }

  get x(): number {
    return this.xSpring.value;
  }

  get y(): number {
    return this.ySpring.value;
  }

  update(x: number, y: number, timeMs: number): void {
    const { lastTimeMs } = this;
    if (lastTimeMs === null || this.smoothingFactor <= 0 || timeMs < lastTimeMs) {
      this.snapTo(x, y, timeMs);
      return;
    }
    // A second update at the same time still moves the springs, by 1 ms.
    const stepMs = Math.max(1, timeMs - lastTimeMs);
    const config = cursorSpringConfig(this.smoothingFactor, this.springTuning);
    stepSpring(this.xSpring, x, stepMs, config);
    stepSpring(this.ySpring, y, stepMs, config);
    this.lastTimeMs = timeMs;
  }

  snapTo(x: number, y: number, timeMs: number): void {
    landSpring(this.xSpring, x);
    landSpring(this.ySpring, y);
    this.lastTimeMs = timeMs;
  }

  reset(): void {
    resetSpringState(this.xSpring);
    resetSpringState(this.ySpring);
    this.lastTimeMs = null;
  }
}
