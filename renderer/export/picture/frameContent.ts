import type { FilmMoment } from '../../mediaTiming/filmFrames';
import type { AnnotationRegion } from '../../project/types';
import type { MotionBlurTarget, ZoomBlurTarget } from '../../scene/camera/applyCameraTransform';
import type { CameraTransform } from '../../scene/camera/cameraTransform';
import type { CursorFrame } from '../../scene/cursor/cursorMotion';
import type { CursorOverlayConfig } from '../../scene/cursor/cursorOverlayConfig';
import type { Rect, RoundedRect } from '../../scene/geometry';

/** A drawn picture and its place. */
export interface PlacedPicture extends Rect {
  image: OffscreenCanvas | ImageBitmap;
  /** Grows when the same canvas shows something else. */
  version?: number;
  opacity?: number;
}

/** A frame of a video, cut to a rounded shape. */
export interface PlacedVideo {
  /** The same object always shows the same picture, and may be closed once it has been painted. */
  frame: VideoFrame;
  /** Where the whole frame lies; what is outside the shape isn't seen. */
  picture: Rect;
  shape: RoundedRect;
  isMirrored?: boolean;
}

/** How the camera's own movement blurs the video. */
export interface CameraBlur {
  motion: MotionBlurTarget;
  zoom: ZoomBlurTarget;
}

/** Where the camera was for a part of the frame's time. */
export interface CameraSample {
  camera: CameraTransform;
  /** The samples of a frame weigh 1 together. */
  weight: number;
}

/** An area in which the annotation blurs everything below it. */
export interface BlurredArea extends Rect {
  blurredBy: AnnotationRegion;
  /** What the pixels of the annotation's style are multiplied with. */
  drawingScale: number;
}

/**
 * All that one frame of an export shows, however it is painted. Pixels of the output, from back to
 * front; the camera moves all but the background, the webcam and the caption.
 */
export interface FrameContent {
  /** As long as it stays the same, it is read only for the first frame, and a bitmap may be closed then. */
  background: PlacedPicture;
  camera: CameraTransform;
  cameraBlur: CameraBlur;
  /** When the frame is taken with an open shutter, these pictures replace the blur. */
  shutter?: readonly CameraSample[];
  shadow: PlacedPicture | null;
  video: PlacedVideo;
  cursor: CursorFrame | null;
  webcam: (PlacedVideo & { shadow: PlacedPicture | null }) | null;
  annotations: readonly (PlacedPicture | BlurredArea)[];
  caption: PlacedPicture | null;
}

/** What a frame shows besides its videos, and when it plays. */
export interface FrameScript
  extends Pick<
      FrameContent,
      'camera' | 'cameraBlur' | 'shutter' | 'cursor' | 'annotations' | 'caption'
    >,
    Pick<FilmMoment, 'sourceMs' | 'outputMs'> {}

/** Microseconds, as all times of encoders. */
export type FrameTimes = Pick<VideoFrameBufferInit, 'timestamp' | 'duration'>;

export const toFrameTimes = ({ outputMs, durationMs }: FilmMoment): FrameTimes => ({
  timestamp: Math.round(1000 * outputMs),
  duration: Math.round(1000 * durationMs),
});

export interface FramePainter {
  paint(content: FrameContent, cursorConfig: CursorOverlayConfig): Promise<void>;
  /** What has been painted; the caller closes it. */
  takeFrame(times: FrameTimes): VideoFrame;
  destroy(): void;
}
