import { mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Environment } from '../../index';
import { Browser } from './browser';
import { findBrowsers } from './findBrowser';
import { keepPageFilesInMemory } from './pageFiles';
import { leaveOutGtkModule, prepareProfile } from './profile';
import type { BrowserSettings } from './switches';

/** Starts the first of the installed browsers that works; rejects with a `StartError`. */
export async function startBrowser(
  env: Environment,
  userDataFolder: string,
  settings: Omit<BrowserSettings, 'profileFolder'>,
  /** Answers what else the browser needs in its environment. */
  prepare: ((profileFolder: string) => Promise<Environment>) | undefined,
  greet: (browser: Browser) => Promise<void>,
): Promise<Browser> {
  const failures: unknown[] = [];
  for (const { program, ownFolder } of findBrowsers(env)) {
    const profileFolder = ownFolder
      ? join(ownFolder, basename(userDataFolder))
      : join(userDataFolder, 'session');
    try {
      // Keys lie in it.
      await mkdir(profileFolder, { recursive: true, mode: 0o700 });
      const [gtkEnv, preparedEnv] = await Promise.all([
        leaveOutGtkModule(profileFolder, env),
        prepare?.(profileFolder),
        prepareProfile(profileFolder, env),
      ]);
      const browserSettings = { ...settings, profileFolder };
      const browserEnv = { ...env, ...gtkEnv, ...preparedEnv };
      const browser = await Browser.start(program, browserSettings, browserEnv, greet);
      // Only now is the profile ours alone. A browser with a folder of its own can't look elsewhere.
      if (!ownFolder) browser.ended.then(await keepPageFilesInMemory(profileFolder));
      return browser;
    } catch (error) {
      failures.push(error);
    }
  }
  throw failures[0];
}
