import { type FileHandle, open, readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { ShellWindow } from '../../shell';
import { writeAll } from '../nativeExport/exportStreams';
import { createWebmIndex, type WebmIndex } from './webmIndex';

const suffix = '.part';
const readLength = 2 ** 20;

/** Recordings that arrive while they are made, so that a long one never has to fit into memory. */
export interface UnfinishedRecordings {
  /** `path` is the name that the file gets in the end. */
  append(owner: ShellWindow, path: string, data: Uint8Array): Promise<void>;
  finish(path: string, durationMs: number): Promise<void>;
  discard(path: string): Promise<void>;
  /** Finishes what an earlier run of the program left behind when it was ended by force. */
  rescueLeftovers(folder: string): Promise<void>;
}

interface Unfinished {
  file: FileHandle;
  index: WebmIndex | null;
  length: number;
  /** Once the disk is full, only a look at the file tells what it holds. */
  hasFailed: boolean;
  stopWatching(): void;
}

/** MP4 is recorded in pieces that can be read at any time. */
function createIndex(path: string, options?: { hasRoom: boolean }): WebmIndex | null {
  return path.endsWith('.webm') ? createWebmIndex(options) : null;
}

async function complete(file: FileHandle, index: WebmIndex | null, durationMs?: number) {
  if (!index) return;
  const { fileLength, writes } = index.finish(durationMs);
  await file.truncate(fileLength);
  for (const { position, data } of writes) await writeAll(file, data, position);
}

async function completeFromDisk(path: string) {
  const file = await open(path + suffix, 'r+');
  try {
    const index = createIndex(path, { hasRoom: true });
    const buffer = Buffer.alloc(readLength);
    for (let at = 0; index; ) {
      const { bytesRead } = await file.read(buffer, 0, readLength, at);
      if (bytesRead === 0) break;
      index.add(buffer.subarray(0, bytesRead));
      at += bytesRead;
    }
    await complete(file, index);
  } finally {
    await file.close();
  }
}

/** `onRescued` learns of a recording whose window has gone before it was finished. */
export function createUnfinishedRecordings(
  onRescued: (path: string) => Promise<unknown>,
): UnfinishedRecordings {
  const recordings = new Map<string, Unfinished>();
  const lastWork = new Map<string, Promise<unknown>>();

  /** What is asked for a file is done one after the other. */
  function inOrder<T>(path: string, work: () => Promise<T>): Promise<T> {
    const done = (lastWork.get(path) ?? Promise.resolve()).catch(() => {}).then(work);
    lastWork.set(path, done);
    return done;
  }

  async function start(owner: ShellWindow, path: string): Promise<Unfinished> {
    const file = await open(path + suffix, 'w');
    const rescue = () => {
      inOrder(path, () => end(path))
        .then(() => onRescued(path))
        .catch((error) => console.error(`The recording ${path} could not be rescued:`, error));
    };
    const endings = [
      owner.on('closed', rescue),
      owner.page.on('crashed', rescue),
      owner.page.on('navigated', rescue),
    ];
    const stopWatching = () => {
      for (const stop of endings) stop();
    };
    return { file, index: createIndex(path), length: 0, hasFailed: false, stopWatching };
  }

  function release(path: string): Unfinished | null {
    const unfinished = recordings.get(path) ?? null;
    recordings.delete(path);
    unfinished?.stopWatching();
    return unfinished;
  }

  async function end(path: string, durationMs?: number) {
    const unfinished = release(path);
    if (!unfinished) throw new Error('Nothing has been recorded');
    const { file, index, hasFailed } = unfinished;
    try {
      if (!hasFailed) await complete(file, index, durationMs);
    } finally {
      await file.close();
    }
    if (hasFailed) await completeFromDisk(path);
    await rename(path + suffix, path);
  }

  return {
    append: (owner, path, data) =>
      inOrder(path, async () => {
        const unfinished = recordings.get(path) ?? (await start(owner, path));
        recordings.set(path, unfinished);
        const bytes = unfinished.index?.add(data) ?? data;
        try {
          if (unfinished.hasFailed) throw new Error('An earlier part is missing');
          await writeAll(unfinished.file, bytes, unfinished.length);
          unfinished.length += bytes.length;
        } catch (error) {
          unfinished.hasFailed = true;
          throw error;
        }
      }),

    finish: (path, durationMs) => inOrder(path, () => end(path, durationMs)),

    discard: (path) =>
      inOrder(path, async () => {
        await release(path)?.file.close();
        await rm(path + suffix, { force: true });
      }),

    async rescueLeftovers(folder) {
      for (const name of await readdir(folder)) {
        const path = join(folder, name.slice(0, -suffix.length));
        const isLeftover = name.startsWith('recording-') && name.endsWith(suffix);
        if (!isLeftover || recordings.has(path)) continue;
        try {
          await completeFromDisk(path);
          await rename(path + suffix, path);
        } catch (error) {
          console.error(`The recording ${path} could not be rescued:`, error);
        }
      }
    },
  };
}
