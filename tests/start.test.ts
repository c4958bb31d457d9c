import { spawnSync } from 'node:child_process';
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, onTestFinished, test } from 'vitest';

const mainFile = fileURLToPath(new URL('../build/main.js', import.meta.url));

test.each([
  ['without a desktop', { DISPLAY: '' }, 'xvfb-run'],
  ['on a desktop that is gone', { DISPLAY: ':987' }, 'xvfb-run'],
  ['without a browser', { PATH: '/nowhere' }, 'Install Chromium'],
])('a start %s tells in one line what to do', async (_, missing, hint) => {
  const home = await mkdtemp(join(tmpdir(), 'quillary-home-'));
  onTestFinished(() => rm(home, { recursive: true }));
  const env = { ...process.env, HOME: home, XDG_CONFIG_HOME: home, ...missing };
  const { status, stderr } = spawnSync(process.execPath, [mainFile], { env, encoding: 'utf8' });
  expect(status).toBe(1);
  expect(stderr.trim().split('\n')).toEqual([expect.stringContaining(hint)]);
});

test.each([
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
])('a browser that can’t start %s says why within a few seconds', async (_, holder, reason) => {
  const home = await mkdtemp(join(tmpdir(), 'quillary-home-'));
  onTestFinished(() => rm(home, { recursive: true }));
  const profile = join(home, 'Quillary/session');
  await mkdir(profile, { recursive: true });
  if (holder) await symlink(holder, join(profile, 'SingletonLock'));
  const script = '#!/bin/sh\necho "Failed to create a ProcessSingleton" >&2\nexit 21\n';
  await writeFile(join(home, 'chromium'), script, { mode: 0o755 });
  const env = { ...process.env, HOME: home, XDG_CONFIG_HOME: home, PATH: `${home}:/nowhere` };
  const options = { env, encoding: 'utf8', timeout: 20_000 } as const;
  const { status, stderr } = spawnSync(process.execPath, [mainFile], options);
  expect([status, stderr]).toEqual([1, expect.stringMatching(reason)]);
});
