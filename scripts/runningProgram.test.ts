/*
 * Runs a real child process and asks findRunningProgram about it before it takes the instance
 * lock, while it holds it, and after it is killed. The child prints a line at each stage and waits
 * for input in between. The checks therefore need no delays.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, onTestFinished, test } from 'vitest';
// @ts-expect-error It runs before anything is installed, so it is plain JavaScript.
import { findRunningProgram } from './runningProgram.mjs';

const lockModule = pathToFileURL(join(import.meta.dirname, '../shell/real/app/instanceLock.ts'));

test('a program is found that runs from this folder, and only while it runs', async () => {
  // The search compares resolved script paths with this root, so a temporary folder reached
  // through a symlink would never match unresolved.
  const folder = await realpath(await mkdtemp(join(tmpdir(), 'quillary-update-')));
  onTestFinished(() => rm(folder, { recursive: true }));
  const own = join(folder, 'own');
  await mkdir(join(own, 'build'), { recursive: true });
  await symlink(own, join(folder, 'link'));
  await writeFile(
    join(own, 'build/main.js'),
    `console.log('is being built');
    process.stdin.once('data', async () => {
      const { takeInstanceLock } = await import('${lockModule}');
      await takeInstanceLock(${JSON.stringify(join(folder, 'data'))}, {}, { isEnding: () => false });
      console.log('runs');
    });`,
  );
  const program = spawn(process.execPath, ['build/main.js'], {
    cwd: join(folder, 'link'),
    env: { ...process.env, NODE_OPTIONS: `--import=${import.meta.resolve('tsx')}` },
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  onTestFinished(() => void program.kill('SIGKILL'));
  await once(program.stdout, 'data');
  // The script's path matches already, but the process has no instance socket open yet, so it
  // doesn't count.
  expect(findRunningProgram(own)).toBeNull();
  program.stdin.write('\n');
  await once(program.stdout, 'data');
  expect(findRunningProgram(own)).toBe(String(program.pid));
  expect(findRunningProgram(join(folder, 'other'))).toBeNull();
  // Its socket's file stays behind.
  program.kill('SIGKILL');
  // Until the exit is reported, /proc could still list the process and its socket.
  await once(program, 'exit');
  expect(findRunningProgram(own)).toBeNull();
});
