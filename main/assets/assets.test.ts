/*
 * Tests the channels for assets and permissions as a page would call them, with real files in the
 * folders of a test context. The thumbnail tests look into the cache folder as well as at the
 * replies, since the number of files there shows whether a picture was made anew. The others check
 * which paths and addresses are refused, and that a refusal comes back as a reply with an error
 * instead of a rejected request.
 */
import { mkdir, readdir, symlink, utimes, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { FakeShellOptions } from '../../shell/fake';
import { createTestContext } from '../testContext';
import { registerAssetIpc } from './registerAssetIpc';
import { registerPermissionIpc } from './registerPermissionIpc';

/**
 * Registers both groups of channels on one context, so a test can use either with the same page.
 */
function start(options: FakeShellOptions = {}) {
  const context = createTestContext(options);
  registerAssetIpc(context);
  registerPermissionIpc(context);
  const { directories, shell, approvedMedia } = context;
  const write = async (path: string, content: string | Uint8Array) => {
    // Missing parent folders are created first, so tests can name deep paths directly.
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, content);
    return path;
  };
  return { page: context.page(), directories, shell, approvedMedia, write };
}

/**
 * A PNG of one colour in a chosen size, made in memory, so that no image files are needed as
 * fixtures.
 */
const picture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#3366cc' } })
    .png()
    .toBuffer();

beforeEach(() => {
  // Several tests provoke failures that the handlers log, and those would clutter the output.
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
});

test('a wallpaper gets one small picture for each state of its file', async () => {
  const { page, directories, write } = start();
  const path = await write(
    join(directories.assetRoot, 'wallpapers', 'sea.png'),
    await picture(48, 32),
  );
  const reply = await page.request('generate-wallpaper-thumbnail', path);
  // The small picture can be larger than its source: 48 by 32 becomes 144 by 96, three times as
  // large with the same proportions, and PNG becomes JPEG.
  expect(await sharp(reply.data).metadata()).toMatchObject({
    format: 'jpeg',
    width: 144,
    height: 96,
  });
  // The asset address and the full path lead to the same file, so they share one entry in the
  // cache.
  expect(await page.request('generate-wallpaper-thumbnail', '/wallpapers/sea.png')).toEqual(reply);
  const cache = join(directories.userData, 'wallpaper-thumbs');
  expect(await readdir(cache)).toHaveLength(1);
  // Only the modification time changes here, not the content, and that is enough for a second
  // entry.
  await utimes(path, 1, 1);
  await page.request('generate-wallpaper-thumbnail', path);
  expect(await readdir(cache)).toHaveLength(2);
});

test('a thumbnail is kept for a path that is too long for a file name', async () => {
  const { page, directories, write } = start();
  // Two folder names of 120 characters push the path beyond the 255 bytes that common file systems
  // allow for a single name.
  const folder = join(directories.userData, 'a'.repeat(120), 'b'.repeat(120));
  const path = await write(join(folder, 'sea.png'), await picture(10, 10));
  expect(await page.request('generate-wallpaper-thumbnail', path)).toMatchObject({ success: true });
  expect(await readdir(join(directories.userData, 'wallpaper-thumbs'))).toHaveLength(1);
});

test('an image that can’t be read does not stop the next one', async () => {
  const { page, directories, write } = start();
  const broken = await write(join(directories.userData, 'broken.png'), 'no image');
  const good = await write(join(directories.userData, 'good.png'), await picture(10, 10));
  // Both are requested at once with the broken one first, so a failure that blocked later work
  // would show in the second reply.
  const replies = await Promise.all(
    [broken, good].map((path) => page.request('generate-wallpaper-thumbnail', path)),
  );
  expect(replies).toMatchObject([
    { success: false, error: 'Error: Failed to load image' },
    { success: true },
  ]);
});

test('assets are listed in the order people count, and nothing outside their folder is', async () => {
  const { page, directories, write } = start();
  // By plain text order wallpaper10 would come before wallpaper2. The third name puts a folder
  // beside the files, and neither it nor its content may be listed.
  for (const name of ['wallpaper10.jpg', 'Wallpaper2.jpg', 'more/deep.jpg']) {
    await write(join(directories.assetRoot, 'wallpapers', name), '');
  }
  const list = (folder?: string) => page.request('list-asset-directory', folder);
  // A leading backslash is accepted like a slash and doesn't lead to the root of the disk.
  expect(await list('\\wallpapers')).toEqual({
    success: true,
    files: ['Wallpaper2.jpg', 'wallpaper10.jpg'],
  });
  // No folder means the asset root itself, which holds only the wallpapers folder here and
  // therefore no files.
  expect(await list()).toEqual({ success: true, files: [] });
  expect(await list('../')).toEqual({ success: false, error: 'Invalid asset directory' });
  expect(await list('missing')).toMatchObject({ success: false });
});

test('a page reads approved files only, also through a link', async () => {
  const { page, directories, write, approvedMedia } = start();
  const outside = await write(join(dirname(directories.userData), 'secret.txt'), 'secret');
  // A project may name any file as its music.
  approvedMedia.approveMediaPath(outside);
  const link = join(directories.userData, 'link.txt');
  await symlink(outside, link);
  const notes = await write(join(directories.userData, 'notes.txt'), 'notes');
  const read = (path: string) => page.request('read-local-file', path);
  expect(new TextDecoder().decode((await read(notes)).data)).toBe('notes');
  // Four ways to fail: a file approved as media but not for reading, a link in an allowed folder
  // that leads to it, a folder, and a path that doesn't exist.
  for (const path of [outside, link, directories.userData, join(directories.userData, 'gone')]) {
    expect(await read(path)).toMatchObject({ success: false, error: expect.any(String) });
  }
});

test('only web addresses are handed to the browser', async () => {
  const { page, shell } = start();
  const open = (url: string) => page.request('open-external-url', url);
  expect(await open('https://example.com/a')).toEqual({ success: true });
  // The error names just the scheme, not the whole address.
  expect(await open('file:///etc/passwd')).toEqual({
    success: false,
    error: 'Blocked non-HTTP URL: file:',
  });
  expect(await open('mailto:a@example.com')).toMatchObject({ success: false });
  expect(await open('not a URL')).toMatchObject({ success: false });
  // Exactly one address reached the browser, so the refused ones were stopped before that and not
  // merely reported.
  expect(shell.links.openedUrls).toEqual(['https://example.com/a']);
  // From here on the fake shell fails to open links, and the failure must arrive as a reply.
  shell.links.error = new Error('No browser');
  expect(await open('https://example.com/b')).toEqual({
    success: false,
    error: 'Error: No browser',
  });
});

// On Linux all is reported as granted and no settings are opened. On macOS the real state is
// passed on, the user is prompted, and one settings address is opened.
test('permissions are a matter of macOS alone', async () => {
  const linux = start();
  const mac = start({ platform: 'darwin' });
  mac.shell.permissions.isTrusted = false;
  mac.shell.permissions.accessStatus.screen = 'denied';
  const ask = async ({ page }: typeof mac) => [
    await page.request('request-accessibility-permission'),
    await page.request('get-screen-recording-permission-status'),
    await page.request('open-screen-recording-preferences'),
  ];
  expect(await ask(linux)).toEqual([
    { success: true, trusted: true, prompted: false },
    { success: true, status: 'granted' },
    { success: true },
  ]);
  expect(await ask(mac)).toEqual([
    { success: true, trusted: false, prompted: true },
    { success: true, status: 'denied' },
    { success: true },
  ]);
  expect(linux.shell.links.openedUrls).toEqual([]);
  expect(mac.shell.links.openedUrls).toHaveLength(1);
});
