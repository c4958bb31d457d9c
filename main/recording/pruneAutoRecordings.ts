import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { MainContext } from '../context';
import { exists } from '../ground/localPaths';
import {
  deleteRecordingFiles,
  isOwnRecording,
  neededMarkPath,
  readRecordingNumber,
  withoutExtension,
} from '../ground/recordingFiles';
import { collectProjectMediaReferences } from '../projects/recordingReferences';

/** However old they are: a clock that was wrong for a moment would otherwise delete them all. */
const keptCount = 20;

/** What was recorded at once: the screen, and perhaps the webcam. */
interface Take {
  paths: string[];
  /** When it began, by the clock of that time. */
  number: number;
  modifiedAt: number;
}

async function listTakes(folder: string): Promise<Take[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  const recordings = await Promise.all(
    entries
      .filter((entry) => entry.isFile() && isOwnRecording(entry.name))
      .map(async ({ name }) => {
        const path = join(folder, name);
        return { path, modifiedAt: (await stat(path)).mtimeMs };
      }),
  );
  const takes = new Map<number, Take>();
  for (const { path, modifiedAt } of recordings) {
    const number = Number(readRecordingNumber(basename(path)));
    const take = takes.get(number) ?? { paths: [], number, modifiedAt };
    take.paths.push(path);
    take.modifiedAt = Math.max(take.modifiedAt, modifiedAt);
    takes.set(number, take);
  }
  return [...takes.values()];
}

/** Copies may have any dates, and a clock may have been wrong: what is new by either is new. */
function listOldTakes(takes: readonly Take[]): Take[] {
  const newest = (['number', 'modifiedAt'] as const).flatMap((age) =>
    takes.toSorted((a, b) => b[age] - a[age]).slice(0, keptCount),
  );
  return takes.filter((take) => !newest.includes(take));
}

const hasProjectBesideRecording = (path: string) => exists(`${withoutExtension(path)}.quillary`);

/**
 * Since when the recordings that projects need have been marked on this computer. Whether a project
 * needs an older one is only known while the disks of all projects are there.
 */
async function readMarkedSince({
  preferencesStore,
}: Pick<MainContext['recordingsFolder'], 'preferencesStore'>): Promise<number> {
  const { neededMarkedSince } = await preferencesStore.read();
  if (typeof neededMarkedSince === 'number') return neededMarkedSince;
  const now = Date.now();
  await preferencesStore.update({ neededMarkedSince: now });
  return now;
}

/**
 * Deletes automatic recordings that are neither among the newest nor needed. Throws before anything is
 * deleted when it can't be told what a saved project needs. Recordings are compared by their names alone,
 * because many paths may lead to one.
 */
export async function pruneAutoRecordings(
  context: MainContext,
  keep: Iterable<string> = [],
): Promise<void> {
  const { activeMedia, recordingsFolder } = context;
  const folder = await recordingsFolder.resolveRecordingsDirectory();
  const { needed, isComplete } = await collectProjectMediaReferences(context);
  const markedSince = await readMarkedSince(recordingsFolder);
  const kept = new Set(
    [activeMedia.currentVideoPath ?? '', ...keep, ...needed].map((path) => basename(path)),
  );
  const isNeeded = async (path: string) =>
    kept.has(basename(path)) ||
    (!isComplete && Number(readRecordingNumber(basename(path))) < markedSince) ||
    (await exists(neededMarkPath(path))) ||
    (await hasProjectBesideRecording(path));

  for (const { paths } of listOldTakes(await listTakes(folder))) {
    if ((await Promise.all(paths.map(isNeeded))).includes(true)) continue;
    for (const path of paths) {
      await deleteRecordingFiles(path).catch((error) =>
        console.error(`Failed to prune old auto recording: ${path}`, error),
      );
    }
  }
}
