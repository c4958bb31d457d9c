/*
 * Runs openSystemAudio against a shell script named pactl, which is found first because its folder
 * leads the PATH. The script notes calls in files of that folder, and the tests read these to see
 * what was asked of the server and in which order.
 */
import { spawn } from 'node:child_process';
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openSystemAudio } from './systemAudio';

/** A sound server that answers by this script, in which $F is a folder of its own. */
async function playServer(script: string) {
  const folder = await mkdtemp(join(tmpdir(), 'sound-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  await writeFile(join(folder, 'pactl'), `#!/bin/sh\nF=${folder}\n${script}`);
  await chmod(join(folder, 'pactl'), 0o755);
  return {
    env: { PATH: `${folder}:${process.env.PATH}` },
    read: (name: string) => readFile(join(folder, name), 'utf8'),
  };
}

test('without a sound output nothing is recorded in its place', async () => {
  const { env, read } = await playServer('echo "$@" >> $F/calls; echo "(null)"');
  await expect(openSystemAudio(env)).rejects.toThrow('There is no sound output to record');
  // The output is asked for before anything is loaded, so a failure here leaves no module behind.
  expect(await read('calls')).toBe('get-default-sink\n');
});

test('an output that changes before the changes are watched is followed all the same', async () => {
  // The first question gets speakers and each later one headset, so the switch happens before the
  // watch hears anything. Only the `null` at its beginning can reveal it: stream 3 belongs to
  // module 7 and records source 1, speakers.monitor, and has to move.
  const { env, read } = await playServer(`
    case "$*" in
      get-default-sink)
        if [ -e $F/asked ]; then echo headset; else echo speakers; touch $F/asked; fi;;
      load-module*) echo 7;;
      subscribe) sleep 0.3; touch $F/changes; exec tail -n 0 -f $F/changes;;
      info) if [ -e $F/changes ]; then echo "Event 'new' on client #1" >> $F/changes; fi;;
      'list source-outputs')
        printf 'Source Output #3\\n\\tOwner Module: 7\\n\\tSource: 1\\n';;
      'list short sources') printf '1\\tspeakers.monitor\\n2\\theadset.monitor\\n';;
      move-source-output*) echo "$@" >> $F/moved;;
    esac`);
  const sound = await openSystemAudio(env);
  onTestFinished(() => sound.close());
  await expect
    .poll(() => read('moved').catch(() => ''))
    .toBe('move-source-output 3 headset.monitor\n');
});

test('what was loaded to record the sound is unloaded when the program is killed', async () => {
  // Modules are numbered by the lines in `loaded`, so 1 and then 2.
  const { env, read } = await playServer(`
    case "$*" in
      get-default-sink) echo speakers;;
      load-module*) echo x >> $F/loaded; wc -l < $F/loaded;;
      unload-module*) echo "$@" >> $F/unloaded;;
      subscribe) echo ready > $F/watched; exec sleep 20;;
    esac`);
  const file = JSON.stringify(new URL('systemAudio.ts', import.meta.url));
  const open = `import(${file}).then(({ openSystemAudio }) => openSystemAudio(process.env))`;
  const program = spawn(process.execPath, ['--import', 'tsx', '-e', open], {
    env: { ...process.env, ...env },
    stdio: 'ignore',
  });
  onTestFinished(() => void program.kill('SIGKILL'));
  const readOrNothing = (name: string) => read(name).catch(() => '');
  // The watch starts after both modules are loaded, so this file shows that there is something to
  // unload.
  await expect.poll(() => readOrNothing('watched'), { timeout: 10_000 }).toBe('ready\n');
  expect(await readOrNothing('unloaded')).toBe('');
  // SIGKILL lets no handler run; the unloader acts because its input ends with the program. It
  // puts each new module in front, hence 2 before 1.
  program.kill('SIGKILL');
  await expect.poll(() => readOrNothing('unloaded')).toBe('unload-module 2\nunload-module 1\n');
}, 15_000);
