/*
 * Tests the file pickers from the page's side: each test queues answers for the dialogs, sends a
 * request and compares the reply, the dialog's options and the paths approved for reading.
 */
import { symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createTestContext } from '../testContext';
import { createChosenCaptionTools } from './chosenCaptionTools';
import { registerFilePickerIpc } from './registerFilePickerIpc';

/**
 * Each test gets a context of its own. Loading a project is a mock, so project paths needn't exist
 * on the disk; the ending alone makes a path a project.
 */
function start() {
  const context = createTestContext();
  const loadProjectFromPath = vi.fn(async (path: string) => ({
    success: true as const,
    path,
    project: { version: 1 },
  }));
  const projects = {
    isProjectFilePath: (path: string) => path.endsWith('.quillary'),
    loadProjectFromPath,
  };
  registerFilePickerIpc(context, projects, createChosenCaptionTools(context));
  return { ...context, page: context.page(), loadProjectFromPath };
}

test('a picked video may be played from then on and leaves the open project alone', async () => {
  const { page, shell, approvedMedia, activeMedia, recordingsFolder } = start();
  activeMedia.currentProjectPath = '/projects/open.quillary';
  const film = join(shell.app.getFolder('documents'), 'film.mp4');
  // The link's ending is in capitals, yet the expected `extension` is "mp4", while `path` stays as
  // it was picked.
  const link = join(shell.app.getFolder('documents'), 'link.MP4');
  await writeFile(film, '');
  await symlink(film, link);
  // Answers are taken in order: the first request gets the link, the second a dismissed dialog.
  shell.dialogs.willAnswer(link, null);
  expect(await page.request('open-video-file-picker')).toEqual({
    success: true,
    kind: 'media',
    path: link,
    extension: 'mp4',
  });
  // Approval is checked for the file behind the link, not for the link that the page was given.
  expect(approvedMedia.isApprovedMediaPath(film)).toBe(true);
  expect(activeMedia.currentProjectPath).toBe('/projects/open.quillary');
  expect(shell.dialogs.shown[0]).toMatchObject({
    title: 'Select Video File',
    defaultPath: await recordingsFolder.resolveRecordingsDirectory(),
  });
  await page.request('open-video-file-picker');
  // The second dialog opens where the last file was picked, no longer in the recordings folder.
  expect(shell.dialogs.shown[1]).toMatchObject({ defaultPath: shell.app.getFolder('documents') });
});

test('a project is loaded only for those who asked for projects', async () => {
  const { page, shell, loadProjectFromPath } = start();
  const path = '/projects/film.quillary';
  // The same path is picked twice, so only `includeProjects` can explain the two different
  // replies.
  shell.dialogs.willAnswer(path, path);
  expect(await page.request('open-video-file-picker')).toMatchObject({ kind: 'media' });
  expect(await page.request('open-video-file-picker', { includeProjects: true })).toEqual({
    success: true,
    kind: 'project',
    path,
    project: { version: 1 },
  });
  // One call for two requests shows that the first never loaded the project.
  expect(loadProjectFromPath).toHaveBeenCalledOnce();
});

test('an image is chosen among those that are taken, and may be read', async () => {
  const { page, shell, approvedMedia } = start();
  const path = join(shell.app.getFolder('documents'), 'logo.png');
  await writeFile(path, '');
  shell.dialogs.willAnswer(path);
  const options = { title: 'Upload Image', extensions: ['png', 'gif'] };
  expect(await page.request('open-image-picker', options)).toEqual({ success: true, path });
  expect(approvedMedia.isApprovedMediaPath(path)).toBe(true);
  // The filter's name is built from the extensions asked for, and a second filter lets the user
  // see all files.
  expect(shell.dialogs.shown[0]).toMatchObject({
    title: 'Upload Image',
    filters: [{ name: 'PNG, GIF', extensions: ['png', 'gif'] }, { extensions: ['*'] }],
  });
});

test.each([
  'open-video-file-picker',
  'open-audio-file-picker',
  'open-whisper-executable-picker',
  'open-whisper-model-picker',
] as const)('%s tells a dismissed dialog from a failed one', async (channel) => {
  // Silences a single message, for the request that fails; any further error would still be
  // printed.
  vi.spyOn(console, 'error').mockReturnValueOnce();
  const { page, shell } = start();
  // A function in place of a path lets the dialog itself fail.
  shell.dialogs.willAnswer(null, () => Promise.reject(new Error('No dialog program')));
  expect(await page.request(channel)).toEqual({ success: false, canceled: true });
  expect(await page.request(channel)).toMatchObject({
    success: false,
    error: 'Error: No dialog program',
  });
});
