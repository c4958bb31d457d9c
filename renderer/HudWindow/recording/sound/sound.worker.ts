import { toMonotonicMs } from '../../../../bridge/monotonicTime';
import type { Stereo } from '../../../scene/audio/stereo';
import type { SoundLine } from './SoundLine';
import { SoundMix } from './SoundMix';

/**
 * The page's requests to this thread. Times of sound are those of this thread's
 * `performance.now()`.
 */
export type SoundRequest =
  | { name: 'open'; output: WritableStream<AudioData> }
  | { name: 'add'; sound: ReadableStream<AudioData>; volume: number }
  /** `startedAt` is when the film's first picture was taken, by `Date.now()`. */
  | { name: 'start'; startedAt: number }
  /** Answered once nothing more is on its way to the recorder. */
  | { name: 'pause' }
  | { name: 'resume'; pausedMs: number }
  /** Answered once the recorder has what was heard until now. */
  | { name: 'finish' }
  /** Sent once all devices are released. */
  | { name: 'end' };

const mix = new SoundMix();
const readers: ReadableStreamDefaultReader<AudioData>[] = [];
/** Settles when the recorder has taken the latest block. */
let writing: Promise<void> | undefined;
let writer: WritableStreamDefaultWriter<AudioData> | undefined;

function readChannels(data: AudioData): Stereo {
  const { numberOfFrames, numberOfChannels } = data;
  const read = (planeIndex: number) => {
    const samples = new Float32Array(numberOfFrames);
    data.copyTo(samples, { planeIndex, format: 'f32-planar' });
    return samples;
  };
  const left = read(0);
  return [left, numberOfChannels > 1 ? read(1) : left];
}

function write(): void {
  for (const { timeMs, sound } of mix.take(performance.now())) {
    const [left, right] = sound;
    const data = new Float32Array(2 * left.length);
    data.set(left);
    data.set(right, left.length);
    const options = { numberOfChannels: 2, numberOfFrames: left.length, sampleRate: 48_000 };
    const timestamp = Math.round(timeMs * 1000);
    writing = writer
      ?.write(new AudioData({ ...options, format: 'f32-planar', timestamp, data }))
      // The recording has just ended.
      .catch(() => {});
  }
}

async function finish(): Promise<void> {
  mix.finish(performance.now());
  while (!mix.isFinished) await new Promise((resolve) => setTimeout(resolve, 10));
  await writing;
  postMessage(null);
}

/**
 * Closes all streams before the thread ends. A thread that is ended from outside while sound comes
 * can crash its page.
 */
async function end(): Promise<void> {
  await Promise.race([
    Promise.allSettled([...readers.map((reader) => reader.cancel()), writer?.close()]),
    new Promise((resolve) => setTimeout(resolve, 1000)),
  ]);
  close();
}

function take(line: SoundLine, data: AudioData): void {
  const timeMs = data.timestamp / 1000;
  // Sound that came before this thread took over has times that count from another moment.
  if (timeMs <= performance.now()) line.add(timeMs, data.sampleRate, readChannels(data));
  data.close();
}

async function follow(sound: ReadableStream<AudioData>, volume: number): Promise<void> {
  const line = mix.addLine(volume);
  const reader = sound.getReader();
  readers.push(reader);
  for (;;) {
    const { value, done } = await reader.read();
    if (done) break;
    take(line, value);
    write();
  }
  mix.removeLine(line);
}

addEventListener('message', ({ data }: MessageEvent<SoundRequest>) => {
  switch (data.name) {
    case 'open':
      writer = data.output.getWriter();
      // The film needs sound also while no device sends any.
      setInterval(write, 50);
      break;
    case 'add':
      void follow(data.sound, data.volume);
      break;
    case 'start':
      mix.start(toMonotonicMs(data.startedAt));
      break;
    case 'pause':
      mix.pause(performance.now());
      void Promise.resolve(writing).then(() => postMessage(null));
      break;
    case 'resume':
      mix.resume(data.pausedMs);
      break;
    case 'finish':
      void finish();
      break;
    case 'end':
      void end();
      break;
  }
});
