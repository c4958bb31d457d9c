import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { StartError } from '../shell';
import { createShell } from '../shell/real/createShell';
import { tellStartFailure } from '../shell/real/services/tellStartFailure';
import { start } from './app/start';
import { isUnattendedExport } from './windows/editorWindowQuery';

const applicationFolder = fileURLToPath(new URL('..', import.meta.url));
const { productName, version } = JSON.parse(
  readFileSync(join(applicationFolder, 'package.json'), 'utf8'),
) as { productName: string; version: string };

// Whoever read our output may have gone; that is no reason to end.
for (const stream of [process.stdout, process.stderr]) {
  stream.on('error', (error: NodeJS.ErrnoException) => {
    if (error.code !== 'EPIPE' && error.code !== 'EIO') throw error;
  });
}
// Nor is a failure that nobody waited for: a recording may be running.
process.on('unhandledRejection', (error) => console.error('A failure was not handled:', error));

// FFmpeg never calculates with this library, whose threads keep every processor busy whenever it starts.
process.env.OPENBLAS_NUM_THREADS ??= '1';

async function run(): Promise<void> {
  const shell = await createShell({
    name: productName,
    version,
    isPackaged: false,
    applicationFolder,
    env: process.env,
    pageScriptPath: join(applicationFolder, 'build', 'bridge.js'),
    // An export on a server has nobody to show its window to.
    isHeadless: isUnattendedExport(process.env) && !process.env.DISPLAY,
  });
  let quit: (code: number) => void = shell.app.quit.bind(shell.app);
  // The first one asks about unsaved work, a second one doesn't wait for the answer.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => quit(isUnattendedExport(process.env) ? 1 : 0));
  }
  const context = await start(shell);
  if (context) quit = context.windows.quitBySignal;
}

run().catch(async (error: unknown) => {
  const reason = error instanceof Error ? error.message : String(error);
  console.error(error instanceof StartError ? reason : error);
  if (!isUnattendedExport(process.env)) await tellStartFailure(process.env, reason);
  process.exit(1);
});
