/*
 * Finds the FFmpeg and FFprobe to run, anew at each call. The shipped program is tried first, then
 * the folders of `PATH`, then on systems other than Windows a fixed list; the first path that
 * passes `isRunnable` wins. When none does, the resolvers throw at once rather than return a
 * rejected promise.
 */
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';
import { arch } from 'node:process';
import type { Shell } from '../../shell';
import type { FfmpegPrograms } from './ffmpegPrograms';

/**
 * On the known platforms only arm64 keeps its name; anything else becomes x64, so `ia32` on
 * Windows gives `win32-x64`.
 */
function nativePlatformDir(platform: string, architecture: string = arch): string {
  const isKnown = ['darwin', 'win32', 'linux'].includes(platform);
  if (!isKnown) return `${platform}-${architecture}`;
  return `${platform}-${architecture === 'arm64' ? 'arm64' : 'x64'}`;
}

/** A helper program that is shipped with the application. */
export function nativeBinaryPath(
  { app, platform }: Pick<Shell, 'app' | 'platform'>,
  name: string,
): string {
  return join(app.getFolder('application'), 'native/bin', nativePlatformDir(platform), name);
}

const systemFolders = ['/opt/homebrew/bin', '/usr/local/bin', '/usr/bin'];

/** Looks where the system keeps its programs. */
export function findOnSystem({ platform, env }: Pick<Shell, 'platform' | 'env'>, name: string) {
  const isWindows = platform === 'win32';
  const folders = [...(env.PATH ?? '').split(delimiter), ...(isWindows ? [] : systemFolders)];
  // An empty entry, as in `:/usr/bin`, would make `join` give the bare name, which means the
  // working folder.
  return folders
    .filter((folder) => folder !== '')
    .map((folder) => join(folder, name))
    .find(isRunnable);
}

/**
 * On Windows `X_OK` checks no more than that the path exists.
 */
export function isRunnable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Looked for at each use, so that a program installed meanwhile is found without a restart. */
export function createFfmpegPrograms(
  shell: Pick<Shell, 'app' | 'platform' | 'env'>,
): FfmpegPrograms {
  function resolveProgram(name: 'ffmpeg' | 'ffprobe', title: string): string {
    const file = shell.platform === 'win32' ? `${name}.exe` : name;
    const packaged = nativeBinaryPath(shell, file);
    const path = isRunnable(packaged) ? packaged : findOnSystem(shell, file);
    if (path) return path;
    throw new Error(
      `${title} binary is unavailable. Install the bundled ${title} for this platform or make ${name} available on PATH.`,
    );
  }
  return {
    resolveFfmpegPath: () => resolveProgram('ffmpeg', 'FFmpeg'),
    resolveFfprobePath: () => resolveProgram('ffprobe', 'FFprobe'),
  };
}
