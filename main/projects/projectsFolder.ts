import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { RecordingsFolder } from '../settings/recordingsFolder';

export const projectsFolderIn = (recordingsDirectory: string) =>
  join(recordingsDirectory, 'Projects');

/** Lies in the recordings folder and moves with it; created when missing. */
export async function resolveProjectsDirectory({
  resolveRecordingsDirectory,
}: Pick<RecordingsFolder, 'resolveRecordingsDirectory'>): Promise<string> {
  const folder = projectsFolderIn(await resolveRecordingsDirectory());
  await mkdir(folder, { recursive: true });
  return folder;
}
