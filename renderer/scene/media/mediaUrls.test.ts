/*
 * Checks how references to recordings, images, wallpapers and assets turn into URLs that a page
 * can load, with a fake bridge in place of the main process. Before each test a served page and a
 * bridge that knows only getLocalMediaUrl are set up; tests that need other answers install their
 * own. The caches for images and thumbnails belong to the imported modules and outlive a single
 * test, so a path cached in one test is still cached in the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Bridge } from '../../../bridge/page';
import { extractLocalSourcePath, resolveLocalMediaPath } from './mediaReferences';
import {
  resolveAssetUrl,
  resolveImageUrl,
  resolveMediaUrl,
  resolveStreamableMediaUrl,
} from './mediaUrls';
import { getWallpaperThumbnail } from './wallpaperThumbnails';

const serverUrl = (path: string) => `http://127.0.0.1:4000/video?path=${encodeURIComponent(path)}`;

/**
 * Replaces the whole bridge instead of adding to it: a method left out is missing, which sends the
 * resolvers down their fallback ways.
 */
function useBridge(bridge: Partial<Bridge>) {
  globalThis.quillaryBridge = bridge;
}

beforeEach(() => {
  vi.stubGlobal('location', { protocol: 'http:' });
  useBridge({
    getLocalMediaUrl: async (path) => ({ success: true, url: serverUrl(path) }),
  });
});
afterEach(() => {
  // Set by hand, because unstubAllGlobals only takes back what stubGlobal has set.
  globalThis.quillaryBridge = undefined;
  vi.unstubAllGlobals();
});

// An address of the media server counts only with a loopback host, the path /video and an absolute
// path in its query; a bare name inside gives null.
test.each([
  ['/home/ann/a b.mp4', '/home/ann/a b.mp4'],
  ['file:///C:/rec/a%20b.mp4', 'C:/rec/a b.mp4'],
  ['\\\\nas\\media\\a.mp4', '\\\\nas\\media\\a.mp4'],
  [serverUrl('/rec/a.mp4'), '/rec/a.mp4'],
  [`http://[::1]:4000/video?path=${encodeURIComponent('C:\\rec\\a.mp4')}`, 'C:\\rec\\a.mp4'],
  [serverUrl('bare-name.mp4'), null],
  [serverUrl('/rec/a.mp4').replace('/video?', '/other?'), null],
  ['https://example.com/video?path=%2Frec%2Fa.mp4', null],
  ['blob:http://app/1', null],
  ['clips/a.mp4', null],
])('the local file behind %s is %s', (reference, path) => {
  expect(extractLocalSourcePath(reference)).toBe(path);
});

test('what ships with the program is no local file', async () => {
  expect(resolveLocalMediaPath('/wallpapers/wispysky.mp4')).toBeNull();
  expect(await resolveMediaUrl('/wallpapers/wispysky.mp4')).toBe('/wallpapers/wispysky.mp4');
});

test('a local recording is streamed from the media server, else from its file URL', async () => {
  const references = ['/rec/a b.mp4', 'file:///rec/a%20b.mp4'];
  for (const reference of references) {
    expect(await resolveStreamableMediaUrl(reference)).toBe(serverUrl('/rec/a b.mp4'));
    expect(await resolveMediaUrl(reference)).toBe(serverUrl('/rec/a b.mp4'));
  }
  const served = serverUrl('/rec/a.mp4');
  expect(await resolveStreamableMediaUrl(served)).toBe(served);
  // After a refusal the path comes back as a file URL, with its space encoded again.
  useBridge({ getLocalMediaUrl: async () => ({ success: false, error: 'not approved' }) });
  expect(await resolveStreamableMediaUrl('/rec/a b.mp4')).toBe('file:///rec/a%20b.mp4');
});

test('what lies in the web is loaded as the main process says, or not at all', async () => {
  const url = 'https://example.com/sea.jpg';
  for (const resolve of [resolveImageUrl, resolveMediaUrl, resolveStreamableMediaUrl]) {
    expect(await resolve(url)).toBe(serverUrl(url));
  }
  useBridge({ getLocalMediaUrl: async () => ({ success: false }) });
  expect(await resolveImageUrl(url)).toBe('about:blank');
  // An address of the media server is returned before the bridge is asked, so the refusal above
  // doesn't matter.
  expect(await resolveImageUrl(serverUrl(url))).toBe(serverUrl(url));
});

test('an asset comes from the asset folder, else from the server of the pages', async () => {
  expect(await resolveAssetUrl('app-icons/icon 1.png')).toBe('/app-icons/icon%201.png');
  useBridge({ getAssetBasePath: async () => 'file:///opt/assets' });
  // The leading slash has to go before the path is joined to the base; with it, the URL would
  // start at the root and lose /opt/assets.
  expect(await resolveAssetUrl('/app-icons/icon 1.png')).toBe(
    'file:///opt/assets/app-icons/icon%201.png',
  );
  useBridge({});
  vi.stubGlobal('location', { protocol: 'file:' });
  await expect(resolveAssetUrl('x.png')).rejects.toThrow(
    'Failed to resolve asset base path for x.png',
  );
});

test('a local image is read once; a failed reading is tried again', async () => {
  const readLocalFile = vi.fn<Bridge['readLocalFile']>(async () => ({ success: false }));
  useBridge({ readLocalFile });
  expect(await resolveImageUrl('/p/Sea View.PNG')).toBe('file:///p/Sea%20View.PNG');
  // The failure above was not cached, so the same path reaches the bridge again and now gets its
  // bytes.
  readLocalFile.mockResolvedValue({ success: true, data: new Uint8Array([1, 2, 3, 255]) });
  const url = await resolveImageUrl('/p/Sea View.PNG');
  const image = await (await fetch(url)).blob();
  expect(image.type).toBe('image/png');
  expect([...new Uint8Array(await image.arrayBuffer())]).toEqual([1, 2, 3, 255]);
  // Path and file URL lead to the same cache key, hence the same blob URL without a third reading.
  expect(await resolveImageUrl('file:///p/Sea%20View.PNG')).toBe(url);
  expect(readLocalFile.mock.calls).toEqual([['/p/Sea View.PNG'], ['/p/Sea View.PNG']]);
  expect(await resolveImageUrl('#123456')).toBe('#123456');
});

test('three thumbnails are made at once, the others in the order of the calls', async () => {
  const answers: (() => void)[] = [];
  const asked: string[] = [];
  useBridge({
    generateWallpaperThumbnail: (path) => {
      asked.push(path);
      return new Promise((resolve) =>
        answers.push(() => resolve({ success: true, data: new Uint8Array([7]) })),
      );
    },
  });
  const names = ['a', 'b', 'c', 'd', 'e'].map((name) => `/wallpapers/${name}.jpg`);
  const thumbnails = names.map(getWallpaperThumbnail);
  await vi.waitFor(() => expect(asked).toEqual(names.slice(0, 3)));
  // Any finished task frees a place, not just the oldest: the answer for b lets d start while a
  // and c still wait.
  answers[1]!();
  await vi.waitFor(() => expect(asked).toEqual(names.slice(0, 4)));
  answers[0]!();
  await vi.waitFor(() => expect(asked).toEqual(names));
  // The first two are answered a second time, which does nothing to a settled promise.
  for (const answer of answers) answer();
  expect(await Promise.all(thumbnails)).toEqual(names.map(() => 'data:image/jpeg;base64,Bw=='));
});
