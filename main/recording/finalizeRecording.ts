import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { StoredRecordingResult } from '../../bridge/records/recording';
import type { MainContext } from '../context';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { isOwnRecording, isWebcamFile } from '../ground/recordingFiles';
import { pruneAutoRecordings } from './pruneAutoRecordings';
import {
  type RecordedOutput,
  UncheckedRecordingError,
  validateRecordedOutput,
} from './validateRecordedOutput';

/** The cursor samples gathered while recording, which wait for their video. */
export interface PendingCursorTelemetry {
  flushCursorTelemetry(videoPath: string): Promise<void>;
}

export interface RecordingFinalizer {
  /**
   * Every new recording passes here before it is handed on. Throws with the reason when it can't
   * be played; the file stays where it is.
   */
  finalizeStoredRecording(path: string): Promise<StoredRecordingResult>;
  /** False only for what is known to be no video. */
  canBePlayed(path: string): Promise<boolean>;
  findNewestRecording(): Promise<StoredRecordingResult>;
}

async function listNewestFirst(folder: string): Promise<string[]> {
  const names = (await readdir(folder)).filter(
    (name) => isOwnRecording(name) && !isWebcamFile(name),
  );
  const files = await Promise.all(
    names.map(async (name) => {
      const path = join(folder, name);
      const status = await stat(path).catch(() => null);
      return { path, modifiedAt: status?.mtimeMs ?? null };
    }),
  );
  return files
    .filter(({ modifiedAt }) => modifiedAt !== null)
    .sort((a, b) => b.modifiedAt! - a.modifiedAt!)
    .map(({ path }) => path);
}

export function createRecordingFinalizer(
  context: MainContext,
  { resolveFfmpegPath }: Pick<FfmpegPrograms, 'resolveFfmpegPath'>,
  telemetry: PendingCursorTelemetry,
): RecordingFinalizer {
  const { recordingsFolder } = context;
  /** The user may not have seen them yet, and the clock may say that they are old. */
  const recordedInThisRun = new Set<string>();

  async function validate(path: string): Promise<RecordedOutput> {
    let ffmpegPath: string;
    try {
      ffmpegPath = await resolveFfmpegPath();
    } catch (error) {
      throw new UncheckedRecordingError(String(error));
    }
    return validateRecordedOutput(path, ffmpegPath);
  }

  /**
   * Null when the check itself fails: a recording is kept and opened rather than withheld, even if
   * it may not play.
   */
  async function check(path: string): Promise<RecordedOutput | null> {
    try {
      return await validate(path);
    } catch (error) {
      if (!(error instanceof UncheckedRecordingError)) throw error;
      console.warn(`The recording ${path} is kept unchecked:`, error.message);
      return null;
    }
  }

  async function storeTelemetry(path: string) {
    await telemetry
      .flushCursorTelemetry(path)
      .catch((error) => console.error('Failed to persist cursor telemetry:', error));
  }

  const describe = (output: RecordedOutput | null) =>
    output
      ? `Video stored successfully (${output.fileSizeBytes} bytes, ${output.durationSeconds.toFixed(2)}s)`
      : 'Video stored successfully';

  return {
    async finalizeStoredRecording(path) {
      // The pointer's telemetry belongs to the take of the screen, whether that can be played or not.
      if (!isWebcamFile(path)) await storeTelemetry(path);
      const output = await check(path);
      if (isOwnRecording(path)) {
        recordedInThisRun.add(path);
        await pruneAutoRecordings(context, recordedInThisRun).catch((error) =>
          console.error('[prune] Old recordings were left alone:', error),
        );
      }
      return { success: true, path, message: describe(output) };
    },

    canBePlayed: (path) =>
      check(path).then(
        () => true,
        (error) => {
          console.warn(`The recording ${path} can't be played:`, error);
          return false;
        },
      ),

    async findNewestRecording() {
      try {
        const candidates = await listNewestFirst(
          await recordingsFolder.resolveRecordingsDirectory(),
        );
        for (const path of candidates) {
          try {
            await validate(path);
            return { success: true, path };
          } catch (error) {
            console.warn(`Skipping unusable recovered recording candidate: ${path}`, error);
          }
        }
        const message =
          candidates.length === 0 ? 'No recorded video found' : 'No usable recorded video found';
        return { success: false, message };
      } catch (error) {
        console.error('Failed to get video path:', error);
        return { success: false, message: 'Failed to get video path', error: String(error) };
      }
    },
  };
}
