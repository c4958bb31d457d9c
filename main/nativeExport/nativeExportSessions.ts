/*
 * Keeps one FFmpeg encoder per export and feeds it from the page's requests until the video is
 * finished or cancelled. Raw frames and H.264 pieces go through writeFrames straight to the
 * encoder; stored frames go through VideoParts, whose output is written to an encoder that starts
 * later. Sessions live in one map from a successful start until finish or cancel removes them. A
 * sound can be prepared with addSound while frames are coming, or be added by the muxer at the
 * end. The run object is shared by these steps, so one cancel reaches them all.
 */
import { randomUUID } from 'node:crypto';
import { availableParallelism } from 'node:os';
import { dirname, join } from 'node:path';
import { describeExportFailure } from '../../bridge/exportFailures';
import {
  type AudioMuxMetrics,
  type AudioMuxOptions,
  type EncodingMode,
  type NativeVideoExportStartOptions,
  STORED_FRAMES_PLACES,
  type StoredFrames,
} from '../../bridge/records/nativeExport';
import type { MainContext } from '../context';
import { cancelRun, type FfmpegRun } from '../ffmpeg/ffmpegProcess';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { listFfmpegEncoders } from '../ffmpeg/listFfmpegEncoders';
import { type Encoder, startEncoder, startLater } from '../ffmpeg/startEncoder';
import { deleteTemporary } from '../ground/deleteTemporary';
import { createExportFolder } from '../ground/exportFolder';
import { encodedSoundExtension } from './audioMuxArgs';
import {
  buildH264StreamCopyArgs,
  buildPartEncodeArgs,
  buildRawVideoEncodeArgs,
} from './encoderArgs';
import { deleteFileQuietly, type ManagedExportTemps } from './managedExportTemps';
import type { AudioMuxer } from './muxExportAudio';
import { createNativeEncoderSelection } from './selectNativeEncoder';
import { VideoParts } from './VideoParts';

/**
 * The state of one export. Its folder holds everything it writes, so deleting the folder of
 * outputPath removes the video and a prepared sound together.
 */
interface NativeExportSession {
  encoder: Encoder;
  /** Null where the encoder gets what the page sends. */
  parts: VideoParts | null;
  /**
   * For a copied stream this is a label and not the name of an encoder.
   */
  encoderName: string;
  outputPath: string;
  /** Null for an encoded stream, which comes in pieces of any size. */
  frameBytes: number | null;
  /** Also reaches the program that adds the sound. */
  run: FfmpegRun;
  /** The file with its sound, once that is ready; null where it is added at the end. */
  sound: Promise<string | null>;
  /** Each request is written after the one before, whether that failed or not. */
  writeSequence: Promise<unknown>;
  /**
   * Set by the first finish, which makes a second one fail, and awaited by a cancel before it
   * deletes files.
   */
  finishing: Promise<unknown> | null;
  /**
   * Set by the first cancel, so that later ones wait for the same work.
   */
  cancelling: Promise<void> | null;
}

interface FinishedSession {
  tempPath: string;
  encoderName: string;
  metrics: AudioMuxMetrics;
}

/** Videos that pages send to FFmpeg while they render them. */
interface NativeExportSessions {
  /** Finds out beforehand what FFmpeg can do, which takes as long as twenty frames. Never fails. */
  prepare(): Promise<void>;
  /**
   * Refuses unusable options before any file is made. The returned id is needed for each later
   * call.
   */
  startNativeVideoExportSession(
    options: NativeVideoExportStartOptions,
  ): Promise<{ sessionId: string; encoderName: string }>;
  /** Settles once FFmpeg has taken all of it. */
  writeFrames(sessionId: string, frames: readonly Uint8Array[]): Promise<void>;
  /**
   * Fails for a session that wasn't started with stored frames.
   */
  encodeStoredFrames(sessionId: string, frames: StoredFrames): Promise<void>;
  /** Settles when the sound is ready, which goes into the video together with its first frames. */
  addSound(sessionId: string, audio: AudioMuxOptions): Promise<void>;
  /** Leaves a managed temporary file with the sound in it, or nothing at all. */
  finishNativeVideoExportSession(
    sessionId: string,
    audio?: AudioMuxOptions,
  ): Promise<FinishedSession>;
  /** Settles when FFmpeg and every file of the session are gone. */
  cancelNativeVideoExportSession(sessionId: string): Promise<void>;
  killAllNativeExports(): Promise<void>;
}

