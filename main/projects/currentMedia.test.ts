/*
 * Tests what happens around the video that is currently open: the webcam and session file beside
 * it, the files that pages may read, deleting it, the folder for recordings and the motion of a
 * playing film. Requests go through a fake page to the registered handlers, while the files are
 * real ones on disk. Each test starts with a context of its own, in which it first sets up the
 * files, approvals or dialog answers that it needs.
 */
import { execFileSync } from 'node:child_process';
import { access, mkdir, readFile, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestContext } from '../testContext';
import { registerProjectFileIpc } from './registerProjectFileIpc';

async function start() {
  const context = createTestContext();
  registerProjectFileIpc(context);
  const { directories } = context;
  // Makes missing folders on the way and returns the path, so a file can be written where it is
  // named. Text is stored as it is, anything else as JSON.
  const write = async (path: string, content: unknown = 'film') => {
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, typeof content === 'string' ? content : JSON.stringify(content));
    return path;
  };
  return {
    ...context,
    page: context.page(),
    write,
    recording: (name: string) => join(directories.defaultRecordings, name),
    /** Outside every folder whose files are always approved. */
    elsewhere: (name: string) => join(dirname(directories.temp), 'elsewhere', name),
  };
}

const exists = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  );

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
});
// Also ends the spies that single tests set on `console.error` and the media server.
afterEach(() => {
  vi.restoreAllMocks();
});

const session = (fields: object) => ({ version: 2, webcamFileName: 'cam.webm', ...fields });
test.each([
  ['its session file', session({ timeOffsetMs: 12.6 }), 'cam.webm', 13],
  ['the name of a webcam file', session({ version: 3 }), 'film-webcam.mp4', undefined],
  ['no file outside its folder', session({ webcamFileName: '../cam.webm' }), null, 0],
  ['no webcam that is gone', session({ webcamFileName: 'gone.webm' }), null, 0],
])('a video gets its webcam from %s', async (_, stored, webcam, timeOffsetMs) => {
  const { page, write, recording, activeMedia } = await start();
  const videoPath = await write(recording('takes/film.webm'));
  // These files exist in every row, so apart from `gone.webm` a refused webcam is not simply
  // missing: `../cam.webm` does lead to a file. A session file of version 3 isn't used, so the
  // video's name decides. One of version 2 settles the matter even when its webcam is refused, and
  // `film-webcam.mp4` doesn't step in.
  for (const name of ['cam.webm', 'takes/cam.webm', 'takes/film-webcam.mp4']) {
    await write(recording(name));
  }
  await write(recording('takes/film.quillary-session.json'), stored);
  const webcamPath = webcam && recording(`takes/${webcam}`);
  // The page sends a file URL, while the session and `currentVideoPath` hold the plain path.
  const reply = await page.request('set-current-video-path', `file://${videoPath}`, {
    hideOverlayCursorByDefault: true,
  });
  expect(reply).toEqual({ success: true, webcamPath });
  const expected = { videoPath, webcamPath, timeOffsetMs, hideOverlayCursorByDefault: true };
  expect(page.received('recording-session-changed')).toEqual([[expected]]);
  expect(await page.request('get-current-recording-session')).toEqual({
    success: true,
    session: expected,
  });
  expect(activeMedia.currentVideoPath).toBe(videoPath);
});

