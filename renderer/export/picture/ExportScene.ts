import {
  type CursorOverlayConfig,
  cursorOverlayConfigFrom,
} from '../../scene/cursor/cursorOverlayConfig';
import { videoShadowLayers } from '../../scene/frame/frameEffects';
import { computeFrameLayout, type SceneLayout, toSceneLayout } from '../../scene/frame/frameLayout';
import { cornerRadiusFromPercent } from '../../scene/frame/squircle';
import type { SharedMedia } from '../../scene/media/MediaDemuxer';
import type { SceneLook } from '../types';
import { BackgroundLayer, type SharedBackground } from './BackgroundLayer';
import { drawShadow } from './drawShadow';
import type { FrameContent, FrameScript, PlacedVideo } from './frameContent';
import { WebcamLayer } from './WebcamLayer';

/** What another thread needs to show the same background and webcam. */
export interface SharedScene {
  background: SharedBackground;
  webcam: SharedMedia | null;
}

/** Adds to the script of each frame the videos, and what never changes. */
export class ExportScene {
  readonly cursorConfig: CursorOverlayConfig;
  private readonly video: Omit<PlacedVideo, 'frame'>;
  private readonly shadow: FrameContent['shadow'];

  private constructor(
    look: SceneLook,
    private readonly background: BackgroundLayer,
    private readonly webcam: WebcamLayer | null,
  ) {
    this.cursorConfig = cursorOverlayConfigFrom(look);
    this.video = placeVideo(look, toSceneLayout(look, computeFrameLayout(look)));
    const intensity = look.showShadow ? look.shadowIntensity : 0;
    this.shadow = drawShadow(this.video.shape, videoShadowLayers(look.width, intensity));
  }

  static async open(look: SceneLook): Promise<ExportScene> {
    const layers = [BackgroundLayer.open(look), WebcamLayer.open(look)] as const;
    return new ExportScene(look, ...(await Promise.all(layers)));
  }

  static async join(look: SceneLook, { background, webcam }: SharedScene): Promise<ExportScene> {
    const layers = [
      BackgroundLayer.join(look, background),
      webcam && WebcamLayer.join(look, webcam),
    ] as const;
    return new ExportScene(look, ...(await Promise.all(layers)));
  }

  /** For one other thread; rejects when only the page can play one of the videos. */
  async share(): Promise<SharedScene> {
    const webcam = (await this.webcam?.share()) ?? null;
    return { background: await this.background.share(), webcam };
  }

  async compose(picture: VideoFrame, script: FrameScript): Promise<FrameContent> {
    const { sourceMs, outputMs, ...seen } = script;
    const [background, webcam] = await Promise.all([
      this.background.pictureAt(outputMs / 1000),
      this.webcam?.pictureAt(sourceMs / 1000, seen.camera.scale),
    ]);
    return {
      ...seen,
      background,
      shadow: this.shadow,
      video: { ...this.video, frame: picture },
      webcam: webcam ?? null,
    };
  }

  close(): void {
    this.background.close();
    this.webcam?.close();
  }
}

export function placeVideo(config: SceneLook, layout: SceneLayout): Omit<PlacedVideo, 'frame'> {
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
