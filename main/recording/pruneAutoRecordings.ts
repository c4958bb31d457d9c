import { readdir, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { MainContext } from '../context';
import { exists, realpathOrNull } from '../ground/localPaths';
import {
  deleteRecordingFiles,
  isOwnRecording,
  neededMarkPath,
  withoutExtension,
} from '../ground/recordingFiles';
import { collectProjectMediaReferences } from '../projects/recordingReferences';

/** However old they are: a clock that was wrong for a moment would otherwise delete them all. */
const keptCount = 20;

const webcamEnding = /-webcam$/;

interface Recording {
  path: string;
  modifiedAt: number;
}

async function listOwnRecordings(folder: string): Promise<Recording[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  const recordings = await Promise.all(
    entries
      .filter((entry) => entry.isFile() && isOwnRecording(entry.name))
      .map(async ({ name }) => {
        const path = join(folder, name);
        return { path, modifiedAt: (await stat(path)).mtimeMs };
      }),
  );
  return recordings.sort((a, b) => b.modifiedAt - a.modifiedAt);
}

const hasProjectBesideRecording = (path: string) => exists(`${withoutExtension(path)}.quillary`);

/**
 * Deletes automatic recordings that are neither among the newest nor needed. Throws before anything is
 * deleted when it can't be told what a saved project needs.
 */
export async function pruneAutoRecordings(
  context: MainContext,
  keep: readonly string[] = [],
): Promise<void> {
  const { activeMedia, recordingsFolder } = context;
  const folder = await recordingsFolder.resolveRecordingsDirectory();
  const references = await collectProjectMediaReferences(context, folder);
  const kept = new Set(
    [activeMedia.currentVideoPath, ...keep]
      .filter((path) => path !== null)
      .map((path) => resolve(path)),
  );
  const isNeeded = async (path: string) =>
    kept.has(path) ||
    references.has(path) ||
    references.has((await realpathOrNull(path)) ?? path) ||
    (await exists(neededMarkPath(path))) ||
    (await hasProjectBesideRecording(path));

  const recordings = await listOwnRecordings(folder);
  const staying = new Set<string>();
  const leaving: string[] = [];
  for (const [index, { path }] of recordings.entries()) {
    if (index < keptCount || (await isNeeded(path))) staying.add(withoutExtension(path));
    else leaving.push(path);
  }
  for (const path of leaving) {
    const base = withoutExtension(path);
    const isWebcamOfKept = webcamEnding.test(base) && staying.has(base.replace(webcamEnding, ''));
    if (isWebcamOfKept) continue;
    await deleteRecordingFiles(path).catch((error) =>
      console.error(`Failed to prune old auto recording: ${path}`, error),
    );
  }
}
