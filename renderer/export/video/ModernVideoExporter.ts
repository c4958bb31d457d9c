/*
 * Runs an export in at most two attempts and turns the outcome of each into a result object, so
 * that a failed attempt comes back as a value. A finished video goes through `deliver`, which
 * still checks for cancellation, and an error goes through `giveUp`, which has the report written.
 * If only the sound failed, the result keeps the silent video and offers a function that leads
 * back into the same two methods. A single abort signal, never renewed, spans all of this.
 */
import { errorMessage } from '../../../bridge/errorMessage';
import { getPlatformLabel } from '../encode/runtimePlatform';
import { discardVideo, type FinishedVideo } from '../encode/videoRoute';
import type { Exporter, ExportResult, VideoExportConfig } from '../types';
import { ExportAttempt, type ExportEnvironment, SoundFailure } from './ExportAttempt';
import { buildVuvavedarExportError } from './failureReport';
import { collectRuntimeDiagnostics, type ExportRuntimeDiagnostics } from './runtimeDiagnostics';

/** What the demuxer says when the recording can't be read on. */
const READING_FAILURE = /failed to fetch|error fetching|network ?error/i;

/** Turns an edit into an MP4 file. */
export class ModernVideoExporter implements Exporter {
  private readonly cancelling = new AbortController();

  constructor(
    private readonly config: VideoExportConfig,
    private readonly environment: ExportEnvironment,
  ) {}

  async export(): Promise<ExportResult> {
    const { signal } = this.cancelling;
    // Started but not awaited, so the attempt isn't held up; the promise is awaited only when a
    // failure has to be described.
    const diagnostics = collectRuntimeDiagnostics();
    for (let isSecondAttempt = false; ; isSecondAttempt = true) {
      const attempt = new ExportAttempt(this.config, this.environment, signal);
      // Bound to this attempt and its number, so that a later failure of `addSound` is still
      // reported with the facts of the attempt it belongs to.
      const describe = (error: unknown) =>
        this.describeFailure(error, attempt, diagnostics, isSecondAttempt);
      try {
        const video = await attempt.run({ useFallbackMediaSource: isSecondAttempt });
        return this.deliver(video, attempt);
      } catch (error) {
        // A `SoundFailure` is ruled out whatever its text says, because it brings a finished
        // picture that a second attempt would throw away.
        const isReadingFailure =
          !(error instanceof SoundFailure) && READING_FAILURE.test(`${error}`);
        if (isSecondAttempt || !isReadingFailure || signal.aborted) {
          return await this.giveUp(error, attempt, describe);
        }
      }
    }
  }

  private deliver(video: FinishedVideo, attempt: ExportAttempt): ExportResult {
    const metrics = attempt.readMetrics();
    // A cancel can arrive when the video is already finished, so the signal is read once more; the
    // unwanted video is then discarded.
    if (!this.cancelling.signal.aborted) return { success: true, ...video, metrics };
    discardVideo(video);
    return { success: false, error: 'Export cancelled', metrics };
  }

  private async giveUp(
    error: unknown,
    attempt: ExportAttempt,
    describe: (error: unknown) => Promise<string>,
  ): Promise<ExportResult> {
    const metrics = attempt.readMetrics();
    const silentVideo = error instanceof SoundFailure ? error.video : null;
    if (this.cancelling.signal.aborted) {
      if (silentVideo) discardVideo(silentVideo);
      return { success: false, error: 'Export cancelled', metrics };
    }
    const reason = errorMessage(error);
    const result = { success: false, error: await describe(error), reason, metrics } as const;
    // Without a silent video there is nothing to add sound to, so the offer is left out.
    if (!silentVideo) return result;
    // A retry that ends in another `SoundFailure` passes through `giveUp` again and so yields a
    // new offer with that failure's video.
    const addSound = () =>
      attempt.retrySound(silentVideo).then(
        (video) => this.deliver(video, attempt),
        (failure) => this.giveUp(failure, attempt, describe),
      );
    return { ...result, withoutSound: { ...silentVideo, addSound } };
  }

  /** Final: nothing of this export starts or goes on afterwards. */
  cancel(): void {
    this.cancelling.abort();
  }

  private async describeFailure(
    error: unknown,
    attempt: ExportAttempt,
    diagnostics: Promise<ExportRuntimeDiagnostics>,
    isSecondAttempt: boolean,
  ): Promise<string> {
    // Read at the moment of failure; `opened` may still be missing then, and the tuning with it.
    const { source, opened, meter, totalFrames } = attempt;
    return buildVuvavedarExportError(error, {
      platformLabel: getPlatformLabel(),
      config: this.config,
      diagnostics: await diagnostics,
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
