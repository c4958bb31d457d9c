import { computeRecordingElapsedMs } from '../../mediaTiming/mediaTime';

/** How long a recording has run without its pauses. Every time is one of `performance.now()`. */
export class RecordingClock {
  #startedAt = 0;
  #pausedMs = 0;
  #pausedAt: number | null = null;

  reset(now: number) {
    this.#startedAt = now;
    this.#pausedMs = 0;
    this.#pausedAt = null;
  }

  markPause(now: number) {
    this.#pausedAt ??= now;
  }

  closePause(now: number) {
    if (this.#pausedAt === null) return;
    this.#pausedMs += Math.max(0, now - this.#pausedAt);
    this.#pausedAt = null;
  }

  /** How long it has been paused until now. */
  paused(now: number): number {
    return Math.max(0, now - this.#startedAt - this.elapsed(now));
  }

  elapsed(now: number): number {
    return computeRecordingElapsedMs({
      startTimeMs: this.#startedAt,
      endTimeMs: now,
      accumulatedPausedDurationMs: this.#pausedMs,
      pauseStartedAtMs: this.#pausedAt,
    });
  }
}
