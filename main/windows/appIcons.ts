import { join } from 'node:path';
import type { Platform } from '../../shell';
import type { Directories } from '../ground/directories';

/** The application icon of a size, below the folder of the shipped artwork. */
export function appIconFile(platform: Platform, size: number): string {
  return `app-icons/quillary${platform === 'darwin' ? 'mac' : ''}-${size}.png`;
}

/** macOS takes a window's icon from the application. */
export function windowIconPath(platform: Platform, directories: Directories): string | undefined {
  return platform === 'darwin'
    ? undefined
    : join(directories.publicAssets, appIconFile(platform, 512));
}
