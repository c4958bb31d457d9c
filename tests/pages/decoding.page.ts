/*
 * Runs in the browser and lets tests decode recordings with the two frame sources of the renderer:
 * StreamingDecoder for a whole edited film, ForwardFrameSource for single frames at growing times.
 * Since video frames cannot leave the page, they are boiled down here to times, sizes and
 * brightness. Files are named by URL, and recordStillScreen makes such a URL from a recording of
 * its own. The frame ledger is shared by everything in the page and is read from outside once a
 * test is over.
 */
import {
  deriveFilm,
  type FilmEdit,
  fitFilm,
  getFilmDurationMs,
} from '../../renderer/mediaTiming/film';
import { resolveMediaDurationSeconds } from '../../renderer/mediaTiming/mediaTime';
import { ForwardFrameSource } from '../../renderer/scene/media/ForwardFrameSource';
import { StreamingDecoder } from '../../renderer/scene/media/StreamingDecoder';
import { keepFrameLedger } from './frameLedger';

const ledger = keepFrameLedger();

export function readLedger() {
  return { open: ledger.open, closedTwice: ledger.closedTwice };
}

/** The brightness in the middle of a frame, which numbers the frames of the test recordings. */
async function readBrightness(frame: VideoFrame): Promise<number> {
  // copyTo answers with the layout of each plane. The first plane holds brightness in the YUV
  // formats, and its rows may be longer than the picture, hence the stride. The byte read is the
  // ninth of the middle row.
  const pixels = new Uint8Array(frame.allocationSize());
  const [brightness] = await frame.copyTo(pixels);
  return pixels[brightness!.offset + (frame.codedHeight / 2) * brightness!.stride + 8]!;
}

/** The size of the first frame, and the brightness of its upper and lower part. */
export async function describeFirstFrame(reference: string) {
  const source = new ForwardFrameSource();
  await source.initialize(reference);
  const frame = (await source.getFrameAtTime(0))!;
  const { displayWidth: width, displayHeight: height } = frame;
  const context = new OffscreenCanvas(width, height).getContext('2d', {
    willReadFrequently: true,
  })!;
  context.drawImage(frame, 0, 0);
  // The canvas has its own copy of the pixels by now, so the frame can be closed before they are
  // read.
  frame.close();
  source.destroy();
  const brightnessAt = (part: number) =>
    context.getImageData(width / 2, Math.floor(part * height), 1, 1).data[1]!;
  return { width, height, top: brightnessAt(0.1), bottom: brightnessAt(0.9) };
}

export interface ExportedFrame {
  outputMs: number;
  /**
   * Timestamps of frames are in microseconds; divided by 1000 they compare with the other two
   * times. It may lie before sourceMs when a picture stays on the screen for long.
   */
  sourceMs: number;
  /** Where the recording has the frame that is shown. */
  shownMs: number;
  brightness: number;
}

export async function decode(
  reference: string,
  edit: {
    frameRate: number;
    cancelAfter?: number;
  } & Partial<FilmEdit>,
) {
  const decoder = new StreamingDecoder();
  try {
    const metadata = await decoder.loadMetadata(reference);
    // The edit alone does not say how long the recording is, so the film can be fitted to it only
    // after the metadata has been loaded.
    const film = fitFilm(deriveFilm(edit), 1000 * resolveMediaDurationSeconds(metadata));
    const frames: ExportedFrame[] = [];
    await decoder.decodeAll(film, edit.frameRate, async (picture, { outputMs, sourceMs }) => {
      const shownMs = picture.timestamp / 1000;
      frames.push({ outputMs, sourceMs, shownMs, brightness: await readBrightness(picture) });
      // Without cancelAfter this compares a number with undefined, and nothing is cancelled.
      if (frames.length === edit.cancelAfter) decoder.cancel();
    });
    const duration = getFilmDurationMs(film) / 1000;
    return { metadata, duration, frames };
  } finally {
    decoder.destroy();
  }
}

/** Records as the launch bar does: a frame only when something has changed, and no duration. */
export async function recordStillScreen(changesMs: readonly number[], lengthMs: number) {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = 128;
  const context = canvas.getContext('2d')!;
  // With a rate of 0 the canvas gives a frame only when requestFrame is called.
  const stream = canvas.captureStream(0);
  const sound = new AudioContext();
  const speaker = sound.createMediaStreamDestination();
  const tone = sound.createOscillator();
  tone.connect(speaker);
  tone.start();
  stream.addTrack(speaker.stream.getAudioTracks()[0]!);
  const recorder = new MediaRecorder(stream, { mimeType: 'video/webm;codecs=vp8,opus' });
  const parts: Blob[] = [];
  recorder.ondataavailable = ({ data }) => parts.push(data);
  recorder.start();
  const startedAt = performance.now();
  // Waits are measured from the start of the recording, so delays do not add up. A moment already
  // past gives a negative timeout, which fires at once.
  const waitUntil = (ms: number) =>
    new Promise((resolve) => setTimeout(resolve, ms - (performance.now() - startedAt)));
  for (const [index, ms] of changesMs.entries()) {
    await waitUntil(ms);
    // Green is 0, 40, 80 and so on, so each change differs from the one before.
    context.fillStyle = `rgb(0, ${40 * index}, 0)`;
    context.fillRect(0, 0, 128, 128);
    (stream.getVideoTracks()[0] as CanvasCaptureMediaStreamTrack).requestFrame();
  }
  await waitUntil(lengthMs);
  // The handler is set before stop is called. The recorder hands over its last data before it
  // reports the stop, so parts is complete afterwards.
  const stopped = new Promise((resolve) => {
    recorder.onstop = resolve;
  });
  recorder.stop();
  await stopped;
  await sound.close();
  // Such a URL works while this page lives, so the recording has to be decoded in the same page.
  return URL.createObjectURL(new Blob(parts));
}

/**
 * Times and endsAt are in seconds, the shown times in milliseconds. A null answer stays null.
 */
export async function pickForward(reference: string, times: number[]) {
  const source = new ForwardFrameSource();
  try {
    await source.initialize(reference);
    const shown: (number | null)[] = [];
    for (const time of times) {
      const frame = await source.getFrameAtTime(time);
      shown.push(frame && frame.timestamp / 1000);
      frame?.close();
    }
    return { shown, endsAt: source.getResolvedDurationSec() };
  } finally {
    source.destroy();
  }
}

/** Two requests at once, then a cancel while one waits. */
export async function disturbForwardSource(reference: string) {
  const source = new ForwardFrameSource();
  await source.initialize(reference);
  const first = source.getFrameAtTime(1);
  // The first request is deliberately not awaited, so this one arrives while it is pending. Its
  // failure is turned into its message, which the page can return like any other answer.
  const second = await source.getFrameAtTime(1).catch((error: Error) => error.message);
  source.cancel();
  const answers = [await first, await source.getFrameAtTime(2)];
  source.destroy();
  return { second, answers };
}
