import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { StoredRecordingResult } from '../../bridge/records/recording';
import type { ShellWindow } from '../../shell';
import type { MainContext } from '../app/context';
import { isAutoRecordingPath } from '../app/localPaths';
import type { FfmpegPrograms } from '../nativeExport/ffmpegPrograms';
import { pruneAutoRecordings } from './pruneAutoRecordings';
import { withoutExtension } from './recordingFiles';
import { type RecordedOutput, validateRecordedOutput } from './validateRecordedOutput';

/** The cursor samples gathered while recording, which wait for their video. */
export interface PendingCursorTelemetry {
  mergeLiveCursorSamples(): void;
  flushCursorTelemetry(videoPath: string): Promise<void>;
}

export interface RecordingFinalizer {
  /**
   * Every new recording passes here before it is handed on. Throws with the reason when it can't
   * be played; the file stays where it is. `by` is the window that recorded it.
   */
  finalizeStoredRecording(path: string, by: ShellWindow | null): Promise<StoredRecordingResult>;
  findNewestRecording(): Promise<StoredRecordingResult>;
}

const screenRecording = /^recording-\d+\.(webm|mov|mp4)$/i;

async function listNewestFirst(folder: string): Promise<string[]> {
  const names = (await readdir(folder)).filter((name) => screenRecording.test(name));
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
  const { activeMedia, windows, recordingsFolder } = context;
  const validate = async (path: string) => validateRecordedOutput(path, await resolveFfmpegPath());

  async function makeCurrent(path: string, by: ShellWindow | null) {
    telemetry.mergeLiveCursorSamples();
    await windows.chooseDocument({
      by,
      videoPath: path,
      makeCurrent() {
        activeMedia.currentVideoPath = path;
        activeMedia.currentProjectPath = null;
      },
    });
    await telemetry
      .flushCursorTelemetry(path)
      .catch((error) => console.error('Failed to persist cursor telemetry:', error));
  }

  const describe = ({ fileSizeBytes, durationSeconds }: RecordedOutput) =>
    `Video stored successfully (${fileSizeBytes} bytes, ${durationSeconds.toFixed(2)}s)`;

  return {
    async finalizeStoredRecording(path, by) {
      const output = await validate(path);
      // The telemetry is the screen's, and the webcam picture only accompanies it.
      const isWebcam = withoutExtension(basename(path)).endsWith('-webcam');
      if (!isWebcam) await makeCurrent(path, by);
      if (isAutoRecordingPath(path)) {
        await pruneAutoRecordings(context, [path]).catch((error) =>
          console.error('[prune] Old recordings were left alone:', error),
        );
      }
      return { success: true, path, message: describe(output) };
    },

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
