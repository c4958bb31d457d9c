import type { FileHandle } from 'node:fs/promises';
import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { deleteFile } from '../../ground/deleteFile';
import { isPlainFile, readPlainFile } from '../../ground/plainFile';
import { cursorJournalSuffix } from '../../ground/recordingFiles';
import { createGrowingFile } from '../growingFile';
import {
  findUsableSamples,
  maxCursorSamples,
  readCursorTelemetry,
  writeCursorTelemetry,
} from './cursorSamples';
import { thinOutMoves } from './thinOutMoves';

const writePeriodMs = 1000;

/** Unlike what is stored in the end, it holds every sample; a day of them needs as much. */
const largestBytes = 2 ** 28;

/**
 * Holds a recording's samples on the disk while it is made, so that they outlive the program. It
 * stays beside the video until the user has been shown the recording.
 */
export interface CursorJournal {
  readonly videoPath: string;
  add(sample: CursorTelemetrySample): void;
  /** Settles once everything is written. */
  close(): Promise<void>;
}

/** `recorded` is what there is already. */
export function openCursorJournal(
  videoPath: string,
  recorded: readonly CursorTelemetrySample[],
): CursorJournal {
  const opening: Promise<FileHandle | null> = createGrowingFile(
    videoPath + cursorJournalSuffix,
  ).catch((error) => {
    console.error('The cursor telemetry is kept in memory alone:', error);
    return null;
  });
  let unwritten = [...recorded];
  let writing: Promise<unknown> = opening;

  function write() {
    if (unwritten.length === 0) return;
    const line = `${JSON.stringify(unwritten)}\n`;
    unwritten = [];
    // A full disk stops the recording itself as well, and the user is told there.
    writing = writing.then(async () => (await opening)?.appendFile(line)).catch(() => {});
  }

  write();
  const timer = setInterval(write, writePeriodMs);
  return {
    videoPath,
    add(sample) {
      unwritten.push(sample);
    },
    async close() {
      clearInterval(timer);
      write();
      await writing;
      await (await opening)?.close();
    },
  };
}

function parseLine(line: string): unknown[] {
  try {
    return JSON.parse(line) as unknown[];
  } catch {
    // The last line may have been cut off when the program was killed.
    return [];
  }
}

async function readCursorJournal(videoPath: string): Promise<CursorTelemetrySample[]> {
  const text = await readPlainFile(videoPath + cursorJournalSuffix, {
    largest: largestBytes,
  });
  return thinOutMoves(findUsableSamples(text.split('\n').flatMap(parseLine)), maxCursorSamples);
}

/** A recording without telemetry gets what its journal holds. Throws while the disk has no room for it. */
export async function restoreTelemetry(videoPath: string): Promise<CursorTelemetrySample[]> {
  if (!(await isPlainFile(videoPath + cursorJournalSuffix))) return [];
  const stored = await readCursorTelemetry(videoPath).catch(() => []);
  if (stored.length > 0) return stored;
  return writeCursorTelemetry(videoPath, await readCursorJournal(videoPath));
}

/** A recording is no worse for a journal that its folder doesn't let go. */
export async function removeCursorJournal(videoPath: string): Promise<void> {
  await deleteFile(videoPath + cursorJournalSuffix).catch((error) =>
    console.error('The journal of the cursor telemetry is left behind:', error),
  );
}
