import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { eventually, Program } from './tools/program';

const mainFile = fileURLToPath(new URL('../build/main.js', import.meta.url));

async function start(env: NodeJS.ProcessEnv, ...launcher: string[]) {
  const options = { env: { ...process.env, ...env }, timeout: 20_000 };
  const [command = '', ...args] = [...launcher, process.execPath, mainFile];
  const program = spawn(command, args, options);
  let stderr = '';
  program.stderr.setEncoding('utf8').on('data', (text) => {
    stderr += text;
  });
  const [status] = (await once(program, 'close')) as [number | null];
  return { status, stderr };
}

test.concurrent.for([
  ['without a desktop', { DISPLAY: '' }, 'xvfb-run'],
  ['on a desktop that is gone', { DISPLAY: ':987' }, 'xvfb-run'],
  ['without a browser', { PATH: '/nowhere' }, 'Install Chromium'],
  ['without a place for temporary files', { TMPDIR: '/nowhere' }, '/nowhere'],
  ['without a place for its settings', { XDG_CONFIG_HOME: '/dev/null' }, '/dev/null'],
] as const)(
  'a start %s tells in one line what to do',
  async ([, missing, hint], { onTestFinished }) => {
    const home = await mkdtemp(join(tmpdir(), 'quillary-home-'));
    onTestFinished(() => rm(home, { recursive: true }));
    const { status, stderr } = await start({ HOME: home, XDG_CONFIG_HOME: home, ...missing });
    expect(status).toBe(1);
    expect(stderr.trim().split('\n')).toEqual([expect.stringContaining(hint)]);
  },
);

const withOwnDisks = ['unshare', '--map-root-user', '--mount'] as const;
const mayHaveOwnDisks = spawnSync(withOwnDisks[0], [...withOwnDisks.slice(1), 'true']).status === 0;

test.runIf(mayHaveOwnDisks)('a start on a full disk says that it is full', async () => {
  const fill = 'mount -t tmpfs -o size=4k tmpfs /mnt && echo film > /mnt/film && exec "$0" "$@"';
  const env = { HOME: '/mnt', XDG_CONFIG_HOME: '/mnt' };
  const { stderr } = await start(env, ...withOwnDisks, 'sh', '-c', fill);
  expect(stderr).toMatch(/^The disk is full. Free some space and try again.\n$/m);
});

test.concurrent.for([
  ['for its own reasons', null, /ProcessSingleton\n$/],
  [
    'after the one that held its profile was killed',
    `${hostname()}-4194305`,
    /ProcessSingleton\n$/,
  ],
  [
    'beside one in another session',
    `${hostname()}-${process.pid}`,
    /^Quillary is running in another/,
  ],
  ['beside one on another computer', 'den-1', /^Quillary is running on “den”/],
] as const)(
  'a browser that can’t start %s says why within a few seconds',
  async ([, holder, reason], { onTestFinished }) => {
    const home = await mkdtemp(join(tmpdir(), 'quillary-home-'));
    onTestFinished(() => rm(home, { recursive: true }));
    const profile = join(home, 'Quillary/session');
    await mkdir(profile, { recursive: true });
    if (holder) await symlink(holder, join(profile, 'SingletonLock'));
    const script = '#!/bin/sh\necho "Failed to create a ProcessSingleton" >&2\nexit 21\n';
    await writeFile(join(home, 'chromium'), script, { mode: 0o755 });
    const path = `${home}:/nowhere`;
    const { status, stderr } = await start({ HOME: home, XDG_CONFIG_HOME: home, PATH: path });
    expect([status, stderr]).toEqual([1, expect.stringMatching(reason)]);
  },
);

test('a start from the terminal says when it is ready, and knows all letters in a language that isn’t installed', async ({
  onTestFinished,
}) => {
  const script = fileURLToPath(new URL('../scripts/start.mjs', import.meta.url));
  const program = await Program.start({ LANG: 'de_XX.UTF-8', LC_ALL: '' }, [script]);
  onTestFinished(() => program.stop());
  const film = join(program.home, 'Möbel.mp4');
  await writeFile(film, 'film');
  const page = await program.openPage('hud-overlay');
  const protocol = await page.context().newCDPSession(page);
  const { result } = await protocol.send('Runtime.evaluate', {
    expression: `globalThis.chooser = Object.assign(document.createElement('input'), { type: 'file' })`,
  });
  await protocol.send('DOM.setFileInputFiles', { files: [film], objectId: result.objectId! });
  expect(await page.evaluate('chooser.files[0]?.name')).toBe('Möbel.mp4');
  expect(await page.evaluate('navigator.language')).toBe('de-XX');
  await eventually('the word', () => program.output);
  expect(program.output).toBe('Quillary is ready: press the red button\n');
});
