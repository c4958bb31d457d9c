import type { ExportMetrics } from '../types';
import { awaitWithExportTimeout, type ProgressWatchdog } from './finalizationLimits';

type Step =
  | 'metadataLoadMs'
  | 'rendererInitMs'
  | 'nativeSessionStartMs'
  | 'decodeLoopMs'
  | 'renderFrameMs'
  | 'frameCallbackMs'
  | 'finalizationMs';

/** One of the steps after the last frame. */
interface Stage {
  key: string;
  /** Names the stage in the message that appears when it takes too long. */
  name: string;
  /** Is told whom to tell of progress; without progress the stage is given up early. */
  onWatchdogChanged?(watchdog: ProgressWatchdog | null): void;
}

/** Finds out where the time of an export goes. */
export class ExportMeter {
  frameCount = 0;
  /** Seconds of the output. */
  effectiveDurationSec = 0;
  readonly stages: Record<string, number | object> = {};
  private readonly startedAtMs = performance.now();
  private readonly steps: Partial<Record<Step, number>> = {};

  async time<Result>(step: Step, work: () => Promise<Result>): Promise<Result> {
    const startedAtMs = performance.now();
    try {
      return await work();
    } finally {
      this.steps[step] = (this.steps[step] ?? 0) + performance.now() - startedAtMs;
    }
  }

  /** Gives up when it takes far too long. */
  async finishStage<Result>(
    { key, name, onWatchdogChanged }: Stage,
    work: () => Promise<Result>,
  ): Promise<Result> {
    const startedAtMs = performance.now();
    try {
      return await awaitWithExportTimeout({
        promise: work(),
        stage: name,
        effectiveDurationSec: this.effectiveDurationSec,
        progressAware: onWatchdogChanged !== undefined,
        onWatchdogChanged,
      });
    } finally {
      this.stages[key] = performance.now() - startedAtMs;
    }
  }

  get elapsedMs(): number {
    return performance.now() - this.startedAtMs;
  }

  /** Undefined before the first frame. */
  perFrame(ms = 0): number | undefined {
    return this.frameCount > 0 ? ms / this.frameCount : undefined;
  }

  read(): ExportMetrics {
    const { frameCount, effectiveDurationSec, stages, steps } = this;
    return {
      totalElapsedMs: this.elapsedMs,
      ...steps,
      frameCount,
      effectiveDurationSec: effectiveDurationSec || undefined,
      finalizationStageMs: Object.keys(stages).length > 0 ? { ...stages } : undefined,
      averageFrameCallbackMs: this.perFrame(steps.frameCallbackMs),
      averageRenderFrameMs: this.perFrame(steps.renderFrameMs),
    };
  }
}
