import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { prepareProfile } from '../chromium/profile';
import { parseUserFolders } from './folders';
import { takeInstanceLock } from './instanceLock';

function makeFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'quillary-app-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

test('a second instance is refused and the first one hears of it; other folders are free', async () => {
  // Longer than the name of a socket in the file system may be.
  const folder = join(makeFolder(), 'a'.repeat(120));
  const onSecond = vi.fn();
  expect(await takeInstanceLock(folder, onSecond)).toBe(true);
  expect(await takeInstanceLock(`${folder}/../${'a'.repeat(120)}`, vi.fn())).toBe(false);
  await vi.waitFor(() => expect(onSecond).toHaveBeenCalledTimes(1));
  expect(await takeInstanceLock(join(folder, 'other'), vi.fn())).toBe(true);
});

test('the user’s own names for folders are followed', () => {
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
  await prepareProfile(folder);
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    profile: { exit_type: 'Normal', name: 'Me' },
    zoom: 2,
    browser: { custom_chrome_frame: false },
  });
  writeFileSync(file, '{"profile":');
  await prepareProfile(folder);
  expect(JSON.parse(readFileSync(file, 'utf8')).translate).toEqual({ enabled: false });
});