/** A disk that others keep busy can hold up everything for half a minute: no reason to end a long export. */
const timeLimitMs = 3 * 60_000;

/**
 * A function, so that each failure gets an error with its own stack.
 */
const cancelled = () => new Error('Native video export session was cancelled');

/**
 * Number.isFinite doesn't convert, so the text '30' is refused.
 */
const isPositive = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0;

/** They come from a page and end up in a command line. */
function checkStartOptions(options: NativeVideoExportStartOptions) {
  const { width, height, frameRate, bitrate = 0, encodingMode = 'balanced' } = options;
  // Even sides also keep the 1.5 bytes per pixel used below a whole number: 1920 by 1080 passes,
  // 1921 by 1080 doesn't.
  if (![width, height].every((side) => isPositive(side) && side % 2 === 0)) {
    throw new Error(`Native ${describeExportFailure('oddSize')}`);
  }
  // A bit rate of 0, the default, passes here; stored frames need one above 0.
  if (!isPositive(frameRate) || !Number.isFinite(bitrate)) {
    throw new Error('Native export requires a usable frame rate and bit rate');
  }
  const { inputMode = 'rawvideo', partsAtOnce = 1 } = options;
  if (inputMode === 'stored-frames' && !(bitrate > 0 && partsAtOnce >= 1 && partsAtOnce <= 16)) {
    throw new Error('Native export requires a usable bit rate and number of parts');
  }
  // The caller works with these values, in which the defaults are already filled in, rather than
  // with what the page sent.
  return { width, height, frameRate, bitrate, encodingMode, inputMode, partsAtOnce };
}

/**
 * Part numbers and places start at 0; fractions and values beyond the safe integers are refused.
 */
const isNumber = (value: unknown) => Number.isSafeInteger(value) && Number(value) >= 0;

function checkStoredFrames({ part, file, places }: StoredFrames) {
  const isUnderstood =
    isNumber(part) && typeof file === 'string' && Array.isArray(places) && places.every(isNumber);
  if (!isUnderstood) throw new Error('Native export doesn’t understand where the frames are');
}

