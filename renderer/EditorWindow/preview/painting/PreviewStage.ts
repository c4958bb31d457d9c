import type { CursorTelemetrySample } from '../../../../bridge/records/recording';
import { say } from '../../../locales/say';
import type { InSource } from '../../../mediaTiming/clocks';
import type { ByPassage, Film } from '../../../mediaTiming/film';
import type { AppearanceSettings } from '../../../project/editFields';
import type { ZoomRegion } from '../../../project/types';
import { CameraPath } from '../../../scene/camera/CameraPath';
import { type CameraTransform, identityCamera } from '../../../scene/camera/cameraTransform';
import { preloadCursorAssets } from '../../../scene/cursor/cursorAssets';
import { CursorMotion } from '../../../scene/cursor/cursorMotion';
import { cursorOverlayConfigFrom } from '../../../scene/cursor/cursorOverlayConfig';
import {
  computeFrameLayout,
  type SceneLayout,
  toSceneLayout,
} from '../../../scene/frame/frameLayout';
import { hasGraphicsCard } from '../../../scene/frame/graphicsCard';
import type { PreviewCells } from '../previewCells';
import type { PreviewViewStore } from '../previewView';
import { isFrameDue } from './isFrameDue';
import { PagePainter } from './PagePainter';
import type { PreviewPainter } from './previewPainter';

/** What the stage shows. Each frame reads the latest, so a change never rebuilds anything. */
export interface PreviewSubject {
  look: AppearanceSettings;
  film: Film;
  zoomRegions: ByPassage<InSource<ZoomRegion>>;
  cursorTelemetry: readonly CursorTelemetrySample[];
  showCursor: boolean;
  /** The user places a zoom's focus, for which the whole picture must be seen while paused. */
  isChoosingFocus: boolean;
}

/** The page's own elements, one inside the other; the innermost holds the media element. */
export interface PreviewElements {
  host: HTMLElement;
  camera: HTMLElement;
  picture: HTMLElement;
}

interface PreviewStageOptions {
  elements: PreviewElements;
  cells: PreviewCells;
  view: PreviewViewStore;
  subject: PreviewSubject;
  onWarning(message: string): void;
}

const FRAME_MS = 1000 / 60;
/** A display with 60 frames a second isn't always exactly in step with the clock. */
const EARLY_MS = 3;

/** Computes what each frame of the preview holds, and lets a painter show it. */
export class PreviewStage {
  private subject: PreviewSubject;
  private painter: PreviewPainter | null = null;
  private video: HTMLVideoElement | null = null;
  private layout: SceneLayout | null = null;
  private hasCursor = false;
  private readonly cursor: CursorMotion;
  /** Made anew after each change of what it is reckoned from. */
  private path: CameraPath | null = null;
  private readonly resizeObserver = new ResizeObserver(() => this.arrange());
  private lastTimeMs: number | null = null;
  private wasPlaying = false;
  private lastTickMs = 0;
  private animation = 0;
  private isDestroyed = false;

  constructor(private readonly options: PreviewStageOptions) {
    this.subject = options.subject;
    this.cursor = new CursorMotion(cursorOverlayConfigFrom(options.subject.look));
  }

  async start(): Promise<void> {
    const painter = await this.createPainter();
    if (this.isDestroyed) painter.destroy();
    else this.setPainter(painter);
  }

  /** Loading the cursor takes so long that the first picture doesn't wait for it. */
  private async loadCursor(): Promise<void> {
    try {
      await preloadCursorAssets();
    } catch {
      this.options.onWarning(say('editor.messages.cursorLoadFailed'));
      return;
    }
    this.hasCursor = true;
    this.refresh();
  }

  private async createPainter(): Promise<PreviewPainter> {
    if (hasGraphicsCard()) {
      try {
        // Loaded only where it can be used.
        const { ScenePainter } = await import('./ScenePainter');
        return await ScenePainter.start(this.options.elements.host, {
          onPicture: () => this.wake(),
          onLost: () => {
            if (!this.isDestroyed) this.setPainter(this.createPagePainter());
          },
        });
      } catch (error) {
        console.warn('The preview does without the graphics card.', error);
      }
    }
    return this.createPagePainter();
  }

  private createPagePainter(): PreviewPainter {
    return new PagePainter(this.options.elements.camera, this.options.elements.picture);
  }

  private setPainter(painter: PreviewPainter): void {
    this.painter?.destroy();
    this.painter = painter;
    if (this.video) painter.bindVideo(this.video);
    this.layout = null;
    this.refresh();
  }

  /** Shows the element's picture until the returned function is called. */
  bindVideo(video: HTMLVideoElement): () => void {
    this.video = video;
    this.painter?.bindVideo(video);
    this.lastTimeMs = null;
    this.refresh();
    this.resizeObserver.observe(this.options.elements.host);
    if (!this.hasCursor) void this.loadCursor();
    const stopFollowing = this.options.view.subscribe(({ video }, previous) => {
      // Reports every change of the element to the view.
      this.wake();
      if (video && video !== previous.video) this.changeVideo(video);
    });
    return () => {
      stopFollowing();
      this.rest();
      this.resizeObserver.disconnect();
      this.painter?.unbindVideo();
      this.video = null;
      this.layout = null;
    };
  }

