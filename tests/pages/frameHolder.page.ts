/*
 * Plays captures of a screen to the real frame holder and reads the other end of its track as a
 * recorder would. Pictures go into a stream, the holder passes them on or repeats them, and a
 * reader at the track takes note of their timestamps.
 */
import { startFrameHolder } from '../../shell/page/frameHolder';

/**
 * For the type checker only; the page needs a Chromium browser, where both classes are globals.
 */
declare const MediaStreamTrackProcessor: new (options: {
  track: MediaStreamTrack;
}) => { readable: ReadableStream<VideoFrame> };
declare const MediaStreamTrackGenerator: new (options: {
  kind: 'video';
}) => MediaStreamTrack & { readonly writable: WritableStream<VideoFrame> };

const createPicture = (timestamp: number) =>
  new VideoFrame(new Uint8Array(64 * 64 * 4).fill(255), {
    format: 'RGBX',
    codedWidth: 64,
    codedHeight: 64,
    timestamp,
  });

/**
 * A desktop delivers one picture and then nothing more. Answers when the pictures that a recorder
 * gets say that they were taken, in milliseconds after that one.
 */
export async function recordStillScreen(): Promise<number[]> {
  const captured = new TransformStream<VideoFrame, VideoFrame>();
  const track = new MediaStreamTrackGenerator({ kind: 'video' });
  const clockZero = Date.now() - performance.now();
  const holder = startFrameHolder(
    { frames: captured.readable, output: track.writable, isSparse: true },
    clockZero,
  );
  const recorded = new MediaStreamTrackProcessor({ track }).readable.getReader();
  // Timestamps of video frames are in microseconds, so 2000.5 ms become 2,000,500.
  const takenAt = Math.round(performance.now() * 1000);
  // Asked for before the write, so that the picture can't slip past it.
  const first = holder.nextFrameAt();
  await captured.writable.getWriter().write(createPicture(takenAt));
  await first;
  (await recorded.read()).value!.close();

  await holder.hold();
  // As long as the seconds are counted.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  const begin = holder.nextFrameAt();
  const times: number[] = [];
  while (times.length < 3) {
    const { value: frame } = await recorded.read();
    // A frame taken 1,500,000 microseconds after the first picture gives 1500.
    times.push((frame!.timestamp - takenAt) / 1000);
    frame!.close();
  }
  await begin;
  track.stop();
  return times;
}

/** A capture stalls and another one takes its place, until that one ends. Answers what was recorded. */
export async function recordTwoCaptures(): Promise<number[]> {
  // The writer of the first stream is never closed, which is what makes it stall.
  const [stalled, next] = [0, 1].map(() => new TransformStream<VideoFrame, VideoFrame>());
  const track = new MediaStreamTrackGenerator({ kind: 'video' });
  const holder = startFrameHolder(
    { frames: stalled!.readable, output: track.writable, isSparse: false },
    Date.now() - performance.now(),
  );
  const recorded = new MediaStreamTrackProcessor({ track }).readable.getReader();
  const times: number[] = [];
  const readOne = async () => {
    const { value: frame } = await recorded.read();
    if (frame) times.push(frame.timestamp);
    frame?.close();
    return frame !== undefined;
  };
  await stalled!.writable.getWriter().write(createPicture(1000));
  await readOne();
  holder.goOnWith(next!.readable);
  const writer = next!.writable.getWriter();
  await writer.write(createPicture(2000));
  await readOne();
  await writer.close();
  // Ends when the track does, so it would wait forever if the holder kept the track open after the
  // last capture.
  while (await readOne());
  return times;
}
