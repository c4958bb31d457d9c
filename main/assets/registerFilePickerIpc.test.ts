/*
 * Tests how files get into the program through dialogs and drops. The fake shell answers each
 * dialog from a prepared queue and records what was shown, so the tests can check both the reply
 * and the options of the dialog. Loading projects is replaced by a mock, which shows when a file
 * is treated as a project and when as media.
 */
import { symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { FakeWindow } from '../../shell/fake';
import { createChosenCaptionTools } from '../captions/chosenCaptionTools';
import { createTestContext } from '../testContext';
import { registerFilePickerIpc } from './registerFilePickerIpc';

function start() {
  const context = createTestContext();
  // Echoes the path with a minimal project, so a reply shows which file was loaded.
  const loadProjectFromPath = vi.fn(async (path: string) => ({
    success: true as const,
    path,
    project: { version: 1 },
  }));
  const projects = {
    // The ending alone decides here, so the project files need not exist.
    isProjectFilePath: (path: string) => path.endsWith('.quillary'),
    loadProjectFromPath,
  };
  registerFilePickerIpc(context, projects, createChosenCaptionTools(context));
  return { ...context, loadProjectFromPath };
}

test('a picked video may be played from then on and leaves the open project alone', async () => {
  const { page: newPage, shell, approvedMedia, activeMedia, recordingsFolder } = start();
  const page = newPage();
  activeMedia.currentProjectPath = '/projects/open.quillary';
  const film = join(shell.app.getFolder('documents'), 'film.mp4');
  // A link with an ending in capitals: the reply keeps the path as it was picked, but gives the
  // extension in lower case.
  const link = join(shell.app.getFolder('documents'), 'link.MP4');
  await writeFile(film, '');
  await symlink(film, link);
  shell.dialogs.willAnswer(link);
  expect(await page.request('open-video-file-picker')).toEqual({
    success: true,
    kind: 'media',
    path: link,
    extension: 'mp4',
  });
  // Only the link was picked, yet the file it leads to counts as approved.
  expect(approvedMedia.isApprovedMediaPath(film)).toBe(true);
  // Picking a video must not close or replace the project that is open.
  expect(activeMedia.currentProjectPath).toBe('/projects/open.quillary');
  expect(shell.dialogs.shown[0]).toMatchObject({
    title: 'Select Video File',
    defaultPath: await recordingsFolder.resolveRecordingsDirectory(),
  });
});

test('the editor imports from where it did last, and all others begin among the recordings', async () => {
  const { shell, windows, page, recordingsFolder } = start();
  const documents = shell.app.getFolder('documents');
  const editor = page(windows.openEditorWindow() as FakeWindow);
  const isImport = { includeProjects: true };
  // The same file is picked four times by different askers. Only the first and the last request
  // are imports by the editor, so only the last can start from a remembered folder.
  for (const request of [
    () => editor.request('open-video-file-picker', isImport),
    () => editor.request('open-video-file-picker'),
    () => page().request('open-video-file-picker', isImport),
    () => editor.request('open-video-file-picker', isImport),
  ]) {
    shell.dialogs.willAnswer(join(documents, 'film.mp4'));
    await request();
  }
  const recordings = await recordingsFolder.resolveRecordingsDirectory();
  // The first import has nothing to remember yet. The second request doesn't ask for projects and
  // the third comes from another page, so both begin among the recordings. The fourth opens in
  // documents, where the first import picked its file.
  expect(
    shell.dialogs.shown.map((dialog) => (dialog as { defaultPath?: string }).defaultPath),
  ).toEqual([recordings, recordings, recordings, documents]);
});

test('the launch bar that chooses a video is not replaced meanwhile', async () => {
  const { shell, windows, page } = start();
  windows.ensureHudWindow();
  const bar = windows.getHudWindow() as FakeWindow;
  // An answer given as a function runs while the dialog is open, which lets the test ask for the
  // main window at just that moment.
  shell.dialogs.willAnswer(() => {
    windows.showMainWindow();
    return '/film.mp4';
  });
  await page(bar).request('open-video-file-picker', { includeProjects: true });
  // Had the bar been replaced, the page that waits for the reply would be gone.
  expect(bar.isDestroyed()).toBe(false);
});

test('a project is loaded only for those who asked for projects', async () => {
  const { page: newPage, shell, loadProjectFromPath } = start();
  const page = newPage();
  const path = '/projects/film.quillary';
  // One answer for each of the two requests below, with the same path, so only the options make
  // the difference.
  shell.dialogs.willAnswer(path, path);
  // Without includeProjects even a project file is treated as media, and the loader isn't called.
  expect(await page.request('open-video-file-picker')).toMatchObject({ kind: 'media' });
  expect(await page.request('open-video-file-picker', { includeProjects: true })).toEqual({
    success: true,
    kind: 'project',
    path,
    project: { version: 1 },
  });
  expect(loadProjectFromPath).toHaveBeenCalledOnce();
});

test('a file that was dropped into the page opens like a picked one', async () => {
  const { page: newPage, windows } = start();
  const editor = windows.openEditorWindow() as FakeWindow;
  const page = newPage(editor);
  // With nothing dropped the reply is the same as for a dismissed dialog.
  expect(await page.request('open-dropped-file')).toEqual({ success: false, canceled: true });
  // The page sends no path with its request; the dropped file is taken from the page object of its
  // window.
  editor.page.droppedFile = '/projects/film.quillary';
  // A drop can open projects without asking for them through an option.
  expect(await page.request('open-dropped-file')).toMatchObject({
    kind: 'project',
    path: '/projects/film.quillary',
  });
});

test('an image is chosen among those that are taken, and may be read', async () => {
  const { page: newPage, shell, approvedMedia } = start();
  const page = newPage();
  const path = join(shell.app.getFolder('documents'), 'logo.png');
  await writeFile(path, '');
  shell.dialogs.willAnswer(path);
  const options = { title: 'Upload Image', extensions: ['png', 'gif'] };
  expect(await page.request('open-image-picker', options)).toEqual({ success: true, path });
  // Picking the image is what approves it; nothing else in this test does.
  expect(approvedMedia.isApprovedMediaPath(path)).toBe(true);
  // The name of the filter is built from the extensions, and a second filter for all files follows
  // it.
  expect(shell.dialogs.shown[0]).toMatchObject({
    title: 'Upload Image',
    filters: [{ name: 'PNG, GIF', extensions: ['png', 'gif'] }, { extensions: ['*'] }],
  });
});

// Each picker gets two dialogs: null stands for a dismissed one and gives canceled, while a
// rejected one gives an error text. A page can therefore stay quiet about the first and report the
// second.
test.each([
  'open-video-file-picker',
  'open-audio-file-picker',
  'open-whisper-executable-picker',
  'open-whisper-model-picker',
] as const)('%s tells a dismissed dialog from a failed one', async (channel) => {
  // Silences a single call, as just one of the two requests fails.
  vi.spyOn(console, 'error').mockReturnValueOnce();
  const { page: newPage, shell } = start();
  const page = newPage();
  shell.dialogs.willAnswer(null, () => Promise.reject(new Error('No dialog program')));
  expect(await page.request(channel)).toEqual({ success: false, canceled: true });
  expect(await page.request(channel)).toMatchObject({
    success: false,
    error: 'Error: No dialog program',
  });
});
