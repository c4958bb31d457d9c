/** Chromium's bridges between tracks and streams of frames. */
declare class MediaStreamTrackProcessor {
  constructor(options: { track: MediaStreamTrack });
  readonly readable: ReadableStream<VideoFrame>;
}
declare const MediaStreamTrackGenerator: new (options: {
  kind: 'video';
}) => MediaStreamTrack & { readonly writable: WritableStream<VideoFrame> };

export interface NoticedTrack {
  track: MediaStreamTrack;
  /** The next frame is the first that counts. */
  start(): void;
  /** By `performance.now()`; null as long as there was none. */
  firstFrameAt(): number | null;
}

/**
 * A recorder's clock begins with its first frame, which a camera may deliver at once or, in the
 * dark, a tenth of a second later. Without this nobody would know.
 */
export function noticeFirstFrame(camera: MediaStreamTrack): NoticedTrack {
  let isStarted = false;
  let firstFrameAt: number | null = null;
  const notice = new TransformStream<VideoFrame, VideoFrame>({
    transform(frame, controller) {
      if (isStarted) firstFrameAt ??= performance.now();
      controller.enqueue(frame);
    },
  });
  const track = new MediaStreamTrackGenerator({ kind: 'video' });
  new MediaStreamTrackProcessor({ track: camera }).readable
    .pipeThrough(notice)
    .pipeTo(track.writable)
    // Either end is closed when the recording ends.
    .catch(() => {});
  return {
    track,
    start() {
      isStarted = true;
    },
    firstFrameAt: () => firstFrameAt,
  };
}
