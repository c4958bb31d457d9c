// Starts the program within a desktop of its own on a virtual screen, and takes pictures of it:
//
//     node scripts/tryDesktop.mjs xfce|gnome|plasma [folder for the pictures]
//
// For people who change the desktop layer. The desktop has to be installed, and GNOME wants to be
// started by an ordinary user. Its home folder is a new one, so nothing of yours changes.
import { spawn, spawnSync } from 'node:child_process';
import { chmodSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { tsImport } from 'tsx/esm/api';
import { buildStale } from './build.mjs';
import { projectRoot, runScript, SetupError } from './setup.mjs';

const size = '1280x800';

/** What a session consists of, as a shell starts it, and what it calls itself. */
const desktops = {
  xfce: {
    name: 'XFCE',
    start: 'xfsettingsd --no-daemon & sleep 1; xfwm4 & xfdesktop & xfce4-panel &',
  },
  plasma: { name: 'KDE', start: 'kded5 & kwin_x11 & sleep 1; plasmashell &' },
  gnome: {
    name: 'GNOME',
    // It looks for services of the system, which need not be there. Escape leaves the overview, in
    // which it starts.
    start: `export DBUS_SYSTEM_BUS_ADDRESS=unix:path=$XDG_RUNTIME_DIR/system
      dbus-daemon --session --nofork --address=$DBUS_SYSTEM_BUS_ADDRESS & sleep 1
      /usr/libexec/gsd-xsettings & gnome-shell --x11 & sleep 6; xdotool key Escape;`,
  },
};

/** When a picture is taken, in seconds after the desktop was started. */
const moments = [15, 25, 35];

await runScript(async () => {
  const [name, folder = '.'] = process.argv.slice(2);
  const desktop = desktops[name];
  if (!desktop) throw new SetupError(`Name a desktop: ${Object.keys(desktops).join(', ')}`);
  await buildStale();
  const { startScreen } = await tsImport('../tests/tools/desktop.ts', import.meta.url);
  const home = mkdtempSync(join(tmpdir(), 'quillary-try-'));
  const runtime = join(home, 'run');
  mkdirSync(runtime);
  chmodSync(runtime, 0o700);
  const screen = await startScreen(size, home);
  const program = `node '${join(projectRoot, 'build/main.js')}'`;
  const session = spawn(
    'dbus-run-session',
    ['--', 'sh', '-c', `${desktop.start} sleep 8; exec ${program}`],
    {
      detached: true,
      stdio: 'inherit',
      env: {
        PATH: process.env.PATH,
        LANG: process.env.LANG ?? 'C.UTF-8',
        HOME: home,
        XDG_RUNTIME_DIR: runtime,
        XDG_CURRENT_DESKTOP: desktop.name,
        XDG_SESSION_TYPE: 'x11',
        ...screen.env,
      },
    },
  );
  try {
    let passed = 0;
    for (const moment of moments) {
      await sleep((moment - passed) * 1000);
      passed = moment;
      const picture = resolve(folder, `${name}-${moment}s.png`);
      const source = [
        '-f',
        'x11grab',
        '-video_size',
        size,
        '-i',
        screen.env.DISPLAY,
        '-frames:v',
        '1',
      ];
      spawnSync('ffmpeg', ['-v', 'error', '-y', ...source, picture], {
        stdio: 'inherit',
        env: { ...process.env, ...screen.env },
      });
      console.log(picture);
    }
  } finally {
    process.kill(-session.pid, 'SIGTERM');
    await sleep(1000);
    screen.server.kill();
    rmSync(home, { recursive: true, force: true, maxRetries: 5 });
  }
});
