import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { errorMessage } from '../bridge/errorMessage';
import { StartError } from '../shell';
import { createShell } from '../shell/real/createShell';
import { tellStartFailure } from '../shell/real/services/tellStartFailure';
import { start } from './app/start';
import { adviseOnFullDisk } from './ground/fileFailures';
import { isUnattendedExport } from './windows/editor/editorWindowQuery';

const applicationFolder = fileURLToPath(new URL('..', import.meta.url));
const { productName, version } = JSON.parse(
  readFileSync(join(applicationFolder, 'package.json'), 'utf8'),
) as { productName: string; version: string };

// The program that reads our output may have ended, which is no reason to end, too.
for (const stream of [process.stdout, process.stderr]) {
  stream.on('error', (error: NodeJS.ErrnoException) => {
    if (error.code !== 'EPIPE' && error.code !== 'EIO') throw error;
  });
}
// An unhandled failure must not end the program, because a recording may be running.
process.on('unhandledRejection', (error) => console.error('A failure was not handled:', error));

// FFmpeg loads this library without ever using it, and its threads would keep every processor busy
// at each start.
process.env.OPENBLAS_NUM_THREADS ??= '1';

// All work with files shares 4 threads otherwise. A recording on a disk that has stopped answering keeps
// as many, and then nothing could be saved on any other disk.
process.env.UV_THREADPOOL_SIZE ??= '16';

async function run(): Promise<void> {
  const shell = await createShell({
    name: productName,
    version,
    isPackaged: false,
    applicationFolder,
    env: process.env,
    pageScriptPath: join(applicationFolder, 'build', 'bridge.js'),
    // On a server without a display, an export runs without windows.
    isHeadless: isUnattendedExport(process.env) && !process.env.DISPLAY,
    debugSocket: process.env.QUILLARY_DEBUG_SOCKET,
  });
  let quit: (code: number) => void = shell.app.quit.bind(shell.app);
  let isQuitting = () => true;
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    let hasCome = false;
    process.on(signal, () => {
      // The first signal asks about unsaved work. The same one again ends the program without waiting
      // for the answer, unless the user has refused to quit meanwhile.
      if (hasCome && isQuitting()) process.exit(1);
      hasCome = true;
      quit(isUnattendedExport(process.env) ? 1 : 0);
    });
  }
  const context = await start(shell);
  if (context) {
    quit = context.windows.quitBySignal;
    isQuitting = context.windows.isQuittingBySignal;
  }
}

run().catch(async (error: unknown) => {
  const reason = adviseOnFullDisk(error) ?? errorMessage(error);
  // What the system refuses is up to the user; other failures are ours to find.
  const isRefused = error instanceof Error && 'syscall' in error;
  console.error(isRefused || error instanceof StartError ? reason : error);
  if (!isUnattendedExport(process.env)) await tellStartFailure(process.env, reason);
  process.exit(1);
});
