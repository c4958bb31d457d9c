import { basename, join } from 'node:path';
import type { Environment } from '../../index';
import { Browser } from './browser';
import { findBrowsers } from './findBrowser';
import { leaveOutGtkModule, prepareProfile } from './profile';
import type { BrowserSettings } from './switches';

/** Starts the first of the installed browsers that works; rejects with a `StartError`. */
export async function startBrowser(
  env: Environment,
  userDataFolder: string,
  settings: Omit<BrowserSettings, 'profileFolder'>,
  greet: (browser: Browser) => Promise<void>,
): Promise<Browser> {
  const failures: unknown[] = [];
  for (const { program, ownFolder } of findBrowsers(env)) {
    const profileFolder = ownFolder
      ? join(ownFolder, basename(userDataFolder))
      : join(userDataFolder, 'session');
    try {
      const [gtkEnv] = await Promise.all([
        leaveOutGtkModule(profileFolder, env),
        prepareProfile(profileFolder, env),
      ]);
      const browserSettings = { ...settings, profileFolder };
      return await Browser.start(program, browserSettings, { ...env, ...gtkEnv }, greet);
    } catch (error) {
      failures.push(error);
    }
  }
  throw failures[0];
}