test('the session file follows the webcam that a recording is given, and its title stays', async () => {
  const { page, write, recording } = await start();
  const videoPath = await write(recording('film.webm'));
  const webcamPath = await write(recording('me.webm'));
  const file = recording('film.quillary-session.json');
  await page.request('set-current-recording-session', {
    videoPath,
    webcamPath,
    timeOffsetMs: -7.4,
    webcamGaps: [
      { startMs: 10.4, endMs: 2000 },
      { startMs: 3000, endMs: null },
    ],
  });
  // Files are stored by name without their folder, and times in whole milliseconds: -7.4 becomes
  // -7 and 10.4 becomes 10. An `endMs` of null stays null.
  expect(JSON.parse(await readFile(file, 'utf8'))).toEqual({
    version: 2,
    videoFileName: 'film.webm',
    webcamFileName: 'me.webm',
    timeOffsetMs: -7,
    webcamGaps: [
      { startMs: 10, endMs: 2000 },
      { startMs: 3000, endMs: null },
    ],
  });
  await write(recording('film.title.txt'), 'Postcards');
  // Setting the recording again without a webcam removes its session file. The title doesn't
  // depend on that file: it comes from the text file beside the video.
  await page.request('set-current-recording-session', { videoPath });
  expect(await exists(file)).toBe(false);
  const { session } = (await page.request('get-current-recording-session')) as never;
  expect(session).toMatchObject({ windowTitle: 'Postcards' });
});

test('pipes beside a film don’t hold it up', async () => {
  const { page, write, recording } = await start();
  const videoPath = await write(recording('film.webm'));
  // Opening a named pipe for reading waits until someone writes to it, and nobody does here. A
  // plain read of one of them would hang until the test times out. The last has the name of a
  // webcam file but isn't taken for one.
  for (const name of ['film.quillary-session.json', 'film.title.txt', 'film-webcam.webm'])
    execFileSync('mkfifo', [recording(name)]);
  const reply = await page.request('set-current-video-path', videoPath);
  expect(reply).toEqual({ success: true, webcamPath: null });
});

test('a video of the open project leaves the project and its sounds alone, another one does not', async () => {
  const { page, activeMedia, approvedMedia, appSettings, elsewhere } = await start();
  const song = elsewhere('song.mp3');
  const wallpapers = [elsewhere('sea.mp4'), elsewhere('sky.mp4')];
  appSettings.writeAppSetting('quillary.editor.preferences', {
    wallpaper: '/wallpapers/levels.jpg',
    customWallpapers: [wallpapers[0], '#ffffff'],
  });
  appSettings.writeAppSetting('quillary.editor.presets', [
    { snapshot: { wallpaper: wallpapers[1] } },
  ]);
  const readable = () =>
    [song, ...wallpapers].filter((path) => approvedMedia.isApprovedMediaPath(path));
  activeMedia.currentProjectPath = '/film.quillary';
  approvedMedia.approveMediaPath(song);

  await page.request('set-current-video-path', elsewhere('a.mp4'), { preserveProjectPath: true });
  expect(activeMedia.currentProjectPath).toBe('/film.quillary');
  expect(readable()).toEqual([song, ...wallpapers]);
  for (const work of ['hasUnfinishedExport', 'isCopyingEdit'] as const) {
    activeMedia[work] = true;
    // Without `preserveProjectPath` the earlier files would be dropped, but an unfinished export
    // or the copying of an edit may still read them. Either flag alone is enough to keep them.
    await page.request('set-current-video-path', elsewhere('b.mp4'));
    expect(readable()).toEqual([song, ...wallpapers]);
    activeMedia[work] = false;
  }
  await page.request('set-current-video-path', elsewhere('b.mp4'));
  expect(activeMedia.currentProjectPath).toBeNull();
  // The song was approved for the earlier project and goes with it. The wallpapers stay because
  // they are taken from the stored preferences and presets anew when another document is opened.
  expect(readable()).toEqual(wallpapers);
  expect(await page.request('set-current-video-path', ' ')).toMatchObject({ success: false });
});