export function createNativeExportSessions(
  { shell, directories }: Pick<MainContext, 'shell' | 'directories'>,
  { resolveFfmpegPath }: Pick<FfmpegPrograms, 'resolveFfmpegPath'>,
  temps: ManagedExportTemps,
  { muxExportAudio, prepareSound }: AudioMuxer,
): NativeExportSessions {
  const sessions = new Map<string, NativeExportSession>();
  /** By the programs' paths. */
  const knownEncoders = new Map<string, Promise<Set<string>>>();
  const selectNativeEncoder = createNativeEncoderSelection(shell.platform, directories.temp);

  // The promise itself is kept, so calls that come while FFmpeg is still answering share one run.
  // A failed run is forgotten, and the next call tries again. The caller still gets the error,
  // because the promise returned is the one before the catch.
  function listEncoders(ffmpegPath: string): Promise<Set<string>> {
    const known = knownEncoders.get(ffmpegPath);
    if (known) return known;
    const listed = listFfmpegEncoders(ffmpegPath);
    knownEncoders.set(ffmpegPath, listed);
    listed.catch(() => knownEncoders.delete(ffmpegPath));
    return listed;
  }

  async function chooseEncoder(
    ffmpegPath: string,
    inputMode: NonNullable<NativeVideoExportStartOptions['inputMode']>,
    encodingMode: EncodingMode,
  ): Promise<string> {
    // A copied stream is encoded already, so FFmpeg isn't asked what it can do.
    if (inputMode === 'h264-stream') return 'h264-stream-copy';
    if (inputMode === 'rawvideo') return selectNativeEncoder(ffmpegPath, encodingMode);
    if ((await listEncoders(ffmpegPath)).has('libx264')) return 'libx264';
    throw new Error('This FFmpeg was built without x264');
  }

  function findSession(sessionId: string): NativeExportSession {
    const session = sessions.get(sessionId);
    if (!session) throw new Error('Invalid native export session');
    return session;
  }

  // Takes the whole folder of the session. A failure is swallowed, so it can't hide the error that
  // led here.
  const removeFiles = ({ outputPath }: Pick<NativeExportSession, 'outputPath'>) =>
    deleteTemporary(dirname(outputPath)).catch(() => undefined);

  /** For frames that the page keeps in files of its own. */
  function createParts(
    ffmpegPath: string,
    video: Omit<ReturnType<typeof checkStartOptions>, 'inputMode'>,
    write: Encoder['write'],
  ): VideoParts {
    // The processors are shared among the parts and one more, which leaves room for other work.
    // With 16 processors and 3 parts each gets 4 threads; with 4 processors the share would be 1
    // and is raised to 2.
    const threads = Math.max(2, Math.floor(availableParallelism() / (video.partsAtOnce + 1)));
    const args = buildPartEncodeArgs(video, threads);
    return new VideoParts({
      frameBytes: 1.5 * video.width * video.height,
      partsAtOnce: video.partsAtOnce,
      startEncoder: () => startEncoder(ffmpegPath, args, { timeLimitMs, hasOutput: true }),
      openFile: shell.app.openPageFile,
      write,
    });
  }

  // Finds out at the start whether the page's files can be opened, instead of at the first frames.
  // The size asked for covers the places of all parts: a 1920 by 1080 frame takes 3,110,400 bytes,
  // times the places, times the parts.
  async function checkTrialFile({
    trialFile = '',
    width,
    height,
    partsAtOnce = 1,
  }: NativeVideoExportStartOptions): Promise<void> {
    const neededBytes = 1.5 * width * height * STORED_FRAMES_PLACES * partsAtOnce;
    const file = trialFile ? await shell.app.openPageFile(trialFile, neededBytes) : null;
    if (!file) throw new Error('The files of pages can’t be read');
    await file.close();
  }

  // The order matters: queued writes must end before the encoder is closed, and the parts must
  // hand over their last output before that too.
  async function finish(session: NativeExportSession, audio?: AudioMuxOptions) {
    const { encoder, parts, encoderName, outputPath, run } = session;
    await session.writeSequence;
    await parts?.finish();
    await encoder.finish();
    const soundPath = await session.sound;
    // Waits until the encoder has ended, since it may read the sound up to its end.
    if (soundPath) await deleteFileQuietly(soundPath);
    if (run.terminating) throw cancelled();
    // Without audio options the muxer answers with the same path, and the video stays as it is.
    const muxed = await muxExportAudio(outputPath, audio, { run });
    // Asked again, as a cancel may have come while the sound was added.
    if (run.terminating) throw cancelled();
    // Comes last: until here the session's own clean-up removes the file, and from here on whoever
    // holds the managed temporary files does.
    temps.registerManagedExportTemp(muxed.outputPath);
    return { tempPath: muxed.outputPath, encoderName, metrics: muxed.metrics };
  }

  // The run is cancelled first, so that what fails because of the kills is told as a cancel. The
  // encoders are killed before the queue is awaited, because a waiting write might otherwise not
  // settle. Files go only after finishing has ended too, when nothing works on them any more.
  async function cancel(sessionId: string, session: NativeExportSession) {
    cancelRun(session.run);
    await session.parts?.kill();
    await session.encoder.kill();
    await session.writeSequence;
    await session.finishing?.catch(() => undefined);
    await removeFiles(session);
    sessions.delete(sessionId);
  }

  async function cancelNativeVideoExportSession(sessionId: string) {
    // An unknown id is no error: the session may have finished or been cancelled already.
    const session = sessions.get(sessionId);
    if (session) session.cancelling ??= cancel(sessionId, session);
    await session?.cancelling;
  }

  return {
    async prepare() {
      // An export that needs the answer asks again, and reports the failure.
      await (async () => listEncoders(await resolveFfmpegPath()))().catch(() => {});
    },

    async startNativeVideoExportSession(options) {
      const { inputMode, ...video } = checkStartOptions(options);
      // Comes before the folder is made, so a refusal leaves nothing behind.
      if (inputMode === 'stored-frames') await checkTrialFile(options);
      const ffmpegPath = await resolveFfmpegPath();
      const encoderName = await chooseEncoder(ffmpegPath, inputMode, video.encodingMode);
      const sessionId = `quillary-export-${randomUUID()}`;
      const outputPath = join(await createExportFolder(directories), `${sessionId}.mp4`);
      // The sound path has an effect only where H.264 is copied; raw video gets its sound at the
      // end. Only stored frames get the long time limit.
      const writeFile = (soundPath: string | null) =>
        startEncoder(
          ffmpegPath,
          inputMode === 'rawvideo'
            ? buildRawVideoEncodeArgs(encoderName, video, outputPath)
            : buildH264StreamCopyArgs(video.frameRate, outputPath, soundPath),
          inputMode === 'stored-frames' ? { timeLimitMs } : {},
        );
      // For stored frames the session's sound is looked up when the encoder starts and not now, so
      // a sound that addSound has set by then is used. The session must be in the map by that
      // time. Other encoders start at once, and if one fails its folder is removed here, as no
      // session exists yet to do it.
      const encoder =
        inputMode === 'stored-frames'
          ? startLater(async () => writeFile(await sessions.get(sessionId)!.sound))
          : await writeFile(null).catch(async (error) => {
              await removeFiles({ outputPath });
              throw error;
            });
      // A raw frame has four bytes per pixel, so 1280 by 720 gives 3,686,400.
      sessions.set(sessionId, {
        encoder,
        sound: Promise.resolve(null),
        parts: inputMode === 'stored-frames' ? createParts(ffmpegPath, video, encoder.write) : null,
        encoderName,
        outputPath,
        frameBytes: inputMode === 'rawvideo' ? video.width * video.height * 4 : null,
        run: { terminating: false, currentProcess: null },
        writeSequence: Promise.resolve(),
        finishing: null,
        cancelling: null,
      });
      console.log(`[native-export] Started session ${sessionId} with ${encoderName}`);
      return { sessionId, encoderName };
    },

    async writeFrames(sessionId, frames) {
      const session = findSession(sessionId);
      const { encoder, frameBytes, run } = session;
      if (run.terminating) throw cancelled();
      // All sizes are checked before anything is queued, so a batch with one wrong frame writes
      // none of its frames.
      const wrong = frames.find(({ length }) => frameBytes !== null && length !== frameBytes);
      if (wrong) {
        throw new Error(
          frames.length > 1
            ? 'Native video export batch contained invalid frame sizes'
            : `Native video export expected ${frameBytes} bytes per frame but received ${wrong.length}`,
        );
      }
      // Calls that overlap are chained, which keeps their frames in the order of the calls.
      const write = session.writeSequence.then(async () => {
        for (const frame of frames) await encoder.write(frame);
      });
      // The queue continues from a promise that can't fail, while the caller waits for the one
      // that can. Without this, one failed write would reject all that follow.
      session.writeSequence = write.catch(() => undefined);
      await write.catch((error) => {
        throw run.terminating ? cancelled() : error;
      });
    },

    async encodeStoredFrames(sessionId, frames) {
      const { parts, run } = findSession(sessionId);
      checkStoredFrames(frames);
      if (!parts) throw new Error('Native export expects its frames to be sent');
      // Doesn't go through the write queue, so several parts can be encoded at once.
      await parts.encode(frames).catch((error) => {
        throw run.terminating ? cancelled() : error;
      });
    },

    async addSound(sessionId, audio) {
      const session = findSession(sessionId);
      const soundPath = join(dirname(session.outputPath), `sound${encodedSoundExtension}`);
      const preparing = prepareSound(soundPath, audio, { run: session.run });
      // Set before the first await, so an encoder that starts meanwhile waits for this sound.
      // After a failure it gets null and makes a silent video, while the caller of addSound is
      // told the error.
      session.sound = preparing.then(
        () => soundPath,
        () => null,
      );
      await preparing;
    },

    async finishNativeVideoExportSession(sessionId, audio) {
      const session = findSession(sessionId);
      // A second finish is refused as well, since the first one owns the encoder and the file.
      if (session.finishing || session.run.terminating) throw cancelled();
      const finishing = finish(session, audio);
      // No await lies between the check above and this line, so two calls can't both pass it.
      session.finishing = finishing;
      try {
        return await finishing;
      } catch (error) {
        // The encoders must be gone before the folder is deleted, or they could still be writing
        // into it.
        await session.parts?.kill();
        await session.encoder.kill();
        await removeFiles(session);
        throw session.run.terminating ? cancelled() : error;
      } finally {
        // Also runs after success, when the folder stays because it holds the finished video. A
        // later cancel with this id then does nothing.
        sessions.delete(sessionId);
      }
    },

    cancelNativeVideoExportSession,
    async killAllNativeExports() {
      // A session that is being cancelled already is waited for and not cancelled twice.
      await Promise.all([...sessions.keys()].map(cancelNativeVideoExportSession));
    },
  };
}
