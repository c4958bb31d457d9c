import type { Span } from '../../project/types';

/** A frame is shown this long before its time at most. */
export const MOST_EARLY_MS = 50;
const TOLERANCE_MS = 1;
/**
 * Where recording and output have about the same rate, each frame gets its turn, although it comes a
 * little early or late: up to this part of an output frame.
 */
const MOST_SHIFTED = 0.75;
const isSameRate = (intervalMs: number, stepMs: number) =>
  0.6 * stepMs < intervalMs && intervalMs < 1.5 * stepMs;

const timeOf = (frame: TimedFrame) => frame.timestamp / 1000;

/** Frames in the order in which they are shown, or only their times. */
export interface FrameQueue<Frame> {
  /** The end has been reached and every frame was taken. */
  readonly isOver: boolean;
  /**
   * Null after the last frame, and once this is closed. The caller owns the frame and closes it.
   */
  next(): Promise<Frame | null>;
  close(): void;
}

/** Microseconds. */
export type TimedFrame = Pick<VideoFrame, 'timestamp' | 'close'>;

/** Which part of the recording is shown. */
interface ShownSpan extends Span {
  /** From one output frame to the next. */
  stepMs: number;
}

/**
 * Finds for times that grow the decoded frame that belongs to them, and closes each frame once a
 * later one has taken its place.
 */
export class FramePicker<Frame extends TimedFrame = VideoFrame> {
  private held: Frame | null = null;
  private next: Frame | null = null;
  private lastIntervalMs = 0;

  constructor(private readonly reader: Pick<FrameQueue<Frame>, 'next' | 'isOver'>) {}

  /** Where the video ends, once its last frame has been picked. */
  get endTime(): number | null {
    const isLast = this.held && !this.next && this.reader.isOver;
    return isLast ? timeOf(this.held!) + this.lastIntervalMs : null;
  }

  /** The frame stays this picker's. Null when there is none at all. */
  async pick(time: number, span?: ShownSpan): Promise<Frame | null> {
    for (let passed = 0; ; passed++) {
      this.next ??= await this.reader.next();
      if (!this.next) return this.held;
      if (this.held) {
        const [held, next] = [timeOf(this.held), timeOf(this.next)];
        if (!this.takesOver(held, next, time, passed, span)) return this.held;
      }
      if (this.held) this.lastIntervalMs = timeOf(this.next) - timeOf(this.held);
      this.held?.close();
      this.held = this.next;
      this.next = null;
    }
  }

  close(): void {
    this.held?.close();
    this.next?.close();
    this.held = null;
    this.next = null;
  }

  private takesOver(
    held: number,
    next: number,
    time: number,
    /** Frames that have taken over since the last pick. */
    passed: number,
    span?: ShownSpan,
  ): boolean {
    if (span) {
      if (next >= span.endMs - TOLERANCE_MS) return false;
      const firstShown = span.startMs - TOLERANCE_MS;
      if (next < firstShown) return true;
      // Within a frame of a cut, the picture from before the cut isn't shown, since what was cut
      // away must not flash up. Where nothing had moved since, it is the right picture.
      if (held < firstShown && next <= span.startMs + span.stepMs) return true;
    }
    if (span && held >= span.startMs && isSameRate(next - held, span.stepMs)) {
      const shift = (passed === 0 ? next - time : time - held) / span.stepMs;
      return passed === 0 ? shift < MOST_SHIFTED : shift > MOST_SHIFTED;
    }
    // Normally the nearest frame is shown. But a recording has no new frames while its screen
    // stands still, so a frame that comes after such a pause is shown at most `MOST_EARLY_MS`
    // before its time.
    return time > Math.max((held + next) / 2, next - MOST_EARLY_MS);
  }
}
