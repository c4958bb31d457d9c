import { type FileHandle, open, readdir, rename } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { ShellWindow } from '../../shell';
import { deleteFile } from '../ground/deleteFile';
import { exists } from '../ground/localPaths';
import { makeFolder } from '../ground/makeFolder';
import { onPageGone } from '../ground/pageBelongings';
import { openPlainFile } from '../ground/plainFile';
import {
  deleteRecordingFiles,
  isOwnRecording,
  thrownAwaySuffix,
  unfinishedSuffix,
  withoutExtension,
} from '../ground/recordingFiles';
import { writeAll } from '../ground/writeAll';
import { createGrowingFile, reopenGrowingFile } from './growingFile';
import { createWebmIndex, type WebmEnding, type WebmIndex } from './webmIndex';

const readLength = 2 ** 20;

/** So often the file of a running recording gets a new time, also while the recording is paused. */
const signOfLifeMs = 1000;
/** A file that keeps its time for so long belongs to no running program, on whatever computer. */
const leftoverAfterMs = 4000;

/** So late the first part of a recording comes at most. */
const firstPartMs = 10_000;

/** Not even the first header of a take fits into so little. */
const emptyBytes = 8;

const isThrownAway = (place = '') => place.endsWith(thrownAwaySuffix);

interface FinishedRecording {
  path: string;
  /** Its folder was gone, so that it had to be saved anew, and maybe elsewhere. */
  hasMoved?: true;
}

/** Recordings that arrive while they are made, so that a long one never has to fit into memory. */
export interface UnfinishedRecordings {
  /** `path` is the name that the file gets in the end. */
  append(owner: ShellWindow, path: string, data: Uint8Array): Promise<void>;
  finish(path: string, durationMs: number): Promise<FinishedRecording>;
  discard(path: string): Promise<void>;
  /** From now on it is discarded with its page, or by the next start. It can still be finished. */
  throwAway(owner: ShellWindow, path: string): Promise<void>;
  /**
   * Finishes what an earlier run of the program left behind when it was ended by force, and answers
   * what that is. Deletes what had been thrown away.
   */
  rescueLeftovers(folder: string): Promise<string[]>;
  /** Once everything that was asked for is done. */
  settled(): Promise<void>;
}

interface Unfinished {
  /** When the first part came. */
  startedAt: number;
  /** Where the file is, whose name tells the next start what to do with it. */
  place: string;
  file: FileHandle;
  index: WebmIndex | null;
  length: number;
  /** Why a part is missing. Only a look at the file then tells what it holds. */
  failure: unknown;
  signsOfLife: NodeJS.Timeout;
  stopWatching(): void;
}

/** MP4 is recorded in pieces that can be read at any time. */
function createIndex(path: string, options?: { hasRoom: boolean }): WebmIndex | null {
  return path.endsWith('.webm') ? createWebmIndex(options) : null;
}

/** Answers how long it is, when that can be told. */
async function complete(file: FileHandle, index: WebmIndex | null, givenMs?: number) {
  if (!index) return null;
  const write = async ({ durationMs, fileLength, writes }: WebmEnding) => {
    await file.truncate(fileLength);
    for (const { position, data } of writes) await writeAll(file, data, position);
    return durationMs;
  };
  return write(index.finish(givenMs)).catch(() =>
    // A full disk has no room for the list of places to jump to, and the film plays without it.
    write(index.finish(givenMs, { isSeekable: false })),
  );
}

async function eachPiece(file: FileHandle, use: (piece: Buffer, at: number) => unknown) {
  const buffer = Buffer.alloc(readLength);
  for (let at = 0; ; ) {
    const { bytesRead } = await file.read(buffer, 0, readLength, at);
    if (bytesRead === 0) return;
    await use(buffer.subarray(0, bytesRead), at);
    at += bytesRead;
  }
}

async function completeFromDisk(file: FileHandle, path: string) {
  const index = createIndex(path, { hasRoom: true });
  if (index) await eachPiece(file, (piece) => index.add(piece));
  return complete(file, index);
}

