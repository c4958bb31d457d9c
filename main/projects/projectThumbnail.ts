import { deleteFile } from '../ground/deleteFile';
import { isPlainFile } from '../ground/plainFile';
import { writeInPlace } from '../ground/replaceFile';
import { projectThumbnailPath } from './projectPaths';

const pngDataUrl = /^data:image\/png;base64,/;

/** The path of a project's thumbnail, or null when there is none that can be read. */
export async function findProjectThumbnail(projectPath: string): Promise<string | null> {
  const path = projectThumbnailPath(projectPath);
  return (await isPlainFile(path)) ? path : null;
}

/** Without an argument the old thumbnail stays; an empty one removes it. */
export async function writeProjectThumbnail(
  projectPath: string,
  thumbnail?: string | null,
): Promise<string | null> {
  if (thumbnail === undefined) return findProjectThumbnail(projectPath);
  const path = projectThumbnailPath(projectPath);
  if (!thumbnail) {
    await deleteFile(path).catch(() => {});
    return null;
  }
  if (!pngDataUrl.test(thumbnail)) throw new Error('Project thumbnail must be a PNG data URL.');
  try {
    await writeInPlace(path, Buffer.from(thumbnail.replace(pngDataUrl, ''), 'base64'));
    return path;
  } catch (error) {
    // The project itself was saved, and on a full disk only its picture may have no room.
    console.warn('The project has no picture:', error);
    await deleteFile(path).catch(() => {});
    return null;
  }
}
