import { constants } from 'node:fs';
import { access } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import type { MainContext } from '../context';
import { isDiskAnswering } from '../ground/folderReach';
import { makeFolder } from '../ground/makeFolder';
import type { RecordingsFolder } from '../settings/recordingsFolder';

export const projectsFolderIn = (recordingsDirectory: string) =>
  join(recordingsDirectory, 'Projects');

/** Lies in the recordings folder and moves with it; created when missing. */
export async function resolveProjectsDirectory({
  resolveRecordingsDirectory,
}: Pick<RecordingsFolder, 'resolveRecordingsDirectory'>): Promise<string> {
  const folder = projectsFolderIn(await resolveRecordingsDirectory());
  await makeFolder(folder);
  return folder;
}

/**
 * Where a project with a new name is saved. While the disk of the recordings folder is away, that is
 * beside the open project, or else where recordings lie when no folder was chosen.
 */
export async function findFolderForProject({
  recordingsFolder,
  activeMedia: { currentProjectPath },
  directories,
}: Pick<MainContext, 'recordingsFolder' | 'activeMedia' | 'directories'>): Promise<string> {
  try {
    const folder = await resolveProjectsDirectory(recordingsFolder);
    await access(folder, constants.W_OK);
    return folder;
  } catch (error) {
    console.warn('The projects folder can’t be used at the moment:', error);
  }
  if (currentProjectPath !== null) {
    const folder = dirname(resolve(currentProjectPath));
    const isUsable =
      (await isDiskAnswering(folder)) &&
      (await access(folder, constants.W_OK).then(
        () => true,
        () => false,
      ));
    if (isUsable) return folder;
  }
  const folder = projectsFolderIn(directories.defaultRecordings);
  await makeFolder(folder);
  return folder;
}
