/*
 * Works out once where the video lies and what its shadow looks like, then joins these with the
 * script, the background and the webcam picture of each frame. It owns the layers it is given and
 * closes them.
 */
import {
  type CursorOverlayConfig,
  cursorOverlayConfigFrom,
} from '../../scene/cursor/cursorOverlayConfig';
import { videoShadowLayers } from '../../scene/frame/frameEffects';
import { computeFrameLayout, type SceneLayout, toSceneLayout } from '../../scene/frame/frameLayout';
import { cornerRadiusFromPercent } from '../../scene/frame/squircle';
import type { SceneLook } from '../types';
import { drawShadow } from './drawShadow';
import type { FrameContent, FrameScript, PlacedVideo } from './frameContent';
import type { SceneLayers } from './SceneLayers';

/** Completes the script of each frame with its videos and with the parts that never change. */
export class ExportScene {
  readonly cursorConfig: CursorOverlayConfig;
  private readonly video: Omit<PlacedVideo, 'frame'>;
  private readonly shadow: FrameContent['shadow'];

  constructor(
    look: SceneLook,
    private readonly layers: SceneLayers,
  ) {
    this.cursorConfig = cursorOverlayConfigFrom(look);
    this.video = placeVideo(look, toSceneLayout(look, computeFrameLayout(look)));
    // A shadow that is switched off is treated as one of no intensity.
    const intensity = look.showShadow ? look.shadowIntensity : 0;
    this.shadow = drawShadow(this.video.shape, videoShadowLayers(look.width, intensity));
  }

  async compose(picture: VideoFrame, script: FrameScript): Promise<FrameContent> {
    const { sourceMs, outputMs, ...seen } = script;
    const { layers } = this;
    // The background runs on the film's time and the webcam on the recording's. At outputMs 8000
    // and sourceMs 12000 they are asked for seconds 8 and 12.
    const [background, webcam] = await Promise.all([
      layers.background.pictureAt(outputMs / 1000),
      layers.webcam?.pictureAt(sourceMs / 1000, seen.camera.scale),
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
    this.layers.close();
  }
}

/**
 * The shape is what may be seen, the picture the whole video, which can reach beyond it and is
 * clipped by the painters. At a base scale of 0.5, a video of 1920 x 1080 becomes 960 x 540.
 */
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
