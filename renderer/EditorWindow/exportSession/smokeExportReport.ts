/*
 * Describes the outcome of an unattended export and writes it as JSON. A failure before the export
 * carries the state that was being waited for; the later outcomes carry facts about the run, which
 * may include samples of its progress. The sampler gathers those samples in memory while the
 * export reports its progress, and the writer hands a finished report to the bridge as bytes.
 */
import { findBridge } from '../../../bridge/page';
import type { ExportFormat } from '../../../bridge/records/nativeExport';
import type { ExportProgress } from '../../export/progress/ExportProgress';
import type { ExportMetrics, PipelineModel } from '../../export/types';
import type { ExportEncodingMode } from '../../project/exportOptions';

interface SmokeProgressSample
  extends Pick<
    ExportProgress,
    | 'phase'
    | 'currentFrame'
    | 'totalFrames'
    | 'percentage'
    | 'estimatedTimeRemaining'
    | 'renderFps'
    | 'renderBackend'
    | 'encodeBackend'
    | 'encoderName'
  > {
  /** Since the start of the run, in whole milliseconds. */
  elapsedMs: number;
}

/** What an unattended export waits for. */
export interface SmokeReadyState {
  cursorTelemetrySourcePath: string | null;
  duration: number;
  hasVideoPath: boolean;
  isPreviewReady: boolean;
  loading: boolean;
  projectPath: string | null;
  videoSourcePath: string | null;
}

/**
 * `JSON.stringify` drops fields that are `undefined`, so an optional fact that isn't known is
 * absent from the file.
 */
interface RunFacts {
  format: ExportFormat;
  pipelineModel?: PipelineModel;
  backendPreference?: string;
  encodingMode?: ExportEncodingMode;
  shadowIntensity?: number;
  elapsedMs: number;
  progressSamples?: readonly SmokeProgressSample[];
  metrics?: ExportMetrics;
}

/** How an unattended export ended, and in which phase. Fields are written in the order given. */
export type SmokeExportReport =
  | { success: false; phase: 'ready' | 'load'; error: string; readyState: SmokeReadyState }
  | ({ success: false; phase: 'export' | 'save' | 'exception'; error: string } & RunFacts)
  | ({ success: true; phase: 'saved'; outputPath: string } & RunFacts);

/** Writes the report beside the video; one that can't be written changes nothing. */
export async function writeSmokeExportReport(
  outputPath: string | null,
  report: SmokeExportReport,
): Promise<void> {
  // Without a path for the video there is no place for the report either, and the caller simply
  // goes on.
  if (!outputPath) return;
  const bytes = new TextEncoder().encode(JSON.stringify(report, null, 2));
  // The path is extended, not changed: `out.mp4` gives `out.mp4.report.json`. If the bridge lacks
  // this method, `?.` skips the whole chain, `catch` included.
  await findBridge()
    .writeExportedVideoToPath?.(bytes, `${outputPath}.report.json`)
    .catch(() => {});
}

const SAMPLE_INTERVAL_MS = 1000;

/** Keeps about one report a second, each change of phase and the end. */
export function createSmokeProgressSampler(
  startedAtMs: number,
  now: () => number = () => performance.now(),
) {
  const samples: SmokeProgressSample[] = [];
  let latestMs = Number.NEGATIVE_INFINITY;
  return {
    samples: samples as readonly SmokeProgressSample[],
    record(progress: ExportProgress): void {
      // A missing phase counts as `extracting`, so a report without one doesn't look like a change
      // of phase after an `extracting` sample.
      const phase = progress.phase ?? 'extracting';
      const nowMs = now();
      const latest = samples.at(-1);
      // Lets the last frame through before the second is over. If 300 of 300 has just been kept,
      // the same count again in the same phase has to wait for the interval.
      const isLastFrame =
        progress.currentFrame >= progress.totalFrames &&
        latest?.currentFrame !== progress.currentFrame;
      const isWorthIt =
        phase !== latest?.phase || nowMs - latestMs >= SAMPLE_INTERVAL_MS || isLastFrame;
      if (!isWorthIt) return;
      // Counts from the last sample kept, not from the last call: with calls at 0, 600 and 1100 ms
      // in one phase, those at 0 and 1100 are kept, and the next is due at 2100.
      latestMs = nowMs;
      // `startedAtMs` has to come from the same clock as `now`, which is `performance.now()` by
      // default, or `elapsedMs` means nothing.
      samples.push({
        elapsedMs: Math.round(nowMs - startedAtMs),
        phase,
        currentFrame: progress.currentFrame,
        totalFrames: progress.totalFrames,
        percentage: progress.percentage,
        estimatedTimeRemaining: progress.estimatedTimeRemaining,
        renderFps: progress.renderFps,
        renderBackend: progress.renderBackend,
        encodeBackend: progress.encodeBackend,
        encoderName: progress.encoderName,
      });
    },
  };
}
