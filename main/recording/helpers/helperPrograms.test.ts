/*
 * Checks when a macOS helper is compiled, using files with chosen ages and a fake compiler that
 * counts its calls. The steps build on one another: no source, a first build, reuse, a newer
 * source, a failing compiler, and at last a packaged app, which has to bring the program along.
 */
import { mkdir, utimes, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { expect, test } from 'vitest';
import { createFakeShell } from '../../../shell/fake';
import { nativeBinaryPath } from '../../ffmpeg/nativePrograms';
import { ProgramError } from '../../ground/runProgram';
import { ensureMacProgram, macProgramSource } from './helperPrograms';

const name = 'quillary-window-list';

async function write(path: string, ageSeconds: number) {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, '', { mode: 0o755 });
  // Seconds, as utimes expects; a negative age puts the file in the future.
  const time = Date.now() / 1000 - ageSeconds;
  await utimes(path, time, time);
}

test('a program for macOS is built when its source is newer, and never by its users', async () => {
  const shell = createFakeShell({ platform: 'darwin' });
  let compiled = 0;
  const compile = async (_: string, args: string[]) => {
    compiled += 1;
    // The last argument is where the program goes; writing it with an age of 0 makes it newer than
    // a source 100 seconds old.
    await write(args.at(-1)!, 0);
    return '';
  };
  const find = () => ensureMacProgram(shell, name, compile);
  await expect(find()).rejects.toThrow('window list helper source is unavailable');

  const source = macProgramSource(shell, name);
  await write(source, 100);
  const built = await find();
  expect(await find()).toBe(built);
  expect(compiled).toBe(1);
  // Ten seconds ahead, so it is newer than the program just built, and stays newer after the next
  // build too.
  await write(source, -10);
  await find();
  expect(compiled).toBe(2);
  // The source is still newer, so the compiler is called again; what it printed must reach the
  // error.
  await expect(
    ensureMacProgram(shell, name, async () => {
      throw new ProgramError(new Error('exit code 1'), 'error: expected expression');
    }),
  ).rejects.toThrow('error: expected expression');

  shell.app.isPackaged = true;
  await expect(find()).rejects.toThrow('is missing from this app build');
  const packaged = nativeBinaryPath(shell, name);
  // Much older than the source, yet accepted as it is: ages don't matter in a packaged app.
  await write(packaged, 1000);
  expect(await find()).toBe(packaged);
});
