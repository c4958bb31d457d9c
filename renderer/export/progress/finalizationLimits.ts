import { describeExportFailure } from '../../../bridge/exportFailures';
import { clamp } from '../../project/clamp';

/** How far an export has come after its last picture: render progress 0 to 100, sound 0 to 1. */
export interface FinalizationProgressState {
  lastRenderProgress: number;
  lastAudioProgress: number;
}

export const INITIAL_FINALIZATION_PROGRESS: FinalizationProgressState = {
  lastRenderProgress: -1,
  lastAudioProgress: -1,
};

const furthest = (last: number, now: number | undefined, most: number) =>
  now !== undefined && Number.isFinite(now) ? Math.max(last, clamp(now, 0, most)) : last;

/** Progress never goes back; `progressed` tells whether anything has moved on. */
export function mergeFinalizationProgress({
  renderProgress,
  audioProgress,
  state,
}: {
  renderProgress?: number;
  audioProgress?: number;
  state: FinalizationProgressState;
}): FinalizationProgressState & { progressed: boolean } {
  const lastRenderProgress = furthest(state.lastRenderProgress, renderProgress, 100);
  const lastAudioProgress = furthest(state.lastAudioProgress, audioProgress, 1);
  return {
    progressed:
      lastRenderProgress > state.lastRenderProgress || lastAudioProgress > state.lastAudioProgress,
    lastRenderProgress,
    lastAudioProgress,
  };
}

interface Stage {
  /** Seconds of the output: the longer it is, the longer each stage may take. */
  effectiveDurationSec: number;
}

const MINUTE_MS = 60_000;

/** Writing a large file anew on a slow disk takes as long as half of playing it. */
function exportStageTimeoutMs({ effectiveDurationSec }: Stage): number {
  const isKnown = Number.isFinite(effectiveDurationSec);
  return 10 * MINUTE_MS + (isKnown ? 500 * Math.max(0, effectiveDurationSec) : 0);
}

function progressWatchdogTimeoutMs(stage: Stage): number {
  return Math.min(Math.floor(exportStageTimeoutMs(stage) / 4), 5 * MINUTE_MS);
}

/** Gives up when work that should report progress reports none for too long. */
export interface ProgressWatchdog {
  refreshProgress(): void;
}

/**
 * Waits for a stage of an export, up to a limit. After the limit the work itself still goes on, and
 * the caller has to clean it up.
 */
export async function awaitWithExportTimeout<Result>({
  promise,
  stage,
  progressAware = false,
  onWatchdogChanged = () => {},
  ...limits
}: Stage & {
  promise: Promise<Result>;
  /** For the message. */
  stage: string;
  progressAware?: boolean;
  onWatchdogChanged?(watchdog: ProgressWatchdog | null): void;
}): Promise<Result> {
  const timers: Partial<Record<'stage' | 'progress', ReturnType<typeof setTimeout>>> = {};
  const timeout = new Promise<never>((_, reject) => {
    const giveUp = (after: string) =>
      reject(new Error(`${describeExportFailure('stuck')} during ${stage} after ${after}`));
    const stageMs = exportStageTimeoutMs(limits);
    timers.stage = setTimeout(giveUp, stageMs, `${Math.ceil(stageMs / MINUTE_MS)} minutes`);
    if (!progressAware) return;
    const progressMs = progressWatchdogTimeoutMs(limits);
    const seconds = Math.ceil(progressMs / 1000);
    const refreshProgress = () => {
      clearTimeout(timers.progress);
      timers.progress = setTimeout(
        giveUp,
        progressMs,
        `${seconds} seconds without observable progress`,
      );
    };
    onWatchdogChanged({ refreshProgress });
    refreshProgress();
  });
  try {
    return await Promise.race([promise, timeout]);
  } finally {
    clearTimeout(timers.stage);
    clearTimeout(timers.progress);
    onWatchdogChanged(null);
  }
}
