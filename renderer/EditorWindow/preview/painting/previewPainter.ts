import type { CameraBlur } from '../../../export/picture/frameContent';
import type { AppearanceSettings } from '../../../project/editFields';
import type { CameraTransform } from '../../../scene/camera/cameraTransform';
import type { CursorFrame } from '../../../scene/cursor/cursorMotion';
import type { CursorOverlayConfig } from '../../../scene/cursor/cursorOverlayConfig';
import type { SceneLayout } from '../../../scene/frame/frameLayout';

/**
 * Drawn smaller than this, a video needs a slower, smoother way of shrinking, or its letters break up.
 * Above, that would only make them softer.
 */
export const SMOOTHED_SCALE = 0.6;

/** What one frame of the preview holds, however it is painted. Stage pixels. */
export interface PaintedFrame {
  camera: CameraTransform;
  cursor: CursorFrame | null;
  cursorConfig: CursorOverlayConfig;
  isPlaying: boolean;
  timeMs: number;
}

export type PaintedLook = Pick<
  AppearanceSettings,
  'borderRadius' | 'zoomMotionBlur' | 'zoomMotionBlurTuning'
>;

/** Paints the framed video and the cursor. */
export interface PreviewPainter {
  /** How the latest frame was blurred by the camera's movement. */
  readonly cameraBlur: CameraBlur | null;
  /** Shows the element's picture from now on, instead of that of another one. */
  bindVideo(video: HTMLVideoElement): void;
  unbindVideo(): void;
  arrange(layout: SceneLayout, look: PaintedLook): void;
  draw(frame: PaintedFrame): void;
  /** Shows a picture in place of the element's, until that one has got its own; null when it has. */
  showScrubbed(picture: ImageData | null): void;
  /** Called at every tick, also when nothing has been drawn. */
  present(isPlaying: boolean): void;
  destroy(): void;
}