test('deleting an automatic recording takes what was recorded with it', async () => {
  const { page, write, recording, elsewhere, activeMedia } = await start();
  const path = await write(recording('takes/recording-1.webm'));
  const companions = ['.webm.cursor.json', '.mic.wav', '.system.m4a', '.mic.webm'];
  for (const suffix of companions) await write(recording(`takes/recording-1${suffix}`));
  activeMedia.currentVideoPath = path;

  const refused = { success: false, error: 'Only auto-generated recordings can be deleted' };
  await mkdir(dirname(elsewhere('x')), { recursive: true });
  const outside = await write(elsewhere('recording-1.webm'));
  // The link has the name of an automatic recording and lies in the right folder, but it leads to
  // a file outside. `holiday.webm` lies inside and lacks such a name.
  await symlink(outside, recording('recording-link.webm'));
  const holiday = await write(recording('holiday.webm'));
  for (const other of [outside, recording('recording-link.webm'), holiday, '']) {
    expect(await page.request('delete-recording-file', other)).toEqual(refused);
  }
  expect(await exists(outside)).toBe(true);

  expect(await page.request('delete-recording-file', path)).toEqual({ success: true });
  for (const suffix of ['.webm', ...companions]) {
    expect(await exists(recording(`takes/recording-1${suffix}`))).toBe(false);
  }
  // Deleting the open video also clears the current path.
  expect(await page.request('get-current-video-path')).toEqual({ success: false });
  expect(await page.request('delete-recording-file', path)).toMatchObject({ success: false });
});

test('pages get an address for approved media only', async () => {
  const { page, write, recording, elsewhere, mediaServer } = await start();
  const video = await write(recording('film.m4v'), '....ftypmp42');
  // The video may be read, but the media server isn't running yet, so there is no address to give.
  expect(await page.request('get-local-media-url', video)).toEqual({ success: false });
  await mediaServer.startMediaServer();
  const { url = '' } = await page.request('get-local-media-url', video);
  expect(await (await fetch(url)).text()).toBe('....ftypmp42');
  // The first file has the content of a sound but lies outside the approved folders. The second
  // lies inside, but its content doesn't fit its name.
  for (const [path, content] of [
    [elsewhere('sound.ogg'), 'OggS'],
    [recording('text.ogg'), 'no sound'],
  ] as const) {
    await write(path, content);
    expect(await page.request('get-local-media-url', path)).toEqual({ success: false });
  }
});

test('the chosen recordings folder is made, and kept when the dialog is dismissed', async () => {
  const { page, shell, directories, recording } = await start();
  const folder = join(directories.temp, 'films', 'new');
  // The first dialog gives a folder that doesn't exist yet, and the second is dismissed.
  shell.dialogs.willAnswer(folder, null);
  const chosen = { success: true, path: folder, isDefault: false };
  expect(await page.request('choose-recordings-directory')).toEqual(chosen);
  expect(await page.request('choose-recordings-directory')).toMatchObject({
    canceled: true,
    path: folder,
  });
  expect(await page.request('get-recordings-directory')).toEqual(chosen);
  expect(await page.request('get-projects-directory')).toMatchObject({
    path: join(folder, 'Projects'),
  });
  // No folder can be made below a plain file, so this choice fails and the earlier one has to stay
  // in force.
  const blocked = join(recording('file'), 'folder');
  await mkdir(directories.defaultRecordings, { recursive: true });
  await writeFile(recording('file'), '');
  vi.spyOn(console, 'error').mockReturnValue();
  shell.dialogs.willAnswer(blocked);
  expect(await page.request('choose-recordings-directory')).toMatchObject({
    success: false,
    message: 'Failed to set recordings folder',
  });
  expect(await page.request('get-recordings-directory')).toEqual(chosen);
});

test.each([
  ['is closed', ({ page }) => page.window.destroy()],
  ['is loaded anew', ({ page }) => page.window.page.emit('navigated', page.window.page.getUrl())],
  ['crashes', ({ page }) => page.window.page.emit('crashed', { reason: 'killed' })],
] satisfies [string, (context: Awaited<ReturnType<typeof start>>) => void][])(
  'what waits while a film plays goes on when its page %s',
  async (_, leave) => {
    const context = await start();
    const follow = vi.spyOn(context.mediaServer, 'setFilmMotion');
    context.page.tell('set-film-motion', 'dragged');
    context.page.tell('set-film-motion', 'played');
    leave(context);
    // The page never says `still` itself: that follows from its leaving, and just once in each of
    // the three cases. Without it, work held back for the film would go on waiting.
    expect(follow.mock.calls).toEqual([['dragged'], ['played'], ['still']]);
  },
);
