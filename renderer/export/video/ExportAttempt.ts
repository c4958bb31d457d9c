/*
 * Takes one export from the recording to a video with sound. The main process may render the whole
 * picture; otherwise the page draws it, either in several lanes or frame by frame through a
 * compositor. Both ways end in `addSound`, which can be repeated alone on the same instance
 * because source and film stay in its fields. Parts are put on a list as they open and closed last
 * first, when the work ends and at once on a cancel. Progress and metrics read the same fields
 * while they are still being filled, so each may be undefined.
 */
import { errorMessage } from '../../../bridge/errorMessage';
import { describeExportFailure } from '../../../bridge/exportFailures';
import type { VideoSourceMetadata } from '../../../bridge/records/videoMetadata';
import { type Film, fitFilm, getFilmDurationMs } from '../../mediaTiming/film';
import { countFilmFrames } from '../../mediaTiming/filmFrames';
import { resolveMediaDurationSeconds } from '../../mediaTiming/mediaTime';
import { type OnFilmFrame, StreamingDecoder } from '../../scene/media/StreamingDecoder';
import {
  isNativeForced,
  type OpenedRoute,
  openRoute,
  type RouteEnvironment,
} from '../encode/openRoute';
import { discardVideo, type FinishedVideo } from '../encode/videoRoute';
import { ExportLanes } from '../lanes/ExportLanes';
import { LaneSupplies } from '../lanes/LaneSupplies';
import { toFrameTimes } from '../picture/frameContent';
import { ExportMeter } from '../progress/ExportMeter';
import type { ExportProgress } from '../progress/ExportProgress';
import { ExportProgressMeter, FRAMES_DONE } from '../progress/ExportProgressMeter';
import { settleAll } from '../settleAll';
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

/** The picture is done, and can be given its sound without being drawn again. */
export class SoundFailure extends Error {
  constructor(
    readonly video: FinishedVideo,
    cause: unknown,
  ) {
    super(errorMessage(cause), { cause });
  }
}

/** Starting a lane takes a second, so it is worth it only for more drawing than this. */
const LANE_SECONDS = 2;

