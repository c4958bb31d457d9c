import type { VideoSourceMetadata } from '../../../bridge/records/videoMetadata';
import { type Film, fitFilm, getFilmDurationMs } from '../../mediaTiming/film';
import { countFilmFrames } from '../../mediaTiming/filmFrames';
import { resolveMediaDurationSeconds } from '../../mediaTiming/mediaTime';
import { StreamingDecoder } from '../../scene/media/StreamingDecoder';
import {
  isNativeForced,
  type OpenedRoute,
  openRoute,
  type RouteEnvironment,
} from '../encode/openRoute';
import type { FinishedVideo } from '../encode/videoRoute';
import { toFrameTimes } from '../picture/frameContent';
import { ExportMeter } from '../progress/ExportMeter';
import type { ExportProgress } from '../progress/ExportProgress';
import { ExportProgressMeter, FRAMES_DONE } from '../progress/ExportProgressMeter';
import { ExportSound } from '../sound/ExportSound';
import { renderWholeVideo, type WholeVideo } from '../staticLayout/renderWholeVideo';
import type {
  ExportMetrics,
  ExportRendererConfig,
  RenderBackend,
  VideoExportConfig,
  VideoFrameCompositor,
} from '../types';

export interface ExportEnvironment extends RouteEnvironment {
  createCompositor(config: ExportRendererConfig): VideoFrameCompositor;
}

/** One way through an export, from opening the recording to the finished file. */
export class ExportAttempt {
  readonly meter = new ExportMeter();
  source?: VideoSourceMetadata;
  totalFrames = 0;
  opened?: OpenedRoute;
  /** Why the main process doesn't take part, where it was asked to. */
  nativeStartError?: string;
  private renderBackend?: RenderBackend;
  /** Known where the main process was asked to render the video by itself. */
  private whole?: WholeVideo;
  private readonly progress: ExportProgressMeter;
  /** What ends the parts that were opened, in that order; each can be called again. */
  private readonly closers: (() => void)[] = [];

  constructor(
    private readonly config: VideoExportConfig,
    private readonly environment: ExportEnvironment,
    /** Aborted when the user cancels. */
    private readonly signal: AbortSignal,
  ) {
    this.progress = new ExportProgressMeter(
      (progress) => {
        if (!signal.aborted) config.onProgress?.(progress);
      },
      () => this.describeRoute(),
    );
  }

  async run(options: { useFallbackMediaSource: boolean }): Promise<FinishedVideo> {
    // A cancel ends what runs, so that nobody waits for it; a part may still open something then.
    const close = () => this.close();
    this.signal.addEventListener('abort', close);
    try {
      const { meter, progress, signal } = this;
      if (isNativeForced(this.config)) {
        const hasCardProgram =
          this.environment.platform === 'win32' && this.config.experimentalNativeExport === true;
        const tools = { meter, progress, signal, hasCardProgram };
        this.whole = await renderWholeVideo(this.config, tools);
        if (this.whole.video) return this.whole.video;
        signal.throwIfAborted();
      }
      const { decoder, film } = await this.openSource(options);
      const sound = new ExportSound({ ...this.config, film }, this.source!, { meter, progress });
      this.closeLater(() => sound.close());
      await sound.check();
      const compositor = await this.createCompositor();
      const { route } = this.opened!;
      await route.start(this.totalFrames);
      this.signal.throwIfAborted();
      await meter.time('decodeLoopMs', () => this.drawFrames(decoder, film, compositor));
      return await meter.time('finalizationMs', async () => {
        progress.reportFinalizing(FRAMES_DONE);
        return route.finish(sound, { meter, progress });
      });
    } finally {
      this.signal.removeEventListener('abort', close);
      close();
    }
  }

  describeRoute(): Pick<
    ExportProgress,
    | 'renderBackend'
    | 'encodeBackend'
    | 'encoderName'
    | 'nativeStaticLayoutSkipReason'
    | 'nativeStaticLayoutSkipReasons'
  > {
    if (this.whole?.video) return { encodeBackend: 'ffmpeg', encoderName: this.whole.encoderName };
    const skipReasons = this.whole?.skipReasons;
    return {
      nativeStaticLayoutSkipReason: skipReasons?.[0],
      nativeStaticLayoutSkipReasons: skipReasons,
      renderBackend: this.renderBackend,
      encodeBackend: this.opened?.route.encodeBackend,
      encoderName: this.opened?.route.encoderName,
    };
  }

  readMetrics(): ExportMetrics {
    const { route, tuning } = this.opened ?? {};
    return {
      ...this.meter.read(),
      ...this.describeRoute(),
      encodeWaitMs: route?.waits.waitMs,
      encodeWaitEvents: route?.waits.waitCount,
      peakEncodeQueueSize: route?.waits.peakQueue,
      peakNativeWriteInFlight: route?.peakWritesInFlight,
      backpressureProfile: tuning?.name,
    };
  }

  private closeLater(close: () => void): void {
    this.closers.push(close);
    this.signal.throwIfAborted();
  }

  private close(): void {
    for (const closePart of this.closers.toReversed()) {
      try {
        closePart();
      } catch (error) {
        console.warn('A part of the export could not be closed:', error);
      }
    }
  }

  private async openSource(options: { useFallbackMediaSource: boolean }) {
    const { config, meter } = this;
    const opened = await meter.time('nativeSessionStartMs', () =>
      openRoute(config, this.environment, (reason) => {
        this.nativeStartError = reason;
      }),
    );
    this.opened = opened;
    this.closeLater(() => opened.route.close());

    const decoder = new StreamingDecoder(opened.tuning);
    this.closeLater(() => decoder.destroy());
    this.source = await meter.time('metadataLoadMs', () =>
      decoder.loadMetadata(config.videoUrl, options),
    );
    this.signal.throwIfAborted();
    const film = fitFilm(config.film, 1000 * resolveMediaDurationSeconds(this.source));
    meter.effectiveDurationSec = getFilmDurationMs(film) / 1000;
    this.totalFrames = countFilmFrames(film, config.frameRate);
    if (this.totalFrames < 1) {
      throw new Error('There is nothing to export: everything has been cut out of the recording.');
    }
    return { decoder, film };
  }

  private async createCompositor(): Promise<VideoFrameCompositor> {
    const { film, onProgress, ...look } = this.config;
    const { width: videoWidth, height: videoHeight } = this.source!;
    const compositor = this.environment.createCompositor({ ...look, videoWidth, videoHeight });
    this.closeLater(() => compositor.destroy());
    await this.meter.time('rendererInitMs', () => compositor.initialize());
    this.signal.throwIfAborted();
    this.renderBackend = compositor.getRendererBackend();
    return compositor;
  }

  private async drawFrames(
    decoder: StreamingDecoder,
    film: Film,
    compositor: VideoFrameCompositor,
  ): Promise<void> {
    const { meter, progress, signal } = this;
    const { frameRate } = this.config;
    const { route } = this.opened!;
    progress.start(this.totalFrames);
    await decoder.decodeAll(film, frameRate, (picture, frame) =>
      meter.time('frameCallbackMs', async () => {
        signal.throwIfAborted();
        await meter.time('renderFrameMs', () => compositor.renderFrame(picture, frame));
        signal.throwIfAborted();
        await route.encode(compositor.takeFrame(toFrameTimes(frame)), frame.index);
        meter.frameCount = frame.index + 1;
        progress.reportFrame(meter.frameCount);
      }),
    );
    signal.throwIfAborted();
  }
}
