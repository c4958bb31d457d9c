import type { FilmMoment } from '../../mediaTiming/filmFrames';
import type { TemporalMotionBlurConfig } from '../../project/temporalMotionBlur';
import { preloadCursorAssets } from '../../scene/cursor/cursorAssets';
import type { CursorOverlayConfig } from '../../scene/cursor/cursorOverlayConfig';
import { videoShadowLayers } from '../../scene/frame/frameEffects';
import { computeFrameLayout, type SceneLayout, toSceneLayout } from '../../scene/frame/frameLayout';
import { cornerRadiusFromPercent } from '../../scene/frame/squircle';
import type { ExportRendererConfig } from '../types';
import { BackgroundLayer } from './BackgroundLayer';
import { drawShadow } from './drawShadow';
import type { FrameContent, PlacedVideo } from './frameContent';
import { OverlayPictures } from './OverlayPictures';
import { SceneMotion } from './SceneMotion';
import { WebcamLayer } from './WebcamLayer';

interface SceneParts {
  layout: SceneLayout;
  hasCursor: boolean;
  background: BackgroundLayer;
  webcam: WebcamLayer | null;
  overlays: OverlayPictures;
}

/** Computes what each frame of an export shows, with the functions by which the preview does. */
export class ExportScene {
  private readonly motion: SceneMotion;
  private readonly video: Omit<PlacedVideo, 'frame'>;
  private readonly shadow: FrameContent['shadow'];

  private constructor(
    config: ExportRendererConfig,
    private readonly parts: SceneParts,
  ) {
    const { layout } = parts;
    this.motion = new SceneMotion(config, layout);
    this.video = placeVideo(config, layout);
    const intensity = config.showShadow ? config.shadowIntensity : 0;
    this.shadow = drawShadow(this.video.shape, videoShadowLayers(config.width, intensity));
  }

  static async open(config: ExportRendererConfig): Promise<ExportScene> {
    const layout = toSceneLayout(config, computeFrameLayout(config));
    const [hasCursor, background, webcam, overlays] = await Promise.all([
      loadCursor(),
      BackgroundLayer.open(config),
      WebcamLayer.open(config),
      OverlayPictures.prepare(config, layout.maskRect),
    ]);
    return new ExportScene(config, { layout, hasCursor, background, webcam, overlays });
  }

  get cursorConfig(): CursorOverlayConfig {
    return this.motion.cursorConfig;
  }

  async compose(
    picture: VideoFrame,
    moment: FilmMoment,
    shutter?: TemporalMotionBlurConfig,
  ): Promise<FrameContent> {
    const { background, webcam, overlays, hasCursor } = this.parts;
    const { sourceMs, outputMs, durationMs, passage } = moment;
    const { camera, cameraBlur, cursor } = this.motion.advance(moment);
    const [backgroundPicture, webcamPicture, annotations] = await Promise.all([
      background.pictureAt(outputMs / 1000),
      webcam?.pictureAt(sourceMs / 1000, camera.scale),
      overlays.annotationsAt(passage, sourceMs, camera.scale),
    ]);
    return {
      background: backgroundPicture,
      camera,
      cameraBlur,
      shutter: shutter && this.motion.sampleShutter(durationMs, shutter),
      shadow: this.shadow,
      video: { ...this.video, frame: picture },
      cursor: hasCursor ? cursor : null,
      annotations,
      webcam: webcamPicture ?? null,
      caption: overlays.captionAt(sourceMs),
    };
  }

  close(): void {
    this.parts.background.close();
    this.parts.webcam?.close();
  }
}

/** Without its images an edit is exported without a cursor. */
async function loadCursor(): Promise<boolean> {
  try {
    await preloadCursorAssets();
    return true;
  } catch (error) {
    console.warn('The cursor images could not be loaded.', error);
    return false;
  }
}

export function placeVideo(
  config: ExportRendererConfig,
  layout: SceneLayout,
): Omit<PlacedVideo, 'frame'> {
  const { maskRect, baseOffset, baseScale } = layout;
  const { x, y, width, height } = maskRect;
  const radius = cornerRadiusFromPercent(width, height, config.borderRadius);
  return {
    shape: { x, y, width, height, radius },
    picture: {
      ...baseOffset,
      width: config.videoWidth * baseScale,
      height: config.videoHeight * baseScale,
    },
  };
}
