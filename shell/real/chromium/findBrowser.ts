import { accessSync, constants, realpathSync, statfsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { type Environment, MissingProgramError } from '../../index';

const programs = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'];

/** Debian starts the real program from a script, which takes longer than opening a window. */
const behindScript: Record<string, string> = { '/usr/bin/chromium': '/usr/lib/chromium/chromium' };

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

export function findBrowser(env: Environment): string {
  const folders = (env.PATH ?? '').split(delimiter).filter(Boolean);
  const found = programs
    .flatMap((program) => folders.map((folder) => join(folder, program)))
    .find(isProgram);
  if (!found) {
    throw new MissingProgramError('Chromium', 'Install it with: sudo apt-get install chromium');
  }
  const direct = behindScript[realpathSync(found)];
  return direct && isProgram(direct) ? direct : found;
}

const enoughSharedMemory = 3.8 * 2 ** 30;

export function hasLittleSharedMemory(): boolean {
  try {
    const { bavail, bsize } = statfsSync('/dev/shm');
    return bavail * bsize < enoughSharedMemory;
  } catch {
    return true;
  }
}
