import type { WebcamGap } from '../../../bridge/records/recording';
import { RecordingClock } from './RecordingClock';
import { MediaStreamTrackGenerator, MediaStreamTrackProcessor } from './trackStreams';

export interface FrameTime {
  /** By the frame's own clock. */
  takenMs: number;
  /** By `Date.now()`. */
  arrivedAt: number;
}

const reopenAfterMs = 1000;
const lookMs = 500;
/**
 * A camera that sends nothing between so many looks is lost, though it may seem to be there. Looks are
 * counted in place of time, which also passes while the whole computer sleeps.
 */
const patientLooks = 5;
/** Some take their time to begin. */
const patientLooksAtFirst = 12;
/** A gap that is shorter isn't seen as one. */
const shortestGapMs = 100;

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

export interface FollowedCamera {
  /** Its pictures. It goes on when the camera is lost, and when it has come back. */
  track: MediaStreamTrack;
  /** Settles when the camera is open, or can't be opened yet. */
  opened: Promise<void>;
  /** The next frame is the first that counts. */
  start(): void;
  pause(): void;
  resume(): void;
  /**
   * Settles when the first frame has come. A recorder's clock begins with it, and a camera may deliver
   * it at once or, in the dark, a tenth of a second later.
   */
  firstFrame: Promise<FrameTime>;
  /** When there were no frames, counted from the first one on. Before that, times are negative. */
  findGaps(): WebcamGap[];
  close(): void;
}

/**
 * Keeps to a camera that may be unplugged, taken by another program or frozen, and goes on with it as
 * soon as it can be opened again. `open` fails as long as it can't. `onLost` is called each time that
 * there are no frames any more.
 */
export function followCamera(
  open: () => Promise<MediaStreamTrack>,
  onLost: () => void,
): FollowedCamera {
  const output = new MediaStreamTrackGenerator<'video'>({ kind: 'video' });
  const clock = new RecordingClock();
  const gaps: WebcamGap[] = [];
  const ending = new AbortController();
  let state: 'waiting' | 'recording' | 'paused' = 'waiting';
  let isLost = false;
  /** When the latest frame came; nothing is recorded before the first one. */
  let latestMs = Number.NEGATIVE_INFINITY;
  let tellOpened = () => {};
  const opened = new Promise<void>((resolve) => {
    tellOpened = resolve;
  });
  let tellFirst = (_frame: FrameTime) => {};
  const firstFrame = new Promise<FrameTime>((resolve) => {
    tellFirst = resolve;
  });

  function beginGap(): void {
    if (gaps.at(-1)?.endMs !== null) gaps.push({ startMs: latestMs, endMs: null });
  }

  function endGap(gap: WebcamGap): void {
    gap.endMs = latestMs;
    if (latestMs - gap.startMs < shortestGapMs) gaps.pop();
  }

  function count(frame: VideoFrame): void {
    if (state !== 'recording') return;
    const now = performance.now();
    if (latestMs < 0) {
      clock.reset(now);
      tellFirst({ takenMs: frame.timestamp / 1000, arrivedAt: Date.now() });
    }
    latestMs = clock.elapsed(now);
    const gap = gaps.at(-1);
    if (gap?.endMs === null) endGap(gap);
  }

  /** Settles when the camera sends no frames any more. */
  async function show(camera: MediaStreamTrack): Promise<void> {
    const stalling = new AbortController();
    let looksLeft = patientLooksAtFirst;
    const timer = setInterval(() => {
      looksLeft -= 1;
      if (looksLeft === 0) stalling.abort();
    }, lookMs);
    const notice = new TransformStream<VideoFrame, VideoFrame>({
      transform(frame, controller) {
        looksLeft = patientLooks;
        isLost = false;
        count(frame);
        controller.enqueue(frame);
      },
    });
    const signal = AbortSignal.any([stalling.signal, ending.signal]);
    await new MediaStreamTrackProcessor<'video'>({ track: camera }).readable
      .pipeThrough(notice)
      .pipeTo(output.writable, { preventClose: true, preventAbort: true, signal })
      .catch(() => {});
    clearInterval(timer);
    camera.stop();
  }

  async function follow(): Promise<void> {
    while (!ending.signal.aborted) {
      const camera = await open().catch((error) => {
        if (!isLost) console.warn('The webcam sends no pictures:', error);
        return null;
      });
      tellOpened();
      if (ending.signal.aborted) camera?.stop();
      else if (camera) await show(camera);
      if (ending.signal.aborted) return;
      if (state !== 'waiting') beginGap();
      if (!isLost) onLost();
      isLost = true;
      await wait(reopenAfterMs);
    }
  }

  void follow();
  return {
    track: output,
    opened,
    start() {
      state = 'recording';
      if (isLost) beginGap();
    },
    pause() {
      state = 'paused';
      clock.markPause(performance.now());
    },
    resume() {
      state = 'recording';
      clock.closePause(performance.now());
    },
    firstFrame,
    findGaps: () => gaps.map((gap) => ({ ...gap })),
    close() {
      ending.abort();
      output.stop();
    },
  };
}