  /** To another element with the same recording. */
  private changeVideo(video: HTMLVideoElement): void {
    this.video = video;
    this.painter?.bindVideo(video);
    if (this.layout) this.painter?.arrange(this.layout, this.subject.look);
  }

  show(subject: PreviewSubject): void {
    this.subject = subject;
    this.path = null;
    this.refresh();
  }

  /** See `PreviewPainter`. */
  showScrubbed(picture: ImageData | null): void {
    this.painter?.showScrubbed(picture);
  }

  private refresh(): void {
    this.cursor.config = cursorOverlayConfigFrom(this.subject.look);
    this.arrange();
    // Otherwise a paused preview would keep the picture from before the change.
    if (!this.options.cells.isPlayingRef.current) this.requestSnap();
  }

  private requestSnap(): void {
    this.options.cells.shouldSnapPausedFrameRef.current = true;
  }

  /** Lays the scene out anew when the room, the padding, the crop or the corners have changed. */
  private arrange(): void {
    const { painter, video } = this;
    const { clientWidth: width, clientHeight: height } = this.options.elements.host;
    if (!painter || !video?.videoWidth || width === 0 || height === 0) return;
    const { look } = this.subject;
    const input = {
      width,
      height,
      padding: look.padding,
      cropRegion: look.cropRegion,
      videoWidth: video.videoWidth,
      videoHeight: video.videoHeight,
    };
    const layout = toSceneLayout(input, computeFrameLayout(input));
    painter.arrange(layout, look);
    this.wake();
    if (this.layout && isSameLayout(this.layout, layout)) return;
    this.layout = layout;
    this.path = null;
    this.requestSnap();
    this.options.view.setState({ layout });
  }

  /** Lets the next frame be computed, and those after it while the preview plays. */
  private wake(): void {
    if (!this.video) return;
    this.animation ||= requestAnimationFrame(this.tick);
  }

  private rest(): void {
    cancelAnimationFrame(this.animation);
    this.animation = 0;
  }

  private readonly tick = (): void => {
    this.animation = 0;
    const now = performance.now();
    if (now - this.lastTickMs < FRAME_MS - EARLY_MS) {
      this.wake();
      return;
    }
    this.lastTickMs = now;
    const isPlaying = this.options.cells.isPlayingRef.current;
    this.computeFrame();
    this.painter?.present(isPlaying);
    const { view } = this.options;
    const cameraBlur = this.painter?.cameraBlur ?? null;
    if (cameraBlur !== view.getState().cameraBlur) view.setState({ cameraBlur });
    // A browser that is asked for frames computes the whole page for each, also when nothing moves.
    if (isPlaying) this.wake();
  };

  private computeFrame(): void {
    const { layout, painter } = this;
    const { cells, view } = this.options;
    if (!layout || !painter) return;
    const { subject } = this;
    const timeMs = cells.currentTimeRef.current;
    const passage = cells.stretchRef.current?.passage ?? 0;
    const isPlaying = cells.isPlayingRef.current;
    // The whole picture is shown only while paused.
    const isOtherView = subject.isChoosingFocus && isPlaying !== this.wasPlaying;
    this.wasPlaying = isPlaying;
    const isRequested = cells.shouldSnapPausedFrameRef.current;
    const isSnapping = isRequested || cells.isSeekingRef.current;
    const moment = { timeMs, lastTimeMs: this.lastTimeMs, isPlaying, isSnapping };
    if (!isRequested && !isOtherView && !isFrameDue(moment)) return;

    cells.shouldSnapPausedFrameRef.current = false;
    this.lastTimeMs = timeMs;
    this.path ??= new CameraPath({ ...subject, layout, settings: subject.look });
    const camera =
      subject.isChoosingFocus && !isPlaying ? identityCamera : this.path.at(passage, timeMs);
    const cursor = this.hasCursor
      ? this.cursor.moveTo(
          subject.cursorTelemetry,
          timeMs,
          layout.maskRect,
          subject.showCursor,
          isSnapping ? this.path.shownSince(passage, timeMs) : null,
        )
      : null;
    const cursorConfig = this.cursor.config;
    painter.draw({ camera, cursor, cursorConfig, isPlaying, timeMs });
    if (!isSameCamera(view.getState().camera, camera)) view.setState({ camera });
  }

  destroy(): void {
    this.isDestroyed = true;
    this.rest();
    this.resizeObserver.disconnect();
    this.painter?.destroy();
    this.painter = null;
  }
}

function isSameCamera(a: CameraTransform, b: CameraTransform): boolean {
  return (
    Math.abs(a.scale - b.scale) < 0.001 && Math.abs(a.x - b.x) < 0.1 && Math.abs(a.y - b.y) < 0.1
  );
}

function isSameLayout(a: SceneLayout, b: SceneLayout): boolean {
  const [crop, otherCrop] = [a.maskRect.sourceCrop, b.maskRect.sourceCrop];
  return (
    a.stageSize.width === b.stageSize.width &&
    a.stageSize.height === b.stageSize.height &&
    a.baseScale === b.baseScale &&
    a.baseOffset.x === b.baseOffset.x &&
    a.baseOffset.y === b.baseOffset.y &&
    crop?.x === otherCrop?.x &&
    crop?.y === otherCrop?.y &&
    crop?.width === otherCrop?.width &&
    crop?.height === otherCrop?.height
  );
}
