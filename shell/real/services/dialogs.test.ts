/*
 * Runs the dialogs against small shell scripts named `zenity` in a temporary folder, so that
 * arguments and exit codes are checked without a screen. The tests share that folder and replace
 * or delete the script in turn, so they have to run in order. The last one needs a process of its
 * own, because it kills the program that asks.
 */
import { spawn } from 'node:child_process';
import { chmod, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { MissingProgramError } from '../../index';
import { createDialogs } from './dialogs';

let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'dialogs-'));
});
afterAll(() => rm(folder, { recursive: true, force: true }));

const dialogs = (PATH: string) =>
  createDialogs({ env: { PATH }, getNativeId: () => null, activateWindowOf: () => () => {} });

/** Puts a dialog program first on the path that notes what it is asked and gives this answer. */
async function withAnswer(output: string, code: number) {
  const program = join(folder, 'zenity');
  // The script notes one argument per line in `asked`. The output stands in single quotes, so it
  // must not contain one itself.
  await writeFile(
    program,
    `#!/bin/sh\nprintf '%s\\n' "$@" > ${folder}/asked\nprintf '%s' '${output}'\nexit ${code}\n`,
  );
  await chmod(program, 0o755);
  // The folder comes first so that this script wins over an installed program; the rest of the
  // path still finds `setpriv`.
  return dialogs(`${folder}:${process.env.PATH}`);
}

const question = {
  kind: 'question' as const,
  title: 'Projects',
  message: 'Replace <intro> & a\\new?',
  buttons: ['Replace', 'Keep both', 'Cancel'],
  defaultId: 1,
  cancelId: 2,
};

// Exit code 0 means the default button, 1, whatever was printed. With code 1 the printed label
// decides: "Replace" is button 0 once its newline is cut, and an empty text matches no button,
// which leaves `cancelId`, 2.
test.each([
  { left: 'with Enter', output: '', code: 0, answer: 1 },
  { left: 'with another button', output: 'Replace\n', code: 1, answer: 0 },
  { left: 'with Escape', output: '', code: 1, answer: 2 },
])('a message box that is left $left answers button $answer', async ({ output, code, answer }) => {
  const { showMessageBox } = await withAnswer(output, code);
  expect(await showMessageBox(question)).toBe(answer);
  expect(await readFile(join(folder, 'asked'), 'utf8')).toContain(
    'Replace &lt;intro&gt; &amp; a\\\\new?',
  );
});

test('a dialog that fails gives no answer', async () => {
  // 255 is neither 0 nor 1, so it must not be taken for a cancelled dialog.
  const { showMessageBox, openFile } = await withAnswer('', 255);
  await expect(showMessageBox(question)).rejects.toThrow('failed');
  await expect(openFile({ title: 'Open', parent: null })).rejects.toThrow('failed');
});

test('a file dialog answers the path as it is, and null when it was dismissed', async () => {
  const filters = [{ name: 'Video', extensions: ['mp4'] }];
  const options = { title: 'Open', filters, parent: null };
  // Just the one newline at the end is cut; the leading and the double space belong to the name.
  expect(await (await withAnswer('/home/me/ two  words.mp4\n', 0)).openFile(options)).toBe(
    '/home/me/ two  words.mp4',
  );
  expect(await readFile(join(folder, 'asked'), 'utf8')).toContain('Video | *.[mM][pP]4');
  expect(await (await withAnswer('', 1)).saveFile(options)).toBeNull();
});

test('a window shows one file dialog at a time', async () => {
  const { openFile, saveFile } = await withAnswer('/a.mp3', 0);
  const options = { title: 'Open', parent: null };
  // Both calls have the parent `null`, which is the key they are kept under. The first is entered
  // before it waits for anything, so the second finds it and answers null without starting a
  // program.
  expect(await Promise.all([openFile(options), openFile(options)])).toEqual(['/a.mp3', null]);
  // An export that ends meanwhile waits for its turn.
  const [opened, saved] = [openFile(options), saveFile({ ...options, isUnexpected: true })];
  expect(await Promise.all([opened, saved])).toEqual(['/a.mp3', '/a.mp3']);
});

test('a missing dialog program is named', async () => {
  await expect(dialogs('/nowhere').showMessageBox(question)).rejects.toThrow(MissingProgramError);
  // Now the launcher starts but finds no `zenity`, so the failure comes as exit code 127 instead
  // of a failed spawn.
  await symlink('/usr/bin/setpriv', join(folder, 'setpriv'));
  await rm(join(folder, 'zenity'));
  await expect(dialogs(folder).showMessageBox(question)).rejects.toThrow(MissingProgramError);
});

test('a dialog ends with the program that asked, also when that is killed', async () => {
  const pidFile = join(folder, 'pid');
  // `exec` keeps the process id, so the noted one is that of `sleep`. The mode only counts for a
  // new file; the test before has removed the old one.
  await writeFile(join(folder, 'zenity'), `#!/bin/sh\necho $$ > ${pidFile}\nexec sleep 60\n`, {
    mode: 0o755,
  });
  const asking = `const { createDialogs } = await import('${new URL('dialogs.ts', import.meta.url)}');
    const parts = { env: {}, getNativeId: () => null, activateWindowOf: () => () => {} };
    await createDialogs(parts).showMessageBox(${JSON.stringify(question)});`;
  const program = spawn(
    process.execPath,
    ['--import', 'tsx', '--input-type=module', '--eval', asking],
    { env: { PATH: `${folder}:${process.env.PATH}` } },
  );
  const pid = await vi.waitFor(async () => {
    // The shell creates the file before it writes the number, so an empty text means trying again.
    const text = await readFile(pidFile, 'utf8');
    expect(text).not.toBe('');
    return Number(text);
  }, 20_000);
  const command = () => readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '');
  // The id is noted before `exec`, so this waits until `sleep` has really taken over.
  await vi.waitFor(async () => expect(await command()).toContain('sleep'));
  // SIGKILL runs no exit handler, so only the signal arranged by `setpriv` can end the dialog.
  program.kill('SIGKILL');
  await vi.waitFor(async () => expect(await command()).toBe(''));
});
