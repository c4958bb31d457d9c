// How long `npm start` takes until the launch bar can be used, against the same browser with an
// empty page: what the program itself adds. Both have run before, and nothing is to be built.
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { tsImport } from 'tsx/esm/api';
import x11 from 'x11';
import { buildStale } from '../build.mjs';
import { ensureInstalled, projectRoot, runScript } from '../setup.mjs';

const runs = 7;
/**
 * How long a start may take before the benchmark gives up with an error.
 */
const patienceMs = 30_000;
/**
 * In pixels of width; narrower windows don't count as the one that is waited for.
 */
const smallestWindow = 100;

/** Settles when a window of some size is mapped on the desktop. */
async function watchWindows(display) {
  const { client, screen } = await new Promise((resolve, reject) => {
    x11.createClient({ display }, (error, opened) => (error ? reject(error) : resolve(opened)));
  });
  // An error event without a listener would end the process, and a window can be gone before its
  // size is asked for.
  client.on('error', () => {});
  // On the root window, this event mask reports the mapping of its direct children, which are the
  // top-level windows.
  client.ChangeWindowAttributes(screen[0].root, { eventMask: x11.eventMask.SubstructureNotify });
  // Each call waits for the next window mapped from then on, so it has to be called before that
  // window can appear.
  return () =>
    new Promise((resolve) => {
      client.on('event', function onEvent({ name, wid }) {
        if (name !== 'MapNotify') return;
        client.GetGeometry(wid, (error, size) => {
          if (error || size.width < smallestWindow) return true;
          // Each wait removes its own listener; otherwise they would pile up over the runs and ask
          // for every later window's size, too.
          client.off('event', onEvent);
          resolve(performance.now());
          return true;
        });
      });
    });
}

async function measure(command, args, env, isVisible) {
  const startedAt = performance.now();
  // Detached makes the child the leader of its own process group, which is what lets the negative
  // process number below reach everything it started.
  const child = spawn(command, args, { env, cwd: projectRoot, stdio: 'ignore', detached: true });
  const exited = new Promise((resolve) => child.once('exit', resolve));
  try {
    // The wait begins in the same turn as the spawn, before any event of the new window can be
    // handled. A start that shows nothing fails after 30 seconds.
    const visibleAt = await Promise.race([
      isVisible(),
      sleep(patienceMs).then(() => Promise.reject(new Error(`${command} shows no window`))),
    ]);
    return visibleAt - startedAt;
  } finally {
    // The whole group: npm doesn't pass the signal on.
    process.kill(-child.pid, 'SIGTERM');
    await exited;
    // Only the group's leader has been awaited; the others get half a second to end before the
    // next start.
    await sleep(500);
  }
}

function median(values) {
  // toSorted leaves the given list as it is. Of seven values, index 3 is the fourth and so the
  // middle one.
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];
}

await runScript(async () => {
  ensureInstalled({ forTests: true });
  await buildStale();
  // Node runs this file without a loader for TypeScript, so the module is loaded through tsx.
  const { startDesktop } = await tsImport('../../tests/tools/desktop.ts', import.meta.url);
  const desktop = await startDesktop();
  const home = await mkdtemp(join(tmpdir(), 'quillary-bench-'));
  // A temporary home keeps the profiles of both apart from the user's own, and lets them last from
  // run to run.
  const env = { ...process.env, ...desktop.env, HOME: home, XDG_CONFIG_HOME: join(home, 'config') };
  // Replaced at each start of the browser, so that a request is credited to the run that waits for
  // it.
  let hasPainted = () => {};
  // The page reports back from its second animation frame, by which time the first has been
  // through rendering.
  const server = createServer(({ url }, response) => {
    if (url === '/painted') hasPainted();
    response.setHeader('Content-Type', 'text/html').end(`<link rel="icon" href="data:,">
      <script>requestAnimationFrame(() => requestAnimationFrame(() => fetch('/painted')))</script>`);
  });
  try {
    await new Promise((resolve) => server.listen(0, '127.0.0.1', resolve));
    // The X client runs in this process and looks for its credentials here, not in the environment
    // made for the children.
    process.env.XAUTHORITY = desktop.env.XAUTHORITY;
    const nextWindow = await watchWindows(desktop.env.DISPLAY);
    // The program also starts the browser itself, and not Debian's script around it.
    const direct = '/usr/lib/chromium/chromium';
    const browser = existsSync(direct) ? direct : 'chromium';
    const browserArgs = [
      `--app=http://127.0.0.1:${server.address().port}/`,
      `--user-data-dir=${join(home, 'empty')}`,
      '--no-first-run',
      ...(process.getuid() === 0 ? ['--no-sandbox', '--test-type'] : []),
    ];
    const startBrowser = () =>
      measure(browser, browserArgs, env, async () => {
        const painted = new Promise((resolve) => {
          hasPainted = () => resolve(performance.now());
        });
        // The later of the two counts: a window can be mapped while it is still blank.
        return Math.max(...(await Promise.all([nextWindow(), painted])));
      });
    const startProgram = () => measure('npm', ['start'], env, nextWindow);

    const times = { browser: [], program: [] };
    // Eight rounds, of which seven count. Browser and program take turns, so a machine that grows
    // slower affects both alike.
    for (let run = 0; run <= runs; run += 1) {
      // The awaits in the list run one after the other, so the two never start at the same time.
      const [browserMs, programMs] = [await startBrowser(), await startProgram()];
      // The first run makes the profiles.
      if (run === 0) continue;
      times.browser.push(browserMs);
      times.program.push(programMs);
    }
    const [empty, full] = [median(times.browser), median(times.program)];
    console.log(`Browser with an empty page: ${Math.round(empty)} ms`);
    console.log(`npm start to the launch bar: ${Math.round(full)} ms`);
    console.log(`Ratio: ${(full / empty).toFixed(2)}`);
  } finally {
    server.close();
    await desktop.stop();
    await rm(home, { recursive: true, force: true, maxRetries: 5 });
  }
  // The X connection is still open and the timers of the 30 seconds may still run; both would keep
  // the process alive.
  process.exit();
});
