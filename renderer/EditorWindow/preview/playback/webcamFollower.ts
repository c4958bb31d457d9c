import { findNextJoint } from '../../../mediaTiming/film';
import type { Size } from '../../../scene/frame/frameLayout';
import { isMediaFrameReady, webcamSourceTime } from '../../../scene/frame/mediaFrames';
import { duplicateVideo, MediaRelay } from '../../../scene/media/MediaRelay';
import type { PreviewCells } from '../previewCells';
import type { PreviewViewStore } from '../previewView';
import { followRecording, PLAYING_DRIFT_SECONDS } from './followRecording';

interface WebcamFollowerOptions {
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

/** How far the webcam may be out of step after a jump of the film; it catches up. */
const JOINT_TOLERANCE_SECONDS = 0.05;

/** Keeps the webcam in step with the recording until the returned function is called. */
export function createWebcamFollower(options: WebcamFollowerOptions): () => void {
  const { cells, view } = options;
  const videos = new MediaRelay(options.video, {
    createOther: () => duplicateVideo(options.video),
    onChanged(current, before) {
      // The old element stays visible until the new one has been painted.
      current.style.zIndex = '0';
      before.style.zIndex = '-1';
    },
  });
  let lastTime: number | null = null;
  let lastRun: number | null = null;
  let hasPicture = false;

  const getWebcamTime = (sourceMs: number) =>
    webcamSourceTime({
      currentTime: sourceMs / 1000,
      webcamDuration: options.video.duration,
      timeOffsetMs: options.timeOffsetMs,
    });

  function follow(): void {
    const video = videos.current;
    if (video.readyState < video.HAVE_METADATA) return;
    const { isPlaying, scrubbed } = view.getState();
    if (scrubbed) return;
    const time = getWebcamTime(cells.currentTimeRef.current);
    // The webcam may have started later or ended earlier than the recording: it stands still then.
    const isRunning = isPlaying && time > 0 && !(time >= video.duration);
    const target = time > 0 ? time : Math.min(FIRST_PICTURE_SECONDS, video.duration || 0);
    if (!hasPicture && !waitForPicture(target, isRunning)) return;
    const { current: stretch } = cells.stretchRef;
    const { speed = 1, run = 0 } = stretch ?? {};
    if (run !== lastRun && videos.jumpTo(target, JOINT_TOLERANCE_SECONDS)) lastTime = time;
    followRecording(videos.current, { target, time, lastTime, isPlaying: isRunning, speed });
    lastTime = time;
    lastRun = run;
    const joint = isRunning ? findNextJoint(cells.filmRef.current, stretch) : null;
    if (joint) videos.await(getWebcamTime(joint.startMs));
  }

  function waitForPicture(target: number, isRunning: boolean): boolean {
    const { video } = options;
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

  for (const event of EVENTS) options.video.addEventListener(event, follow);
  const unsubscribe = view.subscribe((state, previous) => {
    const hasMoved = state.currentTimeMs !== previous.currentTimeMs;
    const hasTurned =
      state.isPlaying !== previous.isPlaying || state.scrubbed !== previous.scrubbed;
    if (hasMoved || hasTurned) follow();
  });
  follow();
  return () => {
    unsubscribe();
    for (const event of EVENTS) options.video.removeEventListener(event, follow);
    videos.reset();
    options.video.pause();
  };
}
