import { join } from 'node:path';
import type { MainContext } from '../context';
import { isPlainFile } from '../ground/plainFile';
import { copyInPlace } from '../ground/replaceFile';
import { findOwnPictureName, ownPicturePath } from '../settings/ownPictures';
import { resolveProjectsDirectory } from './projectsFolder';

/**
 * A background picture of the user's own lies with his settings, and with his projects, so that it is still
 * there when only his recordings were copied to another computer.
 */
export async function spreadOwnPicture(
  { directories, recordingsFolder }: Pick<MainContext, 'directories' | 'recordingsFolder'>,
  wallpaper: unknown,
): Promise<void> {
  const name = findOwnPictureName(wallpaper);
  if (name === null) return;
  try {
    const own = ownPicturePath(directories, name);
    const travelling = join(await resolveProjectsDirectory(recordingsFolder), 'pictures', name);
    const [isOwn, isTravelling] = await Promise.all([own, travelling].map(isPlainFile));
    if (isOwn && !isTravelling) await copyInPlace(own, travelling);
    if (isTravelling && !isOwn) await copyInPlace(travelling, own);
  } catch (error) {
    console.warn('The background picture lies in one place only:', error);
  }
}
