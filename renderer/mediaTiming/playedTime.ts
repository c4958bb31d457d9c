import { clamp } from '../project/clamp';
import type { SourceMs } from './clocks';
import { type Film, findFirst } from './film';

/** A part of the recording that the film shows without a break, at whatever speeds. */
interface Run {
  /** The first run of a passage also stands for all that comes before it. */
  fromMs: SourceMs;
  startMs: SourceMs;
  endMs: SourceMs;
  passage: number;
  /** How much of the recording has been shown before it. */
  playedMs: number;
}

/** A moment of the recording as the film shows it. */
export interface PlayedMoment {
  sourceMs: SourceMs;
  passage: number;
  /** From when to when the film shows the recording without a break. */
  startMs: SourceMs;
  endMs: SourceMs;
}

/** A media element rounds the position that it is given. */
const POSITION_TOLERANCE_MS = 1;

/**
 * How much of the recording a film has shown at each moment: source time in the film's order, without
 * what was cut out. What glides from frame to frame goes by it, at joints as well.
 */
export class PlayedTime {
  private readonly runs: Run[] = [];

  constructor({ stretches }: Film) {
    let playedMs = 0;
    for (const [index, { startMs, endMs, passage, run }] of stretches.entries()) {
      const last = this.runs.at(-1);
      if (last && stretches[index - 1]?.run === run) {
        last.endMs = endMs;
      } else {
        const fromMs = last?.passage === passage ? startMs : Number.NEGATIVE_INFINITY;
        this.runs.push({ fromMs, startMs, endMs, passage, playedMs });
      }
      playedMs += endMs - startMs;
    }
    // The film isn't known until the recording has been loaded.
    if (this.runs.length === 0) {
      const endMs = Number.POSITIVE_INFINITY;
      this.runs.push({ fromMs: 0, startMs: 0, endMs, passage: 0, playedMs: 0 });
    }
  }

  toPlayedMs(passage: number, sourceMs: SourceMs): number {
    const { startMs, endMs, playedMs } = this.findRun(
      (run) =>
        run.passage > passage ||
        (run.passage === passage && run.fromMs > sourceMs + POSITION_TOLERANCE_MS),
    );
    return playedMs + clamp(sourceMs, startMs, endMs) - startMs;
  }

  momentAt(playedMs: number): PlayedMoment {
    const run = this.findRun((each) => each.playedMs > playedMs);
    const { passage, startMs, endMs } = run;
    const sourceMs = Math.min(startMs + playedMs - run.playedMs, endMs);
    return { sourceMs, passage, startMs, endMs };
  }

  private findRun(isLater: (run: Run) => boolean): Run {
    return this.runs[Math.max(0, findFirst(this.runs, isLater) - 1)]!;
  }
}
