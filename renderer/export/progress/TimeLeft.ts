interface Mark {
  atMs: number;
  frame: number;
}

/** The first frames take many times as long as others: threads start, and code is compiled. */
const WARM_UP_MS = 4000;
/** Before that, nobody can know it. */
const EARLIEST_MS = 8000;
/** Once this many estimates in a row differ by no more than this share of the rest, they are believed. */
const AGREEING = 4;
const LARGEST_SPREAD = 0.2;
/** What comes after the last frame, as a rule. */
const FINISHING_MS = 1000;

/** Estimates how long an export still takes. Says nothing until it can be said: nobody waits for "12:55 left". */
export class TimeLeft {
  private readonly warmUp: Mark[] = [];
  /** When the export would be done, as the latest reports saw it. */
  private readonly ends: number[] = [];
  private isKnown = false;

  constructor(private readonly totalFrames: number) {}

  /** In seconds; 0 while it isn't known. To be asked about once a second. */
  estimate({ atMs, frame }: Mark): number {
    const { warmUp, ends } = this;
    const drawingMs = atMs - (warmUp[0]?.atMs ?? atMs);
    if (drawingMs <= WARM_UP_MS) warmUp.push({ atMs, frame });
    const base = warmUp.findLast((mark) => atMs - mark.atMs >= drawingMs / 2)!;
    if (frame <= base.frame) return 0;
    const msPerFrame = (atMs - base.atMs) / (frame - base.frame);
    const leftMs = Math.max(0, this.totalFrames - frame) * msPerFrame + FINISHING_MS;
    ends.push(atMs + leftMs);
    if (ends.length > AGREEING) ends.shift();
    const spread = Math.max(...ends) - Math.min(...ends);
    this.isKnown ||=
      drawingMs >= EARLIEST_MS && ends.length === AGREEING && spread <= LARGEST_SPREAD * leftMs;
    return this.isKnown ? leftMs / 1000 : 0;
  }
}
