import type { Size } from '../../scene/frame/frameLayout';
import { isMediaFrameReady, webcamSourceTime } from '../../scene/frame/mediaFrames';
import { followRecording, PLAYING_DRIFT_SECONDS } from './companionVideo';
import type { PreviewCells } from './previewCells';
import type { PreviewViewStore } from './previewView';

export interface WebcamFollowerOptions {
  video: HTMLVideoElement;
  cells: PreviewCells;
  view: PreviewViewStore;
  /** Webcam start minus screen start. */
  timeOffsetMs: number;
  /** The element shows the right picture for the first time. */
  onPicture(size: Size): void;
}

const EVENTS = ['loadedmetadata', 'loadeddata', 'canplay', 'seeked'] as const;
/** The very first frame of some files is empty. */
const FIRST_PICTURE_SECONDS = 1 / 60;

/** Keeps the webcam in step with the recording until the returned function is called. */
export function createWebcamFollower(options: WebcamFollowerOptions): () => void {
  const { video, cells, view } = options;
  let lastTime: number | null = null;
  let hasPicture = false;

  function follow(): void {
    if (video.readyState < video.HAVE_METADATA) return;
    const { isPlaying } = view.getState();
    const time = webcamSourceTime({
      currentTime: cells.currentTimeRef.current / 1000,
      webcamDuration: video.duration,
      timeOffsetMs: options.timeOffsetMs,
    });
    // The webcam may have started later or ended earlier than the recording: it stands still then.
    const isRunning = isPlaying && time > 0 && !(time >= video.duration);
    const target = time > 0 ? time : Math.min(FIRST_PICTURE_SECONDS, video.duration || 0);
    if (!hasPicture && !waitForPicture(target, isRunning)) return;
    const speed = cells.stretchRef.current?.speed ?? 1;
    followRecording(video, { target, time, lastTime, isPlaying: isRunning, speed });
    lastTime = time;
  }

  function waitForPicture(target: number, isRunning: boolean): boolean {
    hasPicture =
      video.videoWidth > 0 &&
      isMediaFrameReady({
        currentTime: video.currentTime,
        targetTime: target,
        readyState: video.readyState,
        isSeeking: video.seeking,
        toleranceSeconds: isRunning ? PLAYING_DRIFT_SECONDS : undefined,
      });
    if (hasPicture) {
      options.onPicture({ width: video.videoWidth, height: video.videoHeight });
    } else if (!video.seeking && Math.abs(video.currentTime - target) > 0.01) {
      video.currentTime = target;
    }
    return hasPicture;
  }

  for (const event of EVENTS) video.addEventListener(event, follow);
  const unsubscribe = view.subscribe((state, previous) => {
    const hasMoved = state.currentTimeMs !== previous.currentTimeMs;
    if (hasMoved || state.isPlaying !== previous.isPlaying) follow();
  });
  follow();
  return () => {
    unsubscribe();
    for (const event of EVENTS) video.removeEventListener(event, follow);
    video.pause();
  };
}