/** False when it was cut off at its first picture, so that nothing can be played. */
async function finishLeftover(place: string, path: string): Promise<boolean> {
  const file = await reopenGrowingFile(place);
  return (await completeFromDisk(file, path).finally(() => file.close())) !== 0;
}

function showSignsOfLife(file: FileHandle): NodeJS.Timeout {
  let isAnswered = true;
  return setInterval(async () => {
    // Each question to a disk that doesn't answer keeps one of the few threads that all files share.
    if (!isAnswered) return;
    isAnswered = false;
    const now = new Date();
    await file.utimes(now, now).catch(() => {});
    isAnswered = true;
  }, signOfLifeMs);
}

async function close({ file, signsOfLife }: Unfinished) {
  clearInterval(signsOfLife);
  await file.close();
}

async function measure(path: string) {
  // A network disk only tells the present state of a file that is opened anew.
  const file = await openPlainFile(path);
  try {
    return await file.stat();
  } finally {
    await file.close();
  }
}

/** Other programs may record into the same folder, for example from another computer. */
async function findAbandoned(paths: readonly string[]): Promise<string[]> {
  const look = () => Promise.all(paths.map((path) => measure(path).catch(() => null)));
  if (paths.length === 0) return [];
  const before = await look();
  await sleep(leftoverAfterMs);
  const after = await look();
  return paths.filter((_, index) => {
    const [old, now] = [before[index], after[index]];
    return old && now && old.mtimeMs === now.mtimeMs && old.size === now.size;
  });
}

/** A file can be read as long as it is open, also when it has been deleted. */
async function copyTo(folder: string, name: string, file: FileHandle): Promise<string> {
  await makeFolder(folder);
  const path = join(folder, name);
  // In a folder that refuses changes it still lies there itself, and would be emptied.
  const copy = await open(path + unfinishedSuffix, 'wx');
  try {
    await eachPiece(file, (piece, at) => writeAll(copy, piece, at));
  } finally {
    await copy.close();
  }
  await rename(path + unfinishedSuffix, path);
  return path;
}

interface UnfinishedRecordingsOptions {
  /** Takes what can't stay where it was recorded. */
  spareFolder: string;
  onStarted(path: string): void;
  /** Learns of a recording whose window has gone before it was finished. */
  onRescued(path: string): Promise<unknown>;
  onDiscarded(path: string): Promise<unknown>;
}

