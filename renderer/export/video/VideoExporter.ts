/*
 * Makes a single attempt with a CPU renderer and reports success or failure as a result object.
 * The settings and the environment are put together first, then the attempt runs under the abort
 * signal that `cancel` triggers. Whichever way it ends without success, control reaches the last
 * `return`, and a video that nobody will receive is discarded on the way.
 */
import { errorMessage } from '../../../bridge/errorMessage';
import { getRuntimePlatform } from '../encode/runtimePlatform';
import { discardVideo } from '../encode/videoRoute';
import { CpuExportRenderer } from '../picture/CpuExportRenderer';
import type { Exporter, ExportResult, VideoExportConfig } from '../types';
import { ExportAttempt, SoundFailure } from './ExportAttempt';

/** The exporter of the legacy pipeline: a processor draws every frame, and nothing is tried twice. */
export class VideoExporter implements Exporter {
  private readonly cancelling = new AbortController();

  constructor(private readonly config: VideoExportConfig) {}

  async export(): Promise<ExportResult> {
    const { signal } = this.cancelling;
    // The overrides stand after the spread, since the later property wins; placed before it, they
    // would give way to the caller's values.
    const config: VideoExportConfig = {
      ...this.config,
      backendPreference: 'auto',
      experimentalNvidiaCudaExport: false,
    };
    const environment = {
      Encoder: VideoEncoder,
      platform: getRuntimePlatform(),
      hardwareConcurrency: navigator.hardwareConcurrency,
      createCompositor: (look: ConstructorParameters<typeof CpuExportRenderer>[0]) =>
        new CpuExportRenderer(look, { isVideo: true }),
    };
    const attempt = new ExportAttempt(config, environment, signal);
    // Stays as it is when the export was cancelled, even if the attempt threw because of that.
    let error = 'Export cancelled';
    try {
      const video = await attempt.run({ useFallbackMediaSource: false });
      if (!signal.aborted) return { success: true, ...video, metrics: attempt.readMetrics() };
      discardVideo(video);
    } catch (failure) {
      // This pipeline runs without a user who could try the sound again.
      if (failure instanceof SoundFailure) discardVideo(failure.video);
      if (!signal.aborted) error = errorMessage(failure);
    }
    return { success: false, error, metrics: attempt.readMetrics() };
  }

  cancel(): void {
    this.cancelling.abort();
  }
}
