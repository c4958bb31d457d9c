import {
  accessSync,
  constants,
  existsSync,
  readdirSync,
  readFileSync,
  realpathSync,
  statfsSync,
  statSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { basename, delimiter, join } from 'node:path';
import { type Environment, StartError } from '../../index';

const programs = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'brave-browser',
  'microsoft-edge-stable',
];

/** Debian starts the real program from a script, which takes longer than opening a window. */
const behindScript: Record<string, string> = { '/usr/bin/chromium': '/usr/lib/chromium/chromium' };

interface InstalledBrowser {
  program: string;
  /** The one folder where it may write, if it may not do so everywhere. */
  ownFolder: string | null;
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The snap that a command or its placeholder leads to; null for an ordinary program. */
function findSnap(path: string): string | null {
  if (/\/snap\/bin\//.test(path)) return path;
  const isScript = statSync(path).size < 10_000;
  return (
    (isScript && /[^\s"'=]*\/snap\/bin\/[\w.-]+/.exec(readFileSync(path, 'utf8'))?.[0]) || null
  );
}

function describe(path: string, home: string): InstalledBrowser | null {
  const snap = findSnap(path);
  if (snap) {
    // Ubuntu has the command also where the snap was never installed.
    const ownFolder = join(home, 'snap', basename(snap), 'common');
    return isProgram(snap) ? { program: snap, ownFolder } : null;
  }
  const direct = behindScript[realpathSync(path)];
  return { program: direct && isProgram(direct) ? direct : path, ownFolder: null };
}

/** The browsers that can show our windows, the likeliest first. */
export function findBrowsers(env: Environment): InstalledBrowser[] {
  const folders = (env.PATH ?? '').split(delimiter).filter(Boolean);
  const found = programs
    .flatMap((program) => folders.map((folder) => join(folder, program)))
    .filter(isProgram)
    .map((path) => describe(path, env.HOME || homedir()))
    .filter((browser) => browser !== null);
  if (found.length === 0) {
    throw new StartError(
      'No browser was found that can show Quillary’s windows. Install Chromium, Google Chrome, Brave or Microsoft Edge.',
    );
  }
  // A snap is shut off from much of the system, so that any other one does better.
  return found.toSorted((a, b) => Number(a.ownFolder !== null) - Number(b.ownFolder !== null));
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

/** One that draws; what a virtual machine shows its screen with is none. */
export function hasGraphicsCard(): boolean {
  if (existsSync('/dev/nvidiactl')) return true;
  try {
    return readdirSync('/dev/dri').some((name) => name.startsWith('renderD'));
  } catch {
    return false;
  }
}
