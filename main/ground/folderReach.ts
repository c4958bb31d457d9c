import { spawn } from 'node:child_process';
import { dirname } from 'node:path';
import { exists } from './localPaths';

const patienceMs = 2000;

/** What is asked at the moment, or has had no answer yet, by folder. */
const questions = new Map<string, Promise<boolean>>();

/**
 * Whether the disk of a folder answers, be it that there is no such folder. Calls to a server that has
 * gone wait for ever, and each keeps one of the few threads that all work with files shares. So another
 * program goes ahead, which may be left waiting.
 */
export function isDiskAnswering(folder: string): Promise<boolean> {
  const asked = questions.get(folder);
  if (asked) return asked;
  const question = new Promise<boolean>((resolve) => {
    const timer = setTimeout(() => resolve(false), patienceMs);
    const settle = () => {
      clearTimeout(timer);
      questions.delete(folder);
      resolve(true);
    };
    const scout = spawn('stat', ['-f', '--', folder], { stdio: 'ignore' });
    // Without this program nothing is known against the disk.
    scout.once('error', settle);
    scout.once('exit', settle);
    scout.unref();
  });
  questions.set(folder, question);
  return question;
}

export async function listAnswering(folders: readonly string[]): Promise<string[]> {
  const answers = await Promise.all(folders.map(isDiskAnswering));
  return folders.filter((_, index) => answers[index]);
}

/** Like `exists`, but a disk that doesn't answer holds nothing. */
export async function existsInReach(path: string): Promise<boolean> {
  return (await isDiskAnswering(dirname(path))) && (await exists(path));
}

export async function isInReach(folder: string): Promise<boolean> {
  return (await isDiskAnswering(folder)) && (await exists(folder));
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
