import { spawn, spawnSync } from 'node:child_process';
import module from 'node:module';
import { join } from 'node:path';
import { buildStale } from './build.mjs';
import { ensureInstalled, projectRoot, runScript } from './setup.mjs';

const { env } = process;

// With a locale that isn't installed, or without one, programs know plain letters only: GTK's dialogs refuse
// all texts with others, and the browser all such files.
const { stdout, stderr } = spawnSync('locale', ['charmap'], { encoding: 'utf8' });
if (`${stdout}${stderr}` !== 'UTF-8\n') {
  env.LANGUAGE ||= env.LC_ALL || env.LC_MESSAGES || env.LANG || '';
  env.LC_ALL = 'C.UTF-8';
}

// Where parts of a graphics driver are missing, GTK 4 would paint its dialogs black.
env.GSK_RENDERER ??= 'cairo';

/** For someone who has started the program from a menu and sees no terminal. */
async function showOnDesktop(message) {
  const args = ['--error', '--no-markup', '--width=400', '--title=Quillary', `--text=${message}`];
  const dialog = spawn('zenity', args, { stdio: 'ignore', detached: true });
  await new Promise((resolve) => dialog.once('spawn', resolve).once('error', resolve));
}

const needsDisplay = env.QUILLARY_SMOKE_EXPORT !== '1';

await runScript(
  async () => {
    if (needsDisplay && !env.DISPLAY && !env.WAYLAND_DISPLAY) {
      console.log(
        'There is no display here to show Quillary on. It makes a short film on a virtual one instead.',
      );
      const { makeDemo } = await import('./demo.mjs');
      await makeDemo();
      return;
    }
    ensureInstalled();
    await buildStale();
    // What it notes for its developers would hide what it tells its user.
    if (needsDisplay && env.QUILLARY_LOG !== '1') console.log = () => {};
    // Since Node.js 22: the next start needn't compile everything again. Without a name, Node.js keeps
    // the compiled code where every user of the machine may put some, and runs what it finds there.
    module.enableCompileCache?.(join(projectRoot, 'build/compiled'));
    module.createRequire(import.meta.url)('../build/main.js');
  },
  // Nobody watches an unattended export.
  needsDisplay ? { tell: showOnDesktop } : {},
);
