/*
 * Runs inside the browser page and gives the sound tests functions to call: mixing a sound,
 * writing a video, and giving up on one. Each of them first puts streams that live in memory in
 * place of the bridge to the main process. The code under test then opens, writes and closes
 * these, and the functions return the bytes, the order of the calls and any error message. The
 * bridge is global, so the streams provided last are the ones in use, and one job has to end
 * before the next begins.
 */
import { ExportMuxer } from '../../renderer/export/encode/ExportMuxer';
import { AudioProcessor } from '../../renderer/export/sound/AudioProcessor';
import type { AudioEdit } from '../../renderer/export/sound/audioEdit';
import { deriveFilm, type FilmEdit } from '../../renderer/mediaTiming/film';
import { resolveMediaDurationSeconds } from '../../renderer/mediaTiming/mediaTime';
import { StreamingDecoder } from '../../renderer/scene/media/StreamingDecoder';

/**
 * Uses a decoder of its own and destroys it even if the file can't be loaded.
 */
async function readMetadata(videoUrl: string) {
  const decoder = new StreamingDecoder();
  try {
    return await decoder.loadMetadata(videoUrl);
  } finally {
    decoder.destroy();
  }
}

/** A sound's edit with what its film is made of. */
export type SoundEdit = Omit<AudioEdit, 'film'> & Partial<FilmEdit>;

/** The mix as a WAV file, and the progress that was told. */
export async function render(given: SoundEdit, cancelAt = 2) {
  const progress: number[] = [];
  const processor = new AudioProcessor((fraction) => {
    progress.push(fraction);
    // Fractions end at 1, so the default of 2 never cancels. With 0.3 the first report at or above
    // it does.
    if (fraction >= cancelAt) processor.cancel();
  });
  const source = await readMetadata(given.videoUrl);
  // The film's length follows from the recording, so the metadata has to be read first. Film times
  // are in milliseconds, hence the factor.
  const edit = { ...given, film: deriveFilm(given, 1000 * resolveMediaDurationSeconds(source)) };
  const file = provideMemoryStreams();
  // A failure becomes a message instead of a rejection, so that the caller still gets the calls
  // made up to then.
  const failure = await processor
    .renderEditedAudioTrack(edit, source)
    .then(() => null)
    .catch((error: Error) => error.message);
  return { wav: file.read(), progress, failure, calls: file.calls };
}

const FRAME_COUNT = 240;

/** Puts a picture into a video, and answers what was written. */
export async function writeVideo(mode: 'stream' | 'buffer') {
  const muxer = new ExportMuxer({ frameRate: 30, frameCount: FRAME_COUNT }, mode);
  const file = provideMemoryStreams();
  try {
    await muxer.initialize();
    await encodePicture(muxer, FRAME_COUNT);
    const result = await muxer.finalize();
    // After a success destroy runs here and once more in the finally block, so a second call must
    // do no harm.
    await muxer.destroy();
    return result.mode === 'stream'
      ? { mode: result.mode, bytesWritten: result.bytesWritten, video: file.read() }
      : { mode: result.mode, video: new Uint8Array(await result.blob.arrayBuffer()) };
  } finally {
    await muxer.destroy();
  }
}

async function encodePicture(muxer: ExportMuxer, frameCount: number): Promise<void> {
  // The encoder doesn't wait for its output callback. The promises are gathered here, so that a
  // chunk that can't be written fails the function below.
  const adding: Promise<void>[] = [];
  const encoder = new VideoEncoder({
    output: (chunk, metadata) => adding.push(muxer.addVideoChunk(chunk, metadata)),
    error: console.error,
  });
  encoder.configure({ codec: 'avc1.42001f', width: 128, height: 128, framerate: 30 });
  const canvas = new OffscreenCanvas(128, 128);
  canvas.getContext('2d')!.fillRect(0, 0, 64, 64);
  for (let i = 0; i < frameCount; i++) {
    // Times are in microseconds and counted from the start, 33333 and then 66667, so that rounding
    // errors don't add up.
    const frame = new VideoFrame(canvas, {
      timestamp: Math.round((i * 1e6) / 30),
      duration: Math.round(1e6 / 30),
    });
    encoder.encode(frame);
    frame.close();
  }
  // Flushing comes first: until it is done, chunks may still be added to the list.
  await encoder.flush();
  await Promise.all(adding);
}

/** The main process's streams, as far as the muxer knows them. */
function provideMemoryStreams({ failsAt = Number.POSITIVE_INFINITY } = {}) {
  const calls: string[] = [];
  let bytes = new Uint8Array(0);
  globalThis.quillaryBridge = {
    async openExportStream() {
      calls.push('open');
      return { success: true, streamId: 'stream-1', tempPath: '/tmp/export.mp4' };
    },
    async writeExportStreamChunk(_, position, data) {
      // Tells of a full disk in its answer and doesn't throw. With a limit of 1000, 100 bytes at
      // 900 still fit, at 901 they don't.
      if (position + data.length > failsAt) return { success: false, error: 'The disk is full' };
      const end = position + data.length;
      // Grows only when a write reaches past the end. Writing again at an earlier place replaces
      // bytes and keeps the length.
      if (end > bytes.length) {
        const longer = new Uint8Array(end);
        longer.set(bytes);
        bytes = longer;
      }
      bytes.set(data, position);
      return { success: true };
    },
    async closeExportStream(_, options) {
      // Aborting is noted but leaves the bytes, so a reader can still see whether anything was
      // written before.
      calls.push(options?.abort ? 'abort' : 'close');
      return options?.abort
        ? { success: true, tempPath: null, bytesWritten: 0 }
        : { success: true, tempPath: '/tmp/export.mp4', bytesWritten: bytes.length };
    },
  };
  return { calls, read: () => bytes };
}

/** What an export says and leaves when the disk is full, and what a cancelled one leaves. */
export async function giveUpVideos() {
  const full = provideMemoryStreams({ failsAt: 1000 });
  const muxer = new ExportMuxer({ frameRate: 30, frameCount: 30 });
  await muxer.initialize();
  const failure = await encodePicture(muxer, 30)
    .then(() => muxer.finalize())
    .catch((error: Error) => error.message);
  await muxer.destroy();

  const cancelled = provideMemoryStreams();
  const other = new ExportMuxer({ frameRate: 30, frameCount: 30 });
  await other.initialize();
  await encodePicture(other, 30);
  // Destroying without finalizing is what cancels here.
  await other.destroy();
  return { failure, full: full.calls, cancelled: cancelled.calls, left: cancelled.read().length };
}
