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
  | { name: 'add'; sound: ReadableStream<AudioData>; volume: number; device: number }
  /** `startedAt` is when the take's first picture was taken, by `Date.now()`. */
  | { name: 'start'; startedAt: number }
  /** Answered once nothing more is on its way to the recorder. */
  | { name: 'pause' }
  | { name: 'resume'; pausedMs: number }
  /** Answered once the recorder has what was heard until now. */
  | { name: 'finish' }
  /** Sent once all devices are released. */
  | { name: 'end' };

export type SoundNews =
  | { name: 'done' }
  /** This device seems to be there, but sends nothing new any more. */
  | { name: 'stalled'; device: number };

const lookMs = 50;
/**
 * A device that sends nothing between so many looks has stalled. Looks are counted in place of time,
 * which also passes while the whole computer sleeps.
 */
const patientLooks = 40;
/**
 * Sound that is said to be older counts as none. After a sleep the browser dates all that comes back by
 * many seconds, for up to a minute, and nothing of it would be heard.
 */
const oldMs = 1000;

const mix = new SoundMix();
const tell = (news: SoundNews) => postMessage(news);
interface Device {
  reader: ReadableStreamDefaultReader<AudioData>;
  /** For how many looks it has sent nothing new. */
  idleLooks: number;
}

const devices = new Map<number, Device>();
/** Settles when the recorder has taken the latest block. */
let writing: Promise<void> | undefined;
let writer: WritableStreamDefaultWriter<AudioData> | undefined;
const blocksAtOnce = 50;
let isWriting = false;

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

async function write(): Promise<void> {
  if (isWriting) return;
  isWriting = true;
  let count = 0;
  for (const { timeMs, sound } of mix.take(performance.now())) {
    // After the computer has slept, there is more than the recorder has places for.
    count += 1;
    if (count % blocksAtOnce === 0) await new Promise((resolve) => setTimeout(resolve, 10));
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
  isWriting = false;
}

async function finish(): Promise<void> {
  mix.finish(performance.now());
  while (!mix.isFinished || isWriting) await new Promise((resolve) => setTimeout(resolve, 10));
  await writing;
  tell({ name: 'done' });
}

/**
 * Closes all streams before the thread ends. A thread that is ended from outside while sound comes
 * can crash its page.
 */
async function end(): Promise<void> {
  await Promise.race([
    Promise.allSettled([
      ...[...devices.values()].map(({ reader }) => reader.cancel()),
      writer?.close(),
    ]),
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

function look(): void {
  for (const [id, device] of devices) {
    device.idleLooks += 1;
    if (device.idleLooks !== patientLooks) continue;
    void device.reader.cancel();
    tell({ name: 'stalled', device: id });
  }
  void write();
}

async function follow(id: number, sound: ReadableStream<AudioData>, volume: number): Promise<void> {
  const line = mix.addLine(volume);
  const reader = sound.getReader();
  const device = { reader, idleLooks: 0 };
  devices.set(id, device);
  for (;;) {
    const { value, done } = await reader.read();
    if (done) break;
    const ageMs = performance.now() - value.timestamp / 1000;
    if (ageMs >= 0 && ageMs < oldMs) device.idleLooks = 0;
    take(line, value);
    void write();
  }
  devices.delete(id);
  mix.removeLine(line);
}

addEventListener('message', ({ data }: MessageEvent<SoundRequest>) => {
  switch (data.name) {
    case 'open':
      writer = data.output.getWriter();
      // The take needs sound also while no device sends any.
      setInterval(look, lookMs);
      break;
    case 'add':
      void follow(data.device, data.sound, data.volume);
      break;
    case 'start':
      mix.start(toMonotonicMs(data.startedAt));
      break;
    case 'pause':
      mix.pause(performance.now());
      void Promise.resolve(writing).then(() => tell({ name: 'done' }));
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
