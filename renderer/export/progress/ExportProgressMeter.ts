import type { ExportProgress } from './ExportProgress';
import {
  type FinalizationProgressState,
  INITIAL_FINALIZATION_PROGRESS,
  mergeFinalizationProgress,
  type ProgressWatchdog,
} from './finalizationLimits';
import { TimeLeft } from './TimeLeft';

/**
 * Every report redraws the window for a while. Without a graphics card that takes a processor from the
 * export itself.
 */
const REPORT_INTERVAL_MS = 1000;
/** The shown speed is measured over about a second. */
const SAMPLE_MS = 1000;
const SHORTEST_SAMPLE_MS = 500;
/** How much of the shown speed is the latest one. */
const LATEST_SHARE = 0.65;

/** The percentage at the last frame; what follows takes the rest. */
export const FRAMES_DONE = 96;

/** Tells the owner of an export how far it is. */
export class ExportProgressMeter {
  /** Of the stage that runs now, if it has to show progress. */
  watchdog: ProgressWatchdog | null = null;
  private totalFrames = 0;
  private timeLeft = new TimeLeft(0);
  private sample = { atMs: 0, frame: 0 };
  private shownFps = 0;
  /** Never falls, also when the export starts again by another route. */
  private percentage = 0;
  private reportedAtMs = Number.NEGATIVE_INFINITY;
  private finalization: FinalizationProgressState = INITIAL_FINALIZATION_PROGRESS;

  constructor(
    private readonly onProgress: (progress: ExportProgress) => void,
    /** What is known of the way that the export takes. */
    private readonly describeRoute: () => Partial<ExportProgress>,
    private readonly now: () => number = () => performance.now(),
  ) {}

  /** The first frame is about to be drawn. */
  start(totalFrames: number): void {
    this.totalFrames = totalFrames;
    this.timeLeft = new TimeLeft(totalFrames);
    this.sample = { atMs: this.now(), frame: 0 };
  }

  /** What draws the frames is still being made ready. */
  reportPreparing(): void {
    this.onProgress({
      ...this.describeRoute(),
      currentFrame: 0,
      totalFrames: this.totalFrames,
      percentage: 0,
      estimatedTimeRemaining: 0,
      phase: 'preparing',
    });
  }

  reportFrame(frame: number): void {
    const nowMs = this.now();
    const isLast = frame === this.totalFrames;
    if (!isLast && nowMs - this.reportedAtMs < REPORT_INTERVAL_MS) return;
    this.reportedAtMs = nowMs;
    this.measureSpeed(frame, nowMs);
    const percentage = FRAMES_DONE * Math.min(1, frame / this.totalFrames);
    this.percentage = Math.max(this.percentage, percentage);
    this.onProgress({
      ...this.describeRoute(),
      currentFrame: frame,
      totalFrames: this.totalFrames,
      percentage: this.percentage,
      estimatedTimeRemaining: isLast ? 0 : this.timeLeft.estimate({ atMs: nowMs, frame }),
      renderFps: this.shownFps,
      phase: 'extracting',
    });
  }

  /** `renderProgress` goes to 100, the sound's fraction to 1. */
  reportFinalizing(renderProgress: number, audioProgress?: number): void {
    const merged = mergeFinalizationProgress({
      renderProgress,
      audioProgress,
      state: this.finalization,
    });
    if (merged.progressed) this.watchdog?.refreshProgress();
    const nowMs = this.now();
    const isNewStep = merged.lastRenderProgress > this.finalization.lastRenderProgress;
    this.finalization = merged;
    if (!isNewStep && nowMs - this.reportedAtMs < REPORT_INTERVAL_MS) return;
    this.reportedAtMs = nowMs;
    this.onProgress({
      ...this.describeRoute(),
      currentFrame: this.totalFrames,
      totalFrames: this.totalFrames,
      percentage: merged.lastRenderProgress,
      estimatedTimeRemaining: 0,
      renderFps: this.shownFps,
      phase: 'finalizing',
      renderProgress: merged.lastRenderProgress,
      ...(audioProgress !== undefined && { audioProgress: merged.lastAudioProgress }),
    });
  }

  private measureSpeed(frame: number, nowMs: number): void {
    const spanMs = Math.max(nowMs - this.sample.atMs, 1);
    const latestFps = (1000 * (frame - this.sample.frame)) / spanMs;
    const isLast = frame === this.totalFrames;
    if (this.shownFps === 0) this.shownFps = latestFps;
    else if (spanMs >= SHORTEST_SAMPLE_MS || isLast) {
      this.shownFps = (1 - LATEST_SHARE) * this.shownFps + LATEST_SHARE * latestFps;
    }
    if (spanMs >= SAMPLE_MS || isLast) this.sample = { atMs: nowMs, frame };
  }
}