export function createUnfinishedRecordings({
  spareFolder,
  onStarted,
  onRescued,
  onDiscarded,
}: UnfinishedRecordingsOptions): UnfinishedRecordings {
  /** Null for those that have ended: what comes late must not begin them anew. */
  const recordings = new Map<string, Unfinished | null>();
  const lastWork = new Map<string, Promise<unknown>>();

  /** What is asked for a file is done one after the other. */
  function inOrder<T>(path: string, work: () => Promise<T>): Promise<T> {
    const done = (lastWork.get(path) ?? Promise.resolve()).catch(() => {}).then(work);
    lastWork.set(path, done);
    return done;
  }

  /** The file begins with the first that is heard of a recording. */
  async function find(owner: ShellWindow, path: string): Promise<Unfinished> {
    const known = recordings.get(path);
    if (known) return known;
    if (known === null) throw new Error('The recording has ended');
    const startedAt = performance.now();
    const place = path + unfinishedSuffix;
    const file = await createGrowingFile(place);
    const endWithPage = () => {
      inOrder(path, async () => {
        if (isThrownAway(recordings.get(path)?.place)) await discard(path);
        else await onRescued((await end(path)).path);
      }).catch((error) => console.error(`The recording ${path} was left behind:`, error));
    };
    const signsOfLife = showSignsOfLife(file);
    onStarted(path);
    const unfinished: Unfinished = {
      startedAt,
      place,
      file,
      index: createIndex(path),
      length: 0,
      failure: null,
      signsOfLife,
      stopWatching: onPageGone(owner, endWithPage),
    };
    recordings.set(path, unfinished);
    return unfinished;
  }

  function release(path: string): Unfinished | null {
    const unfinished = recordings.get(path) ?? null;
    recordings.set(path, null);
    unfinished?.stopWatching();
    return unfinished;
  }

  async function putInPlace(path: string, unfinished: Unfinished): Promise<FinishedRecording> {
    const { place, file } = unfinished;
    try {
      await rename(place, path);
      return { path };
    } catch (error) {
      console.error(`The recording ${path} has lost its folder:`, error);
      const copy = (folder: string) => copyTo(folder, basename(path), file);
      const newPath = await copy(dirname(path)).catch(() => copy(spareFolder));
      // What is left of it would else be rescued at the next start, as a second recording.
      await file.truncate();
      return { path: newPath, hasMoved: true };
    }
  }

  async function end(path: string, durationMs?: number): Promise<FinishedRecording> {
    const unfinished = release(path);
    const nothing = new Error('Nothing has been recorded');
    if (!unfinished) throw nothing;
    const { startedAt, file, index, length, failure } = unfinished;
    // A recorder's clock may be wrong. Its last picture says little: on a busy disk it can be long ago.
    const longestMs = performance.now() - startedAt + firstPartMs;
    const isTrue = durationMs !== undefined && durationMs <= longestMs;
    try {
      if (length === 0) throw failure ?? nothing;
      const lengthMs = failure
        ? await completeFromDisk(file, path)
        : await complete(file, index, isTrue ? durationMs : undefined);
      if (lengthMs === 0) throw nothing;
      return await putInPlace(path, unfinished);
    } finally {
      await close(unfinished);
    }
  }

  async function discard(path: string): Promise<void> {
    const unfinished = release(path);
    // In a folder that has another name by now, the next start would find it.
    await unfinished?.file.truncate().catch(() => {});
    if (unfinished) await close(unfinished);
    await deleteFile(unfinished?.place ?? path + unfinishedSuffix);
    await onDiscarded(path);
  }

  return {
    append: (owner, path, data) =>
      inOrder(path, async () => {
        const unfinished = await find(owner, path);
        const bytes = unfinished.index?.add(data) ?? data;
        try {
          if (unfinished.failure) throw unfinished.failure;
          await writeAll(unfinished.file, bytes, unfinished.length);
          unfinished.length += bytes.length;
        } catch (error) {
          unfinished.failure = error;
          // Half a piece can't be played, and a full disk needs its room.
          await unfinished.file.truncate(unfinished.length).catch(() => {});
          throw error;
        }
      }),

    finish: (path, durationMs) => inOrder(path, () => end(path, durationMs)),

    discard: (path) => inOrder(path, () => discard(path)),

    throwAway: (owner, path) =>
      inOrder(path, async () => {
        const unfinished = await find(owner, path);
        const { place } = unfinished;
        unfinished.place = path + thrownAwaySuffix;
        await rename(place, unfinished.place);
      }),

    async rescueLeftovers(folder) {
      const names = await readdir(folder).catch(() => []);
      const leftovers = names
        .filter((name) => [unfinishedSuffix, thrownAwaySuffix].includes(extname(name)))
        .filter((name) => isOwnRecording(withoutExtension(name)))
        .map((name) => join(folder, name))
        .filter((place) => !recordings.has(withoutExtension(place)));
      const rescued: string[] = [];
      for (const place of await findAbandoned(leftovers)) {
        const path = withoutExtension(place);
        try {
          // It may have been saved elsewhere, and put here since.
          const isComplete = await exists(path);
          const isEmpty = isThrownAway(place) || (await measure(place)).size <= emptyBytes;
          if (isComplete && !isEmpty) continue;
          if (isEmpty || !(await finishLeftover(place, path))) {
            await deleteFile(place);
            if (!isComplete) await deleteRecordingFiles(path);
            continue;
          }
          await rename(place, path);
          rescued.push(path);
        } catch (error) {
          console.error(`The recording ${path} could not be rescued:`, error);
        }
      }
      return rescued;
    },

    async settled() {
      await Promise.allSettled(lastWork.values());
    },
  };
}
