import { findBridge } from '../../../bridge/page';
import { getPlatformLabel } from '../encode/runtimePlatform';
import type { FinishedVideo } from '../encode/videoRoute';
import type { Exporter, ExportResult, VideoExportConfig } from '../types';
import { ExportAttempt, type ExportEnvironment } from './ExportAttempt';
import { buildVuvavedarExportError } from './failureReport';
import { collectRuntimeDiagnostics, type ExportRuntimeDiagnostics } from './runtimeDiagnostics';

/** What the demuxer says when the recording can't be read on. */
const READING_FAILURE = /failed to fetch|error fetching|network ?error/i;

export function discardVideo({ tempFilePath }: FinishedVideo): void {
  if (tempFilePath === undefined) return;
  findBridge()
    .discardExportedTemp?.(tempFilePath)
    .catch(() => {});
}

/** Turns an edit into an MP4 file. */
export class ModernVideoExporter implements Exporter {
  private readonly cancelling = new AbortController();

  constructor(
    private readonly config: VideoExportConfig,
    private readonly environment: ExportEnvironment,
  ) {}

  async export(): Promise<ExportResult> {
    const { signal } = this.cancelling;
    const diagnostics = await collectRuntimeDiagnostics();
    for (let isSecondAttempt = false; ; isSecondAttempt = true) {
      const attempt = new ExportAttempt(this.config, this.environment, signal);
      try {
        const video = await attempt.run({ useFallbackMediaSource: isSecondAttempt });
        if (!signal.aborted) return { success: true, ...video, metrics: attempt.readMetrics() };
        discardVideo(video);
      } catch (error) {
        const mayTryAgain = !isSecondAttempt && READING_FAILURE.test(String(error));
        if (mayTryAgain && !signal.aborted) continue;
        if (!signal.aborted) {
          return {
            success: false,
            error: this.describeFailure(error, attempt, diagnostics, isSecondAttempt),
            metrics: attempt.readMetrics(),
          };
        }
      }
      return { success: false, error: 'Export cancelled', metrics: attempt.readMetrics() };
    }
  }

  /** Final: nothing of this export starts or goes on afterwards. */
  cancel(): void {
    this.cancelling.abort();
  }

  private describeFailure(
    error: unknown,
    attempt: ExportAttempt,
    diagnostics: ExportRuntimeDiagnostics,
    isSecondAttempt: boolean,
  ): string {
    const { source, opened, meter, totalFrames } = attempt;
    return buildVuvavedarExportError(error, {
      platformLabel: getPlatformLabel(),
      config: this.config,
      diagnostics,
      source,
      processedFrames: meter.frameCount,
      totalFrames,
      elapsedSec: meter.elapsedMs / 1000,
      isSecondAttempt,
      route: attempt.describeRoute(),
      tuning: opened?.tuning,
      nativeStartError: attempt.nativeStartError,
    });
  }
}
