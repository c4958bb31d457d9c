import { stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { MainContext } from '../context';
import { isPathInside, realpathOrNull } from '../ground/localPaths';

export interface ReadableFile {
  realPath: string;
  modifiedAtMs: number;
}

/**
 * The file that a page may read under this name: a local path, or the address of an asset as pages
 * know it ("/wallpapers/sea.jpg"). Throws for anything else.
 */
export async function resolveReadableFile(
  { approvedMedia, directories }: Pick<MainContext, 'approvedMedia' | 'directories'>,
  path: unknown,
): Promise<ReadableFile> {
  if (typeof path !== 'string' || path === '') throw new TypeError('A file path is required');
  const asset = join(directories.assetRoot, path);
  const isAsset =
    path.startsWith('/') &&
    isPathInside(asset, directories.assetRoot) &&
    (await realpathOrNull(asset)) !== null;
  const absolute = isAsset ? asset : resolve(path);
  if (!(await approvedMedia.isApprovedLocalPath(absolute))) {
    throw new Error('This file may not be read');
  }
  const realPath = (await realpathOrNull(absolute)) ?? absolute;
  const status = await stat(realPath);
  if (!status.isFile()) throw new Error('Path is not a readable file');
  return { realPath, modifiedAtMs: status.mtimeMs };
}
