import { readdir, readFile } from 'node:fs/promises';
import type { Environment } from '../../../index';
import { createPactl } from './pactl';

const soundProcess = 'audio.mojom.AudioService';

async function readOrNothing(path: string): Promise<string> {
  // The process may have ended.
  return readFile(path, 'utf8').catch(() => '');
}

async function findSoundProcess(browserPid: number): Promise<number | null> {
  for (const name of await readdir('/proc')) {
    if (!/^\d+$/.test(name)) continue;
    if (!(await readOrNothing(`/proc/${name}/cmdline`)).includes(soundProcess)) continue;
    const status = await readOrNothing(`/proc/${name}/status`);
    if (status.includes(`PPid:\t${browserPid}\n`)) return Number(name);
  }
  return null;
}

/**
 * The browser speaks to the sound server from a process of its own, which doesn't look for a server
 * that was restarted. A new one does, and the browser starts it as soon as it needs it. Answers
 * whether it is worth asking for devices again.
 */
export async function reviveBrowserSound(env: Environment, browserPid: number): Promise<boolean> {
  const outputs = await createPactl(env)('list', 'short', 'sinks').catch(() => '');
  const pid = outputs === '' ? null : await findSoundProcess(browserPid);
  if (pid === null) return false;
  process.kill(pid);
  return true;
}
