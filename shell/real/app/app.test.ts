/*
 * Tests the lock that keeps a second instance out, the reading of the user's folder names and the
 * preparing of the browser's profile. All but the folder names work on real files in temporary
 * folders, which are removed after each test. Child processes play the instances that are killed
 * or about to end, since a test can't do that to its own process.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { prepareProfile } from '../chromium/profile';
import { parseUserFolders } from './folders';
import { takeInstanceLock } from './instanceLock';

function makeFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'quillary-app-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

const running = { isEnding: () => false, onSecondInstance() {} };

test.each([
  ['in the user’s runtime folder', 0o700],
  ['beside the data where others can enter that folder', 0o755],
])('a second instance is refused and the first one hears of it: %s', async (_, mode) => {
  const runtime = makeFolder();
  chmodSync(runtime, mode);
  // This path is longer than the address of a Unix socket may be, so a lock inside the folder
  // can't simply be bound by its full path.
  const folder = join(makeFolder(), 'a'.repeat(100), 'data');
  const onSecond = vi.fn();
  const take = (path: string, onSecondInstance = vi.fn(), DISPLAY = ':0') =>
    takeInstanceLock(path, { XDG_RUNTIME_DIR: runtime, DISPLAY }, { ...running, onSecondInstance });
  expect(await take(folder, onSecond)).toBe(true);
  // Another spelling of the same folder, and ":0.0" is a screen of display ":0", so both must
  // count as the same.
  expect(await take(`${folder}/../data`, vi.fn(), ':0.0')).toBe(false);
  await vi.waitFor(() => expect(onSecond).toHaveBeenCalledTimes(1));
  // On another display the start fails with an error instead of answering false.
  await expect(take(folder, vi.fn(), ':1')).rejects.toThrow('another session');
  expect(await take(join(folder, 'other'))).toBe(true);
  // The lock moves into the data folder when others can enter the runtime folder, as with mode
  // 755.
  expect(readdirSync(mode === 0o700 ? runtime : folder)).toContainEqual(
    expect.stringMatching(/^quillary-\w{32}$/),
  );
});

test('of two instances that find the lock of a killed one, one starts', async () => {
  const runtime = makeFolder();
  const folder = makeFolder();
  const take = () => takeInstanceLock(folder, { XDG_RUNTIME_DIR: runtime }, running);
  await take();
  const [lock] = readdirSync(runtime);
  // The first lock is still held by this process. Moving it away frees its name for the child,
  // which is killed while listening and so leaves a socket file that nobody answers.
  renameSync(join(runtime, lock!), join(runtime, 'gone'));
  const killed = spawn(process.execPath, [
    '-e',
    `require('net').createServer().listen(${JSON.stringify(join(runtime, lock!))}, () => process.kill(process.pid, 'SIGKILL'))`,
  ]);
  await once(killed, 'exit');
  // Either of the two may win, so the answers are sorted before they are compared.
  expect((await Promise.all([take(), take()])).sort()).toEqual([false, true]);
});

test('a start that meets an instance on its way out waits for its end and takes its place', async () => {
  const folder = makeFolder();
  const take = (isEnding: boolean) =>
    takeInstanceLock(folder, { XDG_RUNTIME_DIR: folder }, { ...running, isEnding: () => isEnding });
  await take(true);
  const lock = join(folder, readdirSync(folder)[0]!);
  // The first instance says that it is ending but stays alive, so the second must still be
  // undecided after 300 ms.
  expect(await Promise.race([take(false), sleep(300, 'waits')])).toBe('waits');

  // This instance exits 200 ms after someone connects, so its end falls into the wait of the new
  // one.
  const endsWhenCalled = `require('net').createServer(() => setTimeout(process.exit, 200))`;
  renameSync(lock, `${lock}.first`);
  const ending = spawn(process.execPath, [
    '-e',
    `${endsWhenCalled}.listen(${JSON.stringify(lock)}, () => console.log('listens'))`,
  ]);
  // The child prints once it listens; starting earlier could find no lock at all.
  await once(ending.stdout, 'data');
  expect(await take(false)).toBe(true);
});

test('the user’s own names for folders are followed', () => {
  // The template turns each double backslash into a single one, so the parser gets quotes escaped
  // as in a shell file.
  const text = `# comment
XDG_DOWNLOAD_DIR="$HOME/Téléchargements"
XDG_DOCUMENTS_DIR="/data/\\"papers\\""
XDG_DESKTOP_DIR="$HOME"
`;
  expect(Object.fromEntries(parseUserFolders(text, '/home/ada'))).toEqual({
    DOWNLOAD: '/home/ada/Téléchargements',
    DOCUMENTS: '/data/"papers"',
    DESKTOP: '/home/ada',
  });
});

test('the browser’s profile keeps what the browser wrote, and a broken one is replaced', async () => {
  const folder = makeFolder();
  const file = join(folder, 'Default', 'Preferences');
  await mkdir(join(folder, 'Default'));
  writeFileSync(file, '{"profile": {"exit_type": "Crashed", "name": "Me"}, "zoom": 2}');
  // The languages of LANGUAGE come first, then the one of LANG, with "de_AT" written as "de-AT".
  await prepareProfile(folder, { LANG: 'de_AT.UTF-8', LANGUAGE: 'de:fr' });
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    profile: { exit_type: 'Normal', name: 'Me' },
    zoom: 2,
    browser: { custom_chrome_frame: false },
    intl: { accept_languages: 'de,fr,de-AT' },
  });
  // Cut off in the middle, this is no valid JSON.
  writeFileSync(file, '{"profile":');
  await prepareProfile(folder, { LANG: 'C.UTF-8' });
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({ translate: { enabled: false } });
  // The locale "C" names no language, so no preference for one is written.
  expect(readFileSync(file, 'utf8')).not.toContain('accept_languages');
});
