import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { deleteFile } from '../ground/deleteFile';
import { listAnswering } from '../ground/folderReach';
import { exists } from '../ground/localPaths';
import {
  cursorJournalSuffix,
  isOwnRecording,
  isWebcamFile,
  recordingSessionSidecarPath,
  unfinishedSuffix,
} from '../ground/recordingFiles';
import type { RecordingsFolder } from '../settings/recordingsFolder';
import type { CursorTelemetry } from './cursor/cursorTelemetry';
import type { UnfinishedRecordings } from './unfinishedRecordings';

/** Recordings that were cut short, or whose user was never shown them. */
export interface RescuedRecordings {
  /** One whose window has gone; its files are complete. */
  add(path: string): Promise<void>;
  /** Looks, after that, for what an earlier run left behind when it was ended by force. */
  findLeftovers(after: Promise<void>): void;
  /** Newest first; waits for those that are still being completed. */
  list(): Promise<string[]>;
  /** The user knows of it now. */
  forget(path: string): Promise<void>;
}

/** The recordings of a folder whose journals are still there; none when it can't be read. */
async function findJournals(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch(() => []);
  return names
    .filter((name) => name.endsWith(cursorJournalSuffix))
    .map((name) => name.slice(0, -cursorJournalSuffix.length))
    .filter(isOwnRecording)
    .map((name) => join(folder, name));
}

const report = (error: unknown) => console.error('A recording could not be rescued:', error);

export function createRescuedRecordings(
  recordingsFolder: Pick<RecordingsFolder, 'listKnownDirectories'>,
  unfinished: Pick<UnfinishedRecordings, 'rescueLeftovers' | 'settled'>,
  canBePlayed: (path: string) => Promise<boolean>,
  telemetry: Pick<CursorTelemetry, 'removeJournal' | 'rescueUnsavedSamples'>,
): RescuedRecordings {
  const rescued = new Set<string>();
  let search = Promise.resolve();

  async function add(path: string) {
    if (!isWebcamFile(path)) {
      // First of all: the next recording may begin in a moment.
      await telemetry.rescueUnsavedSamples(path).catch(report);
      if (await canBePlayed(path)) rescued.add(path);
    } else if (!(await canBePlayed(path))) {
      // It was cut off before its first picture, and would be shown as a broken one.
      await deleteFile(path);
      await deleteFile(recordingSessionSidecarPath(path.replace(/-webcam(?=\.\w+$)/, '')));
    }
  }

  async function findLeftovers() {
    const folders = [...(await listAnswering(await recordingsFolder.listKnownDirectories()))];
    // First of all: recordings that begin while this goes on have journals, too.
    const journals = new Set((await Promise.all(folders.map(findJournals))).flat());
    const finished = (await Promise.all(folders.map(unfinished.rescueLeftovers))).flat();
    const examine = async (path: string) => {
      // The program that recorded it has just finished it.
      if (journals.has(path) && !(await exists(path + cursorJournalSuffix))) return;
      if (await exists(path)) await add(path);
      // One that is still unfinished may be recorded on another computer right now.
      else if (!(await exists(path + unfinishedSuffix))) await telemetry.removeJournal(path);
    };
    for (const path of new Set([...finished, ...journals])) await examine(path).catch(report);
  }

  return {
    add,
    findLeftovers(after) {
      // The start itself reports why it has failed.
      search = after.then(
        () => findLeftovers().catch(report),
        () => {},
      );
    },
    async list() {
      await Promise.all([search, unfinished.settled()]);
      return [...rescued].sort((a, b) => (basename(a) < basename(b) ? 1 : -1));
    },
    async forget(path) {
      rescued.delete(path);
      await telemetry.removeJournal(path);
    },
  };
}
