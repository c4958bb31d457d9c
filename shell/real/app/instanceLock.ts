import { createHash } from 'node:crypto';
import { mkdir, realpath } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
import { userInfo } from 'node:os';

/**
 * The first instance of a user-data folder listens under a name that only the kernel keeps, so
 * nothing is left over after a crash. A second one finds the name taken and calls there.
 */
export async function takeInstanceLock(
  userDataFolder: string,
  onSecondInstance: () => void,
): Promise<boolean> {
  await mkdir(userDataFolder, { recursive: true });
  const folder = createHash('sha256')
    .update(await realpath(userDataFolder))
    .digest('hex');
  const name = `\0quillary-${userInfo().uid}-${folder.slice(0, 32)}`;
  const server = createServer((caller) => {
    caller.on('error', () => {});
    caller.end();
    onSecondInstance();
  });
  server.unref();
  const isFirst = await new Promise<boolean>((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(false);
      else reject(error);
    });
    server.listen(name, () => resolve(true));
  });
  if (!isFirst) await signal(name);
  return isFirst;
}

function signal(name: string): Promise<void> {
  return new Promise((resolve) => {
    const call = connect(name);
    call.on('error', () => resolve());
    call.on('close', () => resolve());
    call.resume();
  });
}
