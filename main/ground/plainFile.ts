import { constants } from 'node:fs';
import { type FileHandle, open, stat } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';

/** What lies beside films is short; the pointer's way through an hour takes a fifth of it. */
const largestBytes = 64 * 2 ** 20;
/** Over a slow network, the pointer's way through an hour takes a quarter of it. */
const patienceMs = 60_000;

/** Whether something can be read to its end: a pipe or a device, which may lie beside a film, can't. */
export const isPlainFile = (path: string): Promise<boolean> =>
  stat(path).then(
    (status) => status.isFile(),
    () => false,
  );

/** What is no such file counts as not there. */
function refuse(path: string): never {
  throw Object.assign(new Error(`ENOENT: There is no plain file: ${path}`), { code: 'ENOENT' });
}

/** The one way to open what somebody else may have put there. Opening a pipe would never end. */
export async function openPlainFile(path: string): Promise<FileHandle> {
  // Opening a device can already do something to it.
  if (!(await stat(path)).isFile()) refuse(path);
  const file = await open(path, constants.O_RDONLY | constants.O_NONBLOCK);
  if ((await file.stat()).isFile()) return file;
  await file.close();
  refuse(path);
}

/** The one way to read what somebody else may have put there, as text. */
export async function readPlainFile(
  path: string,
  { largest = largestBytes } = {},
): Promise<string> {
  const patience = new AbortController();
  const read = async () => {
    const file = await openPlainFile(path);
    try {
      const { size } = await file.stat();
      if (size > largest) refuse(path);
      // Some files of the system itself, in /proc, call themselves empty and never end.
      if (size === 0) return '';
      return await file.readFile({ encoding: 'utf8', signal: patience.signal });
    } finally {
      await file.close();
    }
  };
  const giveUp = async () => {
    await sleep(patienceMs, undefined, { signal: patience.signal });
    refuse(path);
  };
  try {
    return await Promise.race([read(), giveUp()]);
  } finally {
    patience.abort();
  }
}
