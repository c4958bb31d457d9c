import type { EncodedPicture } from '../../../../bridge/records/filmEncoder';
import { clearFrameFiles, FrameFile } from '../../../scene/media/FrameFile';
import { FilmWriter } from './FilmWriter';
import { readVideoPixels } from './readVideoPixels';

export interface FilmStart {
  name: 'open';
  width: number;
  height: number;
  pictures: ReadableStream<VideoFrame>;
  /** Goes on without a gap from the first picture on, but for pauses. */
  sound: ReadableStream<AudioData> | null;
  audioBitsPerSecond: number;
}

export type FilmOrder =
  | FilmStart
  | { name: 'record' }
  | { name: 'pause' }
  | { name: 'resume'; pausedMs: number }
  /** Nothing more is recorded. Answered by `drained`. */
  | { name: 'stop' }
  /** x264 has read the frames at these places, and has these pictures ready. */
  | { name: 'encoded'; places: number[]; pictures: EncodedPicture[] }
  /** Comes after the last picture. What was recorded beyond the film's end is left out. */
  | { name: 'end'; durationMs: number }
  | { name: 'close' };

export type FilmNews =
  /** Frames come into this file. */
  | { name: 'opened'; file: string }
  | { name: 'frames'; places: number[] }
  | { name: 'data'; data: Uint8Array<ArrayBuffer> }
  /** No frame comes any more, and all sound is encoded. */
  | { name: 'drained' }
  | { name: 'ended' }
  | { name: 'failed' };

/** Frames that wait for x264 at most; when there are more, the latest is lost. */
const PLACES = 8;
/** Each message costs the page some time. */
const FRAMES_TOGETHER = 2;
const PART_MS = 250;

let state: 'waiting' | 'recording' | 'paused' | 'stopped' = 'waiting';
let file: FrameFile | null = null;
let film: FilmWriter;
let soundEncoder: AudioEncoder | null = null;
let pixels = new Uint8Array();
const freePlaces = Array.from({ length: PLACES }, (_, place) => place);
/** Places of frames that the page hasn't heard of yet. */
let newPlaces: number[] = [];
/** Of the frames that x264 has not answered yet. */
const timesMs: number[] = [];
/** The frame time at which the film begins; pauses move it. */
let zeroMs = Number.NaN;
let lastMs = -1;
let soundMs = 0;

const tell = (news: FilmNews, transfer: Transferable[] = []) => postMessage(news, { transfer });

function tellFrames(): void {
  if (newPlaces.length > 0) tell({ name: 'frames', places: newPlaces });
  newPlaces = [];
}

function tellData(): void {
  const data = film.take();
  if (data.length > 0) tell({ name: 'data', data }, [data.buffer]);
}

async function take(frame: VideoFrame): Promise<void> {
  const place = freePlaces.pop();
  if (place === undefined) return;
  await readVideoPixels(frame, pixels);
  file!.write(pixels, place);
  const frameMs = frame.timestamp / 1000;
  if (Number.isNaN(zeroMs)) zeroMs = frameMs;
  // A frame can be from before a pause and come after it.
  lastMs = Math.max(frameMs - zeroMs, lastMs + 1);
  timesMs.push(lastMs);
  newPlaces.push(place);
  if (newPlaces.length >= FRAMES_TOGETHER) tellFrames();
}

async function followPictures(pictures: ReadableStream<VideoFrame>): Promise<void> {
  const reader = pictures.getReader();
  for (;;) {
    const { value: frame, done } = await reader.read();
    if (done) return;
    try {
      if (state === 'recording') await take(frame);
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
      film.addSound(soundMs, data, head && new Uint8Array(head as ArrayBuffer));
      soundMs += chunk.duration! / 1000;
    },
    error: () => tell({ name: 'failed' }),
  });
  encoder.configure({ codec: 'opus', sampleRate: 48_000, numberOfChannels: 2, bitrate });
  return encoder;
}

async function open(start: FilmStart): Promise<void> {
  const { width, height, pictures, sound, audioBitsPerSecond } = start;
  film = new FilmWriter({ width, height, hasSound: sound !== null });
  pixels = new Uint8Array(1.5 * width * height);
  await clearFrameFiles();
  file = await FrameFile.create();
  if (sound) {
    soundEncoder = openSoundEncoder(audioBitsPerSecond);
    void followSound(sound);
  }
  followPictures(pictures).catch(() => tell({ name: 'failed' }));
  setInterval(() => {
    tellFrames();
    tellData();
  }, PART_MS);
  tell({ name: 'opened', file: file.name });
}

async function obey(order: FilmOrder): Promise<void> {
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
      tellFrames();
      // One that has failed has nothing more.
      await soundEncoder?.flush().catch(() => {});
      return tell({ name: 'drained' });
    case 'encoded':
      freePlaces.push(...order.places);
      for (const { data, isKeyFrame, decoder } of order.pictures) {
        film.addPicture(timesMs.shift()!, isKeyFrame, data, decoder);
      }
      return;
    case 'end':
      film.end(order.durationMs);
      tellData();
      return tell({ name: 'ended' });
    case 'close':
      await file?.remove();
      close();
  }
}

addEventListener('message', ({ data }: MessageEvent<FilmOrder>) => {
  obey(data).catch(() => tell({ name: 'failed' }));
});
