import { spawn } from 'node:child_process';
import module from 'node:module';
import { buildStale } from './build.mjs';
import { ensureInstalled, runScript } from './setup.mjs';

/** For someone who has started the program from a menu and sees no terminal. */
async function showOnDesktop(message) {
  const args = ['--error', '--no-markup', '--width=400', '--title=Quillary', `--text=${message}`];
  const dialog = spawn('zenity', args, { stdio: 'ignore', detached: true });
  await new Promise((resolve) => dialog.once('spawn', resolve).once('error', resolve));
}

await runScript(
  async () => {
    ensureInstalled();
    await buildStale();
    // Since Node.js 22: the next start needn't compile everything again.
    module.enableCompileCache?.();
    module.createRequire(import.meta.url)('../build/main.js');
  },
  { tell: showOnDesktop },
);
