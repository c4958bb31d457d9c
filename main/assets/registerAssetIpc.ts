/*
 * Answers the requests of pages for files: thumbnails, asset listings, kept pictures and the
 * content of local files. Paths from a page are untyped input, so they are resolved and checked
 * before anything on the disk is read. Failures are caught in the handlers and returned as success
 * false with a text, so the page gets an answer and not a rejection.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { MainContext } from '../context';
import { isPathInside } from '../ground/localPaths';
import { keepPicture } from '../settings/ownPictures';
import { resolveReadableFile } from './readableFile';
import { createWallpaperThumbnails } from './wallpaperThumbnails';

/**
 * Compares runs of digits as numbers and ignores case, so Wallpaper2.jpg comes before
 * wallpaper10.jpg.
 */
const naturalOrder = new Intl.Collator('en', { numeric: true, sensitivity: 'base' });

export function registerAssetIpc(context: MainContext) {
  const { ipc, directories } = context;
  const createThumbnail = createWallpaperThumbnails(join(directories.userData, 'wallpaper-thumbs'));

  ipc.handle('generate-wallpaper-thumbnail', async (_, path) => {
    try {
      // Resolving throws for a path that may not be read, so no thumbnail is made of such a file.
      const data = await createThumbnail(await resolveReadableFile(context, path));
      return { success: true, data };
    } catch (error) {
      return { success: false, error: String(error) };
    }
  });

  // The page server has the assets beside the pages, and a page can't load a file address.
  ipc.handle('get-asset-base-path', () => null);

  ipc.handle('list-asset-directory', async (_, folder) => {
    // Backslashes are turned first so that a leading one is stripped too: '\wallpapers' becomes
    // 'wallpapers'. With a leading slash left in place, resolve would ignore the asset root.
    const relative = String(folder ?? '')
      .replaceAll('\\', '/')
      .replace(/^\/+/, '');
    const directory = resolve(directories.assetRoot, relative);
    // Parts like '..' survive the cleaning above, so the check has to look at the resolved path.
    if (!isPathInside(directory, directories.assetRoot)) {
      return { success: false, error: 'Invalid asset directory' };
    }
    try {
      const entries = await readdir(directory, { withFileTypes: true });
      // Folders are left out, and so are symbolic links, because a directory entry describes the
      // link and not its target.
      const files = entries.filter((entry) => entry.isFile()).map(({ name }) => name);
      return { success: true, files: files.sort(naturalOrder.compare) };
    } catch (error) {
      console.error('Failed to list asset directory:', error);
      return { success: false, error: String(error) };
    }
  });

  ipc.handle('keep-picture', (_, data) => {
    try {
      return { success: true, path: keepPicture(directories, data) };
    } catch (error) {
      console.error('Failed to keep a picture:', error);
      return { success: false, error: String(error) };
    }
  });

  ipc.handle('read-local-file', async (_, path) => {
    try {
      // Reads the resolved path, as an asset address such as /wallpapers/sea.jpg is no path on the
      // disk.
      const { realPath } = await resolveReadableFile(context, path);
      return { success: true, data: await readFile(realPath) };
    } catch (error) {
      console.error('Failed to read local file:', error);
      return { success: false, error: String(error) };
    }
  });
}
