/*
 * Opens web addresses and folders with `xdg-open`, and shows a file through the file manager on
 * the session bus. Where the bus or the file manager doesn't answer, the folder around the file is
 * opened instead. Addresses and paths are checked before a program is started.
 */
import { spawn } from 'node:child_process';
import { access } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { type Environment, MissingProgramError, type ShellLinks } from '../../index';
import { openSessionBus } from './sessionBus';

/**
 * On a plain desktop the call lasts as long as the program that it has started, so one that takes longer
 * than this has succeeded.
 */
const openLimitMs = 3000;

/**
 * Answers false instead of throwing, so that the caller can fall back to the folder.
 */
async function showInFileManager(env: Environment, path: string): Promise<boolean> {
  const bus = await openSessionBus(env);
  if (!bus) return false;
  try {
    await bus.invoke({
      destination: 'org.freedesktop.FileManager1',
      path: '/org/freedesktop/FileManager1',
      interface: 'org.freedesktop.FileManager1',
      member: 'ShowItems',
      signature: 'ass',
      body: [[pathToFileURL(path).href], ''],
    });
    return true;
  } catch {
    return false;
  } finally {
    await bus.close();
  }
}

/** Hands addresses, files and folders to the programs that the user has chosen for them. */
export function createLinks(env: Environment): ShellLinks {
  async function open(target: string): Promise<void> {
    const child = spawn('xdg-open', [target], {
      env: { ...process.env, ...env },
      stdio: 'ignore',
      detached: true,
    });
    // A program ended by a signal gives null, which counts as a failure like any code but 0.
    const ended = new Promise<number | null>((resolve, reject) => {
      child.once('exit', resolve);
      child.once('error', reject);
    });
    child.unref();
    try {
      // The timer yields 0, so a call still running after 3000 ms passes like one that exited with
      // 0.
      const code = await Promise.race([ended, sleep(openLimitMs, 0, { ref: false })]);
      if (code !== 0) throw new Error(`No program could open ${target}`);
    } catch (error) {
      // The error thrown above has no code and passes on unchanged.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      throw new MissingProgramError('xdg-open', 'Install the package "xdg-utils".');
    }
  }

  return {
    async openExternal(url) {
      // Text that doesn't parse, such as "--help", is refused too, so it can't arrive as an
      // option.
      const isWebAddress = URL.canParse(url) && /^https?:$/.test(new URL(url).protocol);
      if (!isWebAddress) throw new Error(`Only web addresses are opened, not ${url}`);
      await open(url);
    },
    async showInFolder(path) {
      // Rejects for a missing path before anything is started.
      await access(path);
      if (!(await showInFileManager(env, path))) await open(dirname(path));
    },
    async openFolder(path) {
      await access(path);
      await open(path);
    },
  };
}
