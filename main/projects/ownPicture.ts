import { dirname, join } from 'node:path';
import type { MainContext } from '../context';
import { isPlainFile } from '../ground/plainFile';
import { copyInPlace } from '../ground/replaceFile';
import { findOwnPictureName, ownPicturePath } from '../settings/ownPictures';
import { resolveProjectsDirectory } from './projectsFolder';

/**
 * A background picture of the user's own lies with his settings, and with his projects, so that it is still
 * there when only his recordings were copied, to another folder or computer.
 */
export async function spreadOwnPicture(
  { directories, recordingsFolder }: Pick<MainContext, 'directories' | 'recordingsFolder'>,
  projectPath: string,
  wallpaper: unknown,
): Promise<void> {
  const name = findOwnPictureName(wallpaper);
  if (name === null) return;
  try {
    const inFolder = (folder: string) => join(folder, 'pictures', name);
    const homes = [
      ownPicturePath(directories, name),
      inFolder(await resolveProjectsDirectory(recordingsFolder)),
    ];
    const places = [...homes, inFolder(dirname(projectPath))];
    const isThere = await Promise.all(places.map(isPlainFile));
    const picture = places[isThere.indexOf(true)];
    if (!picture) return;
    for (const [index, home] of homes.entries()) {
      if (!isThere[index]) await copyInPlace(picture, home);
    }
  } catch (error) {
    console.warn('The background picture lies in one place only:', error);
  }
}
