import { spawn } from 'node:child_process';
import { readdir, readlink, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { exists } from './localPaths';

const patienceMs = 2000;
/** For a group of folders, which usually answer in a moment. */
const groupPatienceMs = 500;
/** As many fit into one command, however long their paths are. */
const groupSize = 256;

/** What is asked at the moment, or has had no answer yet, by folder. */
const questions = new Map<string, Promise<boolean>>();

/**
 * Settles when the disks of all these folders have answered, be it that there is no such folder. Calls to a
 * server that has gone wait for ever, and each keeps one of the few threads that all work with files
 * shares. So another program goes ahead, which may be left waiting.
 */
function sendScout(folders: readonly string[]): Promise<void> {
  return new Promise((resolve) => {
    const scout = spawn('stat', ['-f', '--', ...folders], { stdio: 'ignore' });
    // Without this program nothing is known against the disks.
    scout.once('error', () => resolve());
    scout.once('exit', () => resolve());
    scout.unref();
  });
}

/** Whether the disks of some folders answer within a time. */
function ask(folders: readonly string[], patience: number, onAnswer = () => {}): Promise<boolean> {
  return new Promise((resolve) => {
    const timer = setTimeout(async () => {
      // On a busy computer every program is slow. Only a disk lets one that sets out now be back first.
      await sendScout(['/']);
      resolve(false);
    }, patience);
    void sendScout(folders).then(() => {
      clearTimeout(timer);
      onAnswer();
      resolve(true);
    });
  });
}

export function isDiskAnswering(folder: string): Promise<boolean> {
  const question =
    questions.get(folder) ?? ask([folder], patienceMs, () => questions.delete(folder));
  questions.set(folder, question);
  return question;
}

/** Those folders whose disk answers. */
export async function listAnswering(folders: Iterable<string>): Promise<Set<string>> {
  const all = [...new Set(folders)];
  const others = all.filter((folder) => !questions.has(folder));
  const answering = new Set<string>();
  const askGroup = async (group: string[]) => {
    if (group.length < 2 || !(await ask(group, groupPatienceMs))) return;
    for (const folder of group) answering.add(folder);
  };
  const groups = [];
  for (let at = 0; at < others.length; at += groupSize)
    groups.push(askGroup(others.slice(at, at + groupSize)));
  await Promise.all(groups);
  const answers = await Promise.all(
    all.map((folder) => answering.has(folder) || isDiskAnswering(folder)),
  );
  return new Set(all.filter((_, index) => answers[index]));
}

export async function isInReach(folder: string): Promise<boolean> {
  return (await isDiskAnswering(folder)) && (await exists(folder));
}

/** The sizes of those of some files that are there, on disks that answer. */
export async function measurePresent(paths: Iterable<string>): Promise<Map<string, number>> {
  const all = [...new Set(paths)];
  const answering = await listAnswering(all.map(dirname));
  const sizes = new Map<string, number>();
  const measure = async (path: string) => void sizes.set(path, (await stat(path)).size);
  await Promise.allSettled(all.filter((path) => answering.has(dirname(path))).map(measure));
  return sizes;
}

/** Where desktops make a folder for each disk that is plugged in. */
const placeForDisks = /^\/(mnt|(run\/)?media(\/[^/]+)?)$/;

/**
 * Whether a folder is out of reach together with its disk, and wasn't deleted. The place of such a disk is
 * empty or missing, and links to it lead nowhere.
 */
export async function isDiskAway(folder: string): Promise<boolean> {
  if (!(await isDiskAnswering(folder))) return true;
  if (await exists(folder)) return false;
  if (await readlink(folder).catch(() => null)) return true;
  const above = dirname(folder);
  const names = await readdir(above).catch(() => null);
  return names ? names.length === 0 || placeForDisks.test(above) : isDiskAway(above);
}

/** Fails in words for the user while the disk of a folder is away. */
export async function requireFolder(folder: string): Promise<void> {
  if (!(await isInReach(folder))) throw new UnreachableFolderError(folder);
}

/** Its text holds the code by which failures are explained to the user. */
export class UnreachableFolderError extends Error {
  override readonly name = 'UnreachableFolderError';
  constructor(folder: string, options?: ErrorOptions) {
    super(`EHOSTDOWN: The folder is out of reach: ${folder}`, options);
  }
}