/** One way through an export, from opening the recording to the finished file. */
export class ExportAttempt {
  readonly meter = new ExportMeter();
  /**
   * Set by `openSource`, or by `renderWhole` when the main process did the work; `openSound` can't
   * do without it.
   */
  source?: VideoSourceMetadata;
  totalFrames = 0;
  /** What is left of the edit's film in the recording. */
  private film?: Film;
  /**
   * Stays undefined when the main process rendered the whole picture, as no route is opened then.
   */
  opened?: OpenedRoute;
  /** Why the main process doesn't take part, where it was asked to. */
  nativeStartError?: string;
  private renderBackend?: RenderBackend;
  /**
   * Raised only once lanes have really opened, so a failed try still reports one.
   */
  private laneCount = 1;
  /** Begun before the first frame. */
  private sound: ExportSound | null = null;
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
    // Work that is still running after a cancel may report progress, which is dropped here. The
    // route is passed as a function because it isn't known yet and changes as parts open.
    this.progress = new ExportProgressMeter(
      (progress) => {
        if (!signal.aborted) config.onProgress?.(progress);
      },
      () => this.describeRoute(),
    );
  }

  /** Fails with a `SoundFailure` when only the sound is missing. */
  run(options: { useFallbackMediaSource: boolean }): Promise<FinishedVideo> {
    // The main process goes first; null from it leads to drawing. The fallback option concerns
    // only the page's own decoder.
    return this.closeAfter(async () => {
      const video = (await this.renderWhole()) ?? (await this.drawVideo(options));
      return this.addSound(video);
    });
  }

  /** Tries the last step of `run` again. */
  retrySound(video: FinishedVideo): Promise<FinishedVideo> {
    // Needs the source and film of an earlier `run` on this instance. The sound of that run has
    // been let go, so a new one is opened.
    return this.closeAfter(() => this.addSound(video));
  }

  /**
   * After a cancel the caller doesn't wait for running work; parts that still open are closed at
   * once.
   */
  private async closeAfter<Result>(work: () => Promise<Result>): Promise<Result> {
    // On a cancel this runs at once, and again when the work settles, to catch parts that finished
    // opening in between.
    const close = () => this.close();
    this.signal.addEventListener('abort', close);
    try {
      return await work();
    } finally {
      this.signal.removeEventListener('abort', close);
      close();
    }
  }

  /** Lets the main process render the whole edit, where it can. */
  private async renderWhole(): Promise<FinishedVideo | null> {
    const { config, meter, progress, signal } = this;
    if (!isNativeForced(config)) return null;
    const hasCardProgram =
      this.environment.platform === 'win32' && config.experimentalNativeExport === true;
    // Kept even when there is no video, because `describeRoute` reports its skip reasons.
    this.whole = await renderWholeVideo(config, { meter, progress, signal, hasCardProgram });
    if (!this.whole.video) {
      // Without this, a cancel during the render could go on to draw the frames.
      signal.throwIfAborted();
      return null;
    }
    const { video, film, source } = this.whole;
    this.source = source;
    this.setFilm(film);
    // No frames were counted here one by one, so the finished picture counts as the full number.
    meter.frameCount = this.totalFrames;
    return video;
  }

  /**
   * The source, the lanes' supplies and the route open side by side, as none needs another. Look
   * and sound need the source and the fitted film, and lanes also need the route, so they come
   * after. The route is started last, when the frame total and the sound's description are known.
   */
  private async drawVideo(options: { useFallbackMediaSource: boolean }): Promise<FinishedVideo> {
    const { meter, progress, signal } = this;
    const decoder = new StreamingDecoder();
    this.closeLater(() => decoder.destroy());
    const [film, supplies] = await settleAll([
      this.openSource(decoder, options),
      this.openLaneSupplies(),
      this.openRoute(),
    ]);
    const look = this.describeLook();
    const sound = this.openSound();
    this.sound = sound;
    const [lanes] = await settleAll([
      supplies && this.openLanes(look, supplies, decoder, film),
      // Checked before the drawing starts, which may take hours.
      sound.check(),
    ]);
    // Exactly one of lanes and compositor exists from here on, which the `lanes!` below relies on.
    const compositor = lanes ? null : await this.createCompositor(look);
    const { route } = this.opened!;
    await route.start(this.totalFrames, sound.describeForFfmpeg());
    signal.throwIfAborted();
    progress.start(this.totalFrames);
    sound.startMixing();
    await meter.time('decodeLoopMs', async () => {
      if (compositor) await this.drawFrames(decoder, film, compositor);
      else await lanes!.run((count) => this.countFrames(count));
    });
    // Keeps a cancelled export from being finished into a file.
    signal.throwIfAborted();
    return meter.time('finalizationMs', async () => {
      progress.reportFinalizing(FRAMES_DONE);
      return route.finish({ meter, progress });
    });
  }

  private openSound(): ExportSound {
    const { config, film, source, meter, progress } = this;
    const sound = new ExportSound({ ...config, film: film! }, source!, { meter, progress });
    this.closeLater(() => sound.close());
    return sound;
  }

  /**
   * Uses the sound that `drawVideo` prepared, or opens one when the main process made the picture
   * or this is a retry. On failure the video isn't deleted but handed on inside the
   * `SoundFailure`, so that only the sound has to be made again. A cancel while the sound is being
   * added discards it.
   */
  private async addSound(video: FinishedVideo): Promise<FinishedVideo> {
    const sound = this.sound ?? this.openSound();
    // The next try makes its own sound.
    this.sound = null;
    const discard = () => discardVideo(video);
    this.signal.addEventListener('abort', discard);
    try {
      this.signal.throwIfAborted();
      return await this.meter.time('finalizationMs', () => sound.addTo(video));
    } catch (error) {
      throw new SoundFailure(video, error);
    } finally {
      this.signal.removeEventListener('abort', discard);
    }
  }

  /**
   * Sets film, duration and frame total together, so they can't disagree. One second at 30 frames
   * per second gives a duration of 1 and a total of 30.
   */
  private setFilm(film: Film): void {
    this.film = film;
    this.meter.effectiveDurationSec = getFilmDurationMs(film) / 1000;
    this.totalFrames = countFilmFrames(film, this.config.frameRate);
  }

  describeRoute(): Pick<
    ExportProgress,
    | 'renderBackend'
    | 'encodeBackend'
    | 'encoderName'
    | 'nativeStaticLayoutSkipReason'
    | 'nativeStaticLayoutSkipReasons'
  > {
    // A whole video from the main process has neither a route nor skip reasons, so its encoder is
    // named directly.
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

  /**
   * Can be called after a failure at any stage: whatever wasn't opened is left undefined. Later
   * entries win over those of the same name from the meter.
   */
  readMetrics(): ExportMetrics {
    const { route, tuning } = this.opened ?? {};
    return {
      ...this.meter.read(),
      ...this.describeRoute(),
      encodeWaitMs: route?.waits?.waitMs,
      averageEncodeWaitMs: this.meter.perFrame(route?.waits?.waitMs),
      encodeWaitEvents: route?.waits?.waitCount,
      peakEncodeQueueSize: route?.waits?.peakQueue,
      peakNativeWriteInFlight: route?.peakWritesInFlight,
      backpressureProfile: tuning?.name,
      laneCount: this.laneCount,
    };
  }

  /**
   * The part is listed before the check can throw. The other way round, a part that opened during
   * a cancel would be missing from the list and `close` would never reach it.
   */
  private closeLater(close: () => void): void {
    this.closers.push(close);
    this.signal.throwIfAborted();
  }

  /**
   * Goes backwards because later parts use earlier ones; lanes, for example, work with the
   * supplies and the decoder. One that fails to close doesn't keep the others open. The list isn't
   * emptied, so a second call closes them all again.
   */
  private close(): void {
    for (const closePart of this.closers.toReversed()) {
      try {
        closePart();
      } catch (error) {
        console.warn('A part of the export could not be closed:', error);
      }
    }
  }

  private async openRoute(): Promise<void> {
    const { config, environment, meter } = this;
    const opened = await meter.time('nativeSessionStartMs', () =>
      openRoute(config, environment, (reason) => {
        this.nativeStartError = reason;
      }),
    );
    this.opened = opened;
    this.closeLater(() => opened.route.close());
  }

  /** Opens the recording, and answers the part of the film that it really contains. */
  private async openSource(
    decoder: StreamingDecoder,
    options: { useFallbackMediaSource: boolean },
  ): Promise<Film> {
    const { config, meter } = this;
    this.source = await meter.time('metadataLoadMs', () =>
      decoder.loadMetadata(config.videoUrl, options),
    );
    this.signal.throwIfAborted();
    // The edit may ask for more than the recording holds. `setFilm` has to run before the check
    // below, since it works out `totalFrames`.
    const film = fitFilm(config.film, 1000 * resolveMediaDurationSeconds(this.source));
    this.setFilm(film);
    if (this.totalFrames < 1) {
      throw new Error(describeExportFailure('nothingLeft'));
    }
    return film;
  }

  /**
   * Each lane needs at least two seconds of film: with 4 lanes allowed, 7 seconds give 3 and 3
   * seconds give 1. Very short films give 0, which callers treat like 1, as no lanes.
   */
  private countLanes(film: Film): number {
    const seconds = getFilmDurationMs(film) / 1000;
    const { laneCount = 1 } = this.environment;
    return Math.min(laneCount, Math.floor(seconds / LANE_SECONDS));
  }

  /** Null where the page draws by itself. */
  private async openLaneSupplies(): Promise<LaneSupplies | null> {
    const { config } = this;
    // Counts with the film of the config, because the recording is still being opened. `openLanes`
    // counts again with the fitted film and may arrive at fewer.
    const laneCount = this.countLanes(config.film);
    if (laneCount < 2) return null;
    const supplies = await LaneSupplies.open(config, laneCount);
    this.closeLater(() => supplies.close());
    return supplies;
  }

  /**
   * Needs `openSource` to be done, for the size of the recording and the fitted film. The progress
   * callback is taken out because it is no part of the look.
   */
  private describeLook(): ExportRendererConfig {
    const { onProgress, ...look } = this.config;
    const { width: videoWidth, height: videoHeight } = this.source!;
    return { ...look, film: this.film!, videoWidth, videoHeight };
  }

  /** Null where the page has to draw the frames, one after another. */
  private async openLanes(
    look: ExportRendererConfig,
    supplies: LaneSupplies,
    decoder: StreamingDecoder,
    film: Film,
  ): Promise<ExportLanes | null> {
    const laneCount = this.countLanes(film);
    const encoding = this.opened!.route.sharedEncoding;
    // A route without a shared encoding can't take frames from lanes. Null makes `drawVideo`
    // create a compositor instead.
    if (laneCount < 2 || !encoding) return null;
    const { frameRate } = this.config;
    const request = { look, supplies, film, frameRate, decoder, encoding };
    try {
      const lanes = await this.meter.time('rendererInitMs', () =>
        ExportLanes.open(request, laneCount),
      );
      this.closeLater(() => lanes.close());
      this.renderBackend = 'canvas';
      this.laneCount = laneCount;
      return lanes;
    } catch (error) {
      // Only a real failure may fall back to the compositor; a cancel has to end the export.
      this.signal.throwIfAborted();
      console.warn('The frames are drawn one after another.', error);
      return null;
    }
  }

  private async createCompositor(look: ExportRendererConfig): Promise<VideoFrameCompositor> {
    const compositor = this.environment.createCompositor(look);
    // Registered before `initialize`, so a compositor that fails or is cancelled halfway is
    // destroyed too.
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
    const { meter, signal } = this;
    const { frameRate } = this.config;
    const { route, tuning } = this.opened!;
    const drawFrame: OnFilmFrame = (picture, frame) =>
      meter.time('frameCallbackMs', async () => {
        signal.throwIfAborted();
        await meter.time('renderFrameMs', () => compositor.renderFrame(picture, frame));
        // Checked again after the wait, because a cancel destroys the compositor at once and no
        // frame may be taken from it then.
        signal.throwIfAborted();
        await route.encode(compositor.takeFrame(toFrameTimes(frame)), frame.index);
        // The index starts at 0, so the first frame makes the count 1. It is counted only after
        // the route has accepted it.
        this.countFrames(frame.index + 1);
      });
    await decoder.decodeAll(film, frameRate, drawFrame, tuning);
  }

  /**
   * Takes the number of frames done so far, not an increment; lanes and the compositor both report
   * this way.
   */
  private countFrames(count: number): void {
    this.meter.frameCount = count;
    this.progress.reportFrame(count);
  }
}
