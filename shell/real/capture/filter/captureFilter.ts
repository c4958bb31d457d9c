import { randomBytes } from 'node:crypto';
import { readdir, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { Environment } from '../../../index';
import { isWayland } from '../../isWayland';
import { parseDisplay } from '../../x11/connectToDisplay';
import {
  createKeyEntry,
  type KeyEntry,
  keysOfDisplay,
  readKeys,
  serializeKeys,
} from '../../x11/displayKeys';
import type { CaptureView } from './captureView';
import type { FilterAnswer, FilterRequest, FilterThreadData } from './filterThread';

/** Decides what the browser's capture code gets to see, and how the browser is started for that. */
export interface CaptureFilter {
  /** False where the browser captures by its own means, always with the pointer. */
  isActive: boolean;
  /** Answers what the browser needs in its environment. Another one may still hold the profile. */
  prepareBrowser(profileFolder: string): Promise<Environment>;
  /** To be told when the profile is the browser's: what former runs have left there can go. */
  browserHasStarted(): Promise<void>;
  browserSwitches: string[];
  /** What is captured by calls that are made from now on; null stands for nothing. */
  setView(view: CaptureView | null): Promise<void>;
  /** Leaves windows, given by their X ids, out of all pictures of a screen. */
  leaveOut(windows: number[]): void;
  close(): Promise<void>;
}

/** Captures without a dialog, and without a strip over the screen that says so. */
const withoutQuestions = '--use-fake-ui-for-media-stream';

const noFilter: CaptureFilter = {
  isActive: false,
  prepareBrowser: async () => ({}),
  browserHasStarted: async () => {},
  // The browser then asks which screen only when there are several.
  browserSwitches: ['--auto-select-screen-capture-source=1'],
  setView: async () => {},
  leaveOut() {},
  close: async () => {},
};

const keyFileBeginning = 'display-keys-';

/** The thread's requests are answered in turn. */
function startThread(workerData: FilterThreadData) {
  const thread = new Worker(new URL('./filterThread.js', import.meta.url), { workerData });
  thread.unref();
  const waiting: ((answer: FilterAnswer) => void)[] = [];
  let failure: FilterAnswer | null = null;
  thread.on('message', (answer: FilterAnswer) => waiting.shift()?.(answer));
  thread.on('error', (error) => {
    failure = { problem: String(error) };
    for (const tell of waiting.splice(0)) tell(failure);
  });
  return {
    async ask(request: FilterRequest): Promise<unknown> {
      const answer =
        failure ??
        (await new Promise<FilterAnswer>((resolve) => {
          waiting.push(resolve);
          thread.postMessage(request);
        }));
      if ('problem' in answer) throw new Error(`The screen can't be captured: ${answer.problem}`);
      return answer.value;
    },
    terminate: () => thread.terminate(),
  };
}

/**
 * Puts a file there with the keys for both displays. Each entry has its display's number: clients send a
 * key without one wherever they connect to.
 */
async function writeKeys(path: string, env: Environment, standIn: KeyEntry): Promise<void> {
  const realKeys = keysOfDisplay(await readKeys(env), parseDisplay(env.DISPLAY!).number);
  await writeFile(path, serializeKeys([standIn, ...realKeys]), { mode: 0o600 });
}

export async function createCaptureFilter(env: Environment): Promise<CaptureFilter> {
  // The desktop asks, so the browser need not.
  if (isWayland(env)) return { ...noFilter, browserSwitches: [withoutQuestions] };
  const key = randomBytes(16);
  const thread = startThread({ realDisplay: env.DISPLAY!, key });
  // From now on the display's port is ours, so that nobody else can be sent what is meant for it.
  const number = await thread.ask({ kind: 'open' }).catch((error) => {
    console.warn('Recordings will show the pointer:', error);
    return null;
  });
  if (number === null) return noFilter;
  let keyFile: string | null = null;

  return {
    isActive: true,
    async prepareBrowser(profileFolder) {
      keyFile = join(profileFolder, `${keyFileBeginning}${number}`);
      await writeKeys(keyFile, env, createKeyEntry(key, String(number)));
      // Its windows go to the real display, which is named in a switch.
      return { DISPLAY: `127.0.0.1:${number}`, XAUTHORITY: keyFile };
    },
    async browserHasStarted() {
      const folder = dirname(keyFile!);
      const isOld = (name: string) =>
        name.startsWith(keyFileBeginning) && name !== basename(keyFile!);
      const old = (await readdir(folder)).filter(isOld);
      await Promise.all(old.map((name) => rm(join(folder, name), { force: true })));
    },
    browserSwitches: [
      `--display=${env.DISPLAY}`,
      // The filter decides what is captured. Until something is chosen, that is nothing.
      withoutQuestions,
    ],
    async setView(view) {
      await thread.ask({ kind: 'view', view });
    },
    leaveOut(windows) {
      thread.ask({ kind: 'leaveOut', windows }).catch(() => {});
    },
    async close() {
      await thread.ask({ kind: 'close' }).catch(() => {});
      await thread.terminate();
      if (keyFile) await rm(keyFile, { force: true });
    },
  };
}
