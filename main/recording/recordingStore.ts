/*
 * Puts recordings that pages send into the recordings folder, either whole or in parts. Every name
 * passes through choosePath before anything is written. Parts go to the unfinished recordings
 * until the end is reported, and then the take is finalized or removed. The journal, window title
 * and webcam times that accompany a take are begun in takeStarted and cleared in takeDiscarded.
 */
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  RecordingEnd,
  StoredRecordingResult,
  WebcamTiming,
} from '../../bridge/records/recording';
import type { ShellWindow } from '../../shell';
import type { MainContext } from '../context';
import { hasErrorCode } from '../ground/hasErrorCode';
import {
  cursorJournalSuffix,
  deleteRecordingFiles,
  isWebcamFile,
  readRecordingNumber,
} from '../ground/recordingFiles';
import { writeInPlace } from '../ground/replaceFile';
import { keepWindowTitle } from '../projects/windowTitle';
import type { CursorTelemetry } from './cursor/cursorTelemetry';
import type { RecordingFinalizer } from './finalizeRecording';
import { createRescuedRecordings, type RescuedRecordings } from './rescuedRecordings';
import { createUnfinishedRecordings } from './unfinishedRecordings';
import { createWebcamTimes } from './webcamTimes';

export interface RecordingStore {
  storeRecording(
    sender: ShellWindow,
    data: Uint8Array,
    fileName: string,
  ): Promise<StoredRecordingResult>;
  /** Takes a recording in parts while it is made. */
  appendRecording(
    sender: ShellWindow,
    data: Uint8Array,
    fileName: string,
    webcam?: WebcamTiming,
  ): Promise<StoredRecordingResult>;
  endRecording(
    sender: ShellWindow,
    fileName: string,
    end: RecordingEnd,
  ): Promise<StoredRecordingResult>;
  /** Keeps beside a take what is known of it while it is made. */
  takeStarted(path: string): void;
  /** Nothing of a take is kept. */
  takeDiscarded(path: string): Promise<void>;
  readonly rescued: RescuedRecordings;
}

/** The next start looks for the journal, also where no pointer is followed. */
async function markAsNew(path: string) {
  try {
    // The flag "wx" creates an empty file and fails if there is one already. That failure is
    // accepted, so a journal with content is never emptied here.
    await (await open(path + cursorJournalSuffix, 'wx')).close();
  } catch (error) {
    if (!hasErrorCode(error, 'EEXIST')) throw error;
  }
}

function requireBytes(data: unknown) {
  if (!(data instanceof Uint8Array)) throw new TypeError('A recording consists of bytes');
}

export function createRecordingStore(
  {
    shell,
    recordingsFolder,
    activeMedia,
  }: Pick<MainContext, 'shell' | 'recordingsFolder' | 'activeMedia'>,
  telemetry: Pick<CursorTelemetry, 'keepBeside' | 'removeJournal' | 'rescueUnsavedSamples'>,
  finalizer: Pick<RecordingFinalizer, 'finalizeStoredRecording' | 'canBePlayed'>,
): RecordingStore {
  const webcamTimes = createWebcamTimes();
  // The work begun for the latest take. Its errors are caught where it is set, so waiting for it
  // can't fail.
  let preparing: Promise<unknown> | undefined;
  function takeStarted(path: string) {
    // A webcam file accompanies a take and gets no journal or title of its own.
    if (isWebcamFile(path)) return;
    telemetry.keepBeside(path);
    webcamTimes.takeStarted(path);
    preparing = Promise.all([markAsNew(path), keepWindowTitle({ shell, activeMedia }, path)]).catch(
      (error) => console.warn('Something is missing beside the recording:', error),
    );
  }
  async function takeDiscarded(path: string) {
    await telemetry.removeJournal(path);
    await webcamTimes.discard(path);
    // The journal may still be in creation when a take is discarded soon after its start. Deleting
    // before that is over could leave a new journal beside a take that is gone.
    await preparing;
    await deleteRecordingFiles(path);
  }
  const unfinished = createUnfinishedRecordings({
    spareFolder: shell.app.getFolder('downloads'),
    onStarted: takeStarted,
    // The two objects need each other. The arrow function reads rescued only when it is called,
    // after the constant below has been set; naming rescued.add directly would throw here.
    onRescued: (path) => rescued.add(path),
    onDiscarded: takeDiscarded,
  });
  const rescued = createRescuedRecordings(
    recordingsFolder,
    unfinished,
    finalizer.canBePlayed,
    telemetry,
  );
  shell.app.onQuitCleanup(unfinished.settled);

  /** By the recording's number: its files stay together when another folder is chosen meanwhile. */
  const folders = new Map<string, Promise<string>>();

  /** A page may only write under such names, which also keeps it inside the folder. */
  async function choosePath(fileName: string): Promise<string> {
    const isRecorderFormat = /\.(webm|mp4)$/.test(fileName);
    const number = isRecorderFormat ? readRecordingNumber(fileName) : null;
    if (number === null) throw new Error('Invalid recording file name');
    // The map holds the promise rather than its result, so the screen and webcam files of one
    // number share a single lookup even when they arrive together.
    const folder = folders.get(number) ?? recordingsFolder.resolveRecordingsDirectory();
    folders.set(number, folder);
    // A failed lookup is forgotten so that the next call tries again. The present caller still
    // gets the error from the await below.
    folder.catch(() => folders.delete(number));
    return join(await folder, fileName);
  }

  return {
    rescued,
    takeStarted,
    takeDiscarded,
    async storeRecording(_, data, fileName) {
      const path = await choosePath(fileName);
      // Checked before the write, as the data comes from a page and its declared type proves
      // nothing at run time.
      requireBytes(data);
      await writeInPlace(path, data);
      return finalizer.finalizeStoredRecording(path);
    },
    async appendRecording(sender, data, fileName, webcam) {
      const path = await choosePath(fileName);
      requireBytes(data);
      await unfinished.append(sender, path, data);
      // The comparison with undefined lets an offset of 0 count as a timing. It is kept only after
      // the part has been appended.
      if (webcam?.timeOffsetMs !== undefined) await webcamTimes.keep(path, webcam);
      return { success: true, path };
    },
    async endRecording(sender, fileName, end) {
      const path = await choosePath(fileName);
      if (end.state === 'finished') {
        // Finishing answers where the recording ended up, which needn't be the path chosen above.
        // That place is finalized, and its fields are spread last so that they win over the
        // finalizer's.
        const place = await unfinished.finish(path, end.durationMs);
        return { ...(await finalizer.finalizeStoredRecording(place.path)), ...place };
      }
      // Any state other than these two leaves the files as they are and still answers success.
      if (end.state === 'cancelled') await unfinished.discard(path);
      if (end.state === 'thrownAway') await unfinished.throwAway(sender, path);
      return { success: true, path };
    },
  };
}
