import { createStore, type StoreApi } from 'zustand/vanilla';
import type { CameraBlur } from '../../export/picture/frameContent';
import { type CameraTransform, identityCamera } from '../../scene/camera/cameraTransform';
import type { SceneLayout, Size } from '../../scene/frame/frameLayout';
import type { Rect } from '../../scene/geometry';

/** What the layers over and under the canvas follow. Each selects what it shows. */
export interface PreviewView {
  isVideoReady: boolean;
  /** The element that is seen, after another one has taken over from the first. */
  video: HTMLVideoElement | null;
  /** The recording's own size; null until it is known. */
  videoSize: Size | null;
  isPlaying: boolean;
  /** While the playhead is dragged, the element and all that follows it wait, until it has been "let go". */
  scrubbed: 'dragged' | 'let go' | null;
  /** Source time, as reported to the editor: often enough for texts, not for motion. */
  currentTimeMs: number;
  passage: number;
  layout: SceneLayout | null;
  /** Changes at up to 60 frames a second; subscribe to it instead of selecting it. */
  camera: CameraTransform;
  /** Null while its movement doesn't blur the picture. */
  cameraBlur: CameraBlur | null;
}

/** What the camera shows, in percent of the film's width and height; more than the film where that ends. */
export function findSeenArea({
  layout,
  camera,
}: Pick<PreviewView, 'layout' | 'camera'>): Rect | null {
  if (!layout) return null;
  const { stageSize, maskRect } = layout;
  const toPercent = (px: number, shift: number, start: number, length: number) =>
    (100 * ((px - shift) / camera.scale - start)) / length;
  const x = toPercent(0, camera.x, maskRect.x, maskRect.width);
  const y = toPercent(0, camera.y, maskRect.y, maskRect.height);
  const right = toPercent(stageSize.width, camera.x, maskRect.x, maskRect.width);
  const bottom = toPercent(stageSize.height, camera.y, maskRect.y, maskRect.height);
  return { x, y, width: right - x, height: bottom - y };
}

export type PreviewViewStore = StoreApi<PreviewView>;

export function createPreviewView(): PreviewViewStore {
  return createStore<PreviewView>(() => ({
    isVideoReady: false,
    video: null,
    videoSize: null,
    isPlaying: false,
    scrubbed: null,
    currentTimeMs: 0,
    passage: 0,
    layout: null,
    camera: identityCamera,
    cameraBlur: null,
  }));
}
