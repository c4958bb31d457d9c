import { MediaStreamTrackGenerator, MediaStreamTrackProcessor } from './trackStreams';

export interface FrameTime {
  /** By the frame's own clock. */
  takenMs: number;
  /** By `Date.now()`. */
  arrivedAt: number;
}

interface NoticedTrack {
  track: MediaStreamTrack;
  /** The next frame is the first that counts. */
  start(): void;
  /** Settles when the first frame has come. */
  firstFrame: Promise<FrameTime>;
}

/**
 * Tells when the first frame came. A recorder's clock begins with this frame, which a camera may
 * deliver at once or, in the dark, a tenth of a second later.
 */
export function noticeFirstFrame(camera: MediaStreamTrack): NoticedTrack {
  let isStarted = false;
  let tell = (_frame: FrameTime) => {};
  const firstFrame = new Promise<FrameTime>((resolve) => {
    tell = resolve;
  });
  const notice = new TransformStream<VideoFrame, VideoFrame>({
    transform(frame, controller) {
      if (isStarted) tell({ takenMs: frame.timestamp / 1000, arrivedAt: Date.now() });
      controller.enqueue(frame);
    },
  });
  const track = new MediaStreamTrackGenerator<'video'>({ kind: 'video' });
  new MediaStreamTrackProcessor<'video'>({ track: camera }).readable
    .pipeThrough(notice)
    .pipeTo(track.writable)
    // Either end is closed when the recording ends.
    .catch(() => {});
  return {
    track,
    start() {
      isStarted = true;
    },
    firstFrame,
  };
}
