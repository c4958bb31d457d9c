import type { PictureArea } from '../../../../bridge/records/recording';
import type { TakePart } from '../../../../bridge/records/takeEncoder';
import { clearFrameFiles, FrameFile } from '../../../scene/media/FrameFile';
import { findWindowArea } from './findWindowArea';
import { readVideoPixels } from './readVideoPixels';

interface TakeStart {
  name: 'open';
  width: number;
  height: number;
  pictures: ReadableStream<VideoFrame>;
  /** Goes on without a gap from the first picture on, but for pauses. */
  sound: ReadableStream<AudioData> | null;
  audioBitsPerSecond: number;
  hasShadowRoom: boolean;
}

export type TakeOrder =
  | TakeStart
  | { name: 'record' }
  | { name: 'pause' }
  | { name: 'resume'; pausedMs: number }
  /** Nothing more is recorded. Answered by `drained`. */
  | { name: 'stop' }
  /** The frames at these places have been read. */
  | { name: 'taken'; places: number[] }
  | { name: 'close' };

export type TakeNews =
  /** Frames come into this file. */
  | { name: 'opened'; file: string }
  | { name: 'part'; part: TakePart }
  /** In the first picture; null when it shows nothing but the window. */
  | { name: 'windowFound'; area: PictureArea | null }
  /** No part comes any more. */
  | { name: 'drained' }
  | { name: 'failed'; reason: string };

/** Frames that wait for x264 at most; when there are more, the latest is lost. */
const PLACES = 12;
/** Each message costs the page and the main process some time. */
const FRAMES_TOGETHER = 4;
const PART_MS = 250;

let state: 'waiting' | 'recording' | 'paused' | 'stopped' = 'waiting';
let file: FrameFile | null = null;
let soundEncoder: AudioEncoder | null = null;
let pixels = new Uint8Array();
const freePlaces = Array.from({ length: PLACES }, (_, place) => place);
let givenUp = 0;
/** What the page hasn't heard of yet. */
let part: TakePart = { frames: [], sounds: [] };
/** The frame time at which the take begins; pauses move it. */
let zeroMs = Number.NaN;
/** Until the first picture has been searched for its window. */
let hasShadowRoom = false;
let lastMs = -1;
let soundMs = 0;
/** Settles when the latest frame is in the file. */
let taking: Promise<void> = Promise.resolve();

const tell = (news: TakeNews) => postMessage(news);
const tellFailure = (error: unknown) => tell({ name: 'failed', reason: String(error) });

function tellPart(): void {
  if (state === 'waiting' || part.frames.length + part.sounds.length === 0) return;
  tell({ name: 'part', part });
  part = { frames: [], sounds: [] };
}

async function take(frame: VideoFrame): Promise<void> {
  const place = freePlaces.pop();
  if (place === undefined) return;
  await readVideoPixels(frame, pixels);
  try {
    file!.write(pixels, place);
  } catch (error) {
    // Others have taken the room for it. The places that were written before keep theirs.
    givenUp += 1;
    if (givenUp === PLACES) throw error;
    return;
  }
  if (hasShadowRoom) {
    hasShadowRoom = false;
    const { displayWidth: width, displayHeight: height } = frame;
    tell({ name: 'windowFound', area: findWindowArea(pixels, width, height) });
  }
  const frameMs = frame.timestamp / 1000;
  if (Number.isNaN(zeroMs)) zeroMs = frameMs;
  // A frame can be from before a pause and come after it.
  lastMs = Math.max(frameMs - zeroMs, lastMs + 1);
  part.frames.push({ place, timeMs: lastMs });
  if (part.frames.length >= FRAMES_TOGETHER) tellPart();
}

async function followPictures(pictures: ReadableStream<VideoFrame>): Promise<void> {
  const reader = pictures.getReader();
  for (;;) {
    const { value: frame, done } = await reader.read();
    if (done) return;
    try {
      if (state === 'recording') taking = take(frame);
      await taking;
    } finally {
      frame.close();
    }
  }
}

async function followSound(sound: ReadableStream<AudioData>): Promise<void> {
  const reader = sound.getReader();
  for (;;) {
    const { value: piece, done } = await reader.read();
    if (done) return;
    if (soundEncoder?.state === 'configured') soundEncoder.encode(piece);
    piece.close();
  }
}

function openSoundEncoder(bitrate: number): AudioEncoder {
  const encoder = new AudioEncoder({
    output(chunk, metadata) {
      const data = new Uint8Array(chunk.byteLength);
      chunk.copyTo(data);
      const head = metadata?.decoderConfig?.description;
      part.sounds.push({
        timeMs: soundMs,
        data,
        ...(head && { head: new Uint8Array(head as ArrayBuffer) }),
      });
      soundMs += chunk.duration! / 1000;
    },
    error: tellFailure,
  });
  encoder.configure({ codec: 'opus', sampleRate: 48_000, numberOfChannels: 2, bitrate });
  return encoder;
}

async function open(start: TakeStart): Promise<void> {
  const { width, height, pictures, sound, audioBitsPerSecond } = start;
  hasShadowRoom = start.hasShadowRoom;
  pixels = new Uint8Array(1.5 * width * height);
  await clearFrameFiles();
  file = await FrameFile.create();
  if (sound) {
    soundEncoder = openSoundEncoder(audioBitsPerSecond);
    void followSound(sound);
  }
  followPictures(pictures).catch(tellFailure);
  setInterval(tellPart, PART_MS);
  tell({ name: 'opened', file: file.name });
}

async function obey(order: TakeOrder): Promise<void> {
  switch (order.name) {
    case 'open':
      return open(order);
    case 'record':
      state = 'recording';
      return;
    case 'pause':
      state = 'paused';
      return;
    case 'resume':
      state = 'recording';
      zeroMs += order.pausedMs;
      return;
    case 'stop':
      state = 'stopped';
      // Its failure has been told, and what was recorded before is still wanted.
      await taking.catch(() => {});
      // One that has failed has nothing more.
      await soundEncoder?.flush().catch(() => {});
      tellPart();
      return tell({ name: 'drained' });
    case 'taken':
      freePlaces.push(...order.places);
      return;
    case 'close':
      await file?.remove();
      close();
  }
}

addEventListener('message', ({ data }: MessageEvent<TakeOrder>) => {
  obey(data).catch(tellFailure);
});
