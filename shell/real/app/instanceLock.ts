import { createHash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { link, mkdir, open, realpath, rename, rm, stat } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { type Environment, OtherSessionError } from '../../index';

/** Time for another start that finds the same left-over lock to take it too. */
const settleMs = 100;

/** The system's folder for the sockets of a user, if it is one that nobody else can enter. */
async function findRuntimeFolder({ XDG_RUNTIME_DIR }: Environment): Promise<string | null> {
  if (!XDG_RUNTIME_DIR) return null;
  const status = await stat(XDG_RUNTIME_DIR).catch(() => null);
  const isPrivate = status?.uid === process.getuid!() && (status.mode & 0o077) === 0;
  return isPrivate ? XDG_RUNTIME_DIR : null;
}

/**
 * Calls the instance that listens at this path, which answers where it runs; null when there is none. An
 * instance that is about to end doesn't answer. Its end closes the connection, and then this is null, too.
 */
function call(path: string): Promise<string | null> {
  return new Promise((resolve) => {
    const caller = connect(path);
    caller.on('data', (answer) => resolve(String(answer)));
    caller.on('error', () => resolve(null));
    caller.on('close', () => resolve(null));
  });
}

/**
 * Gives our socket the name that every instance looks for; null when that has worked, else the answer of the
 * live one to which the name belongs.
 */
async function claim(own: string, path: string): Promise<string | null> {
  try {
    await link(own, path);
    return null;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  }
  const first = await call(path);
  if (first) return first;
  // It was left behind by a program that was killed, or that has just ended.
  const { ino } = await stat(own);
  await rename(own, path);
  await sleep(settleMs);
  const holder = await stat(path).catch(() => null);
  return holder?.ino === ino ? null : call(path);
}

interface FirstInstance {
  isEnding(): boolean;
  onSecondInstance(): void;
}

/**
 * The first instance of a user-data folder listens on a socket that other users can't reach or put
 * there before it. A second one finds it taken and calls there. When the first is about to end, the
 * second waits for that and takes its place.
 */
export async function takeInstanceLock(
  userDataFolder: string,
  env: Environment,
  { isEnding, onSecondInstance }: FirstInstance,
): Promise<boolean> {
  await mkdir(userDataFolder, { recursive: true, mode: 0o700 });
  const folder = await realpath(userDataFolder);
  const name = `quillary-${createHash('sha256').update(folder).digest('hex').slice(0, 32)}`;
  const place = (await findRuntimeFolder(env)) ?? folder;
  const opened = await open(place);
  // A socket's address holds 107 bytes, and the rest of a longer path would be cut off.
  const path = `/proc/self/fd/${opened.fd}/${name}`;
  const own = `${path}.${randomBytes(6).toString('hex')}`;
  // The number of the X server, as the rest of its name may be written in several ways.
  const session = `running on ${/:\d+/.exec(env.DISPLAY ?? '')}`;
  const server = createServer((caller) => {
    caller.on('error', () => {});
    if (isEnding()) return;
    caller.end(session);
    onSecondInstance();
  });
  server.unref();
  let first: string | null;
  try {
    await once(server.listen(own), 'listening');
    first = await claim(own, path);
    if (!first) {
      process.once('exit', () => rmSync(join(place, name), { force: true }));
      return true;
    }
  } catch (error) {
    // Some disks hold no sockets, and two instances are better than none.
    console.warn('Nothing keeps a second instance from starting:', error);
    return true;
  } finally {
    await rm(own, { force: true });
    await opened.close();
  }
  server.close();
  if (first !== session) throw new OtherSessionError();
  return false;
}
