/*
 * Tests the saving of finished exports through the channels a page uses, with real files on disk
 * and scripted answers to dialogs. The start helper streams a tiny film into a temp file and
 * closes it, so a test begins where an export is complete but not yet saved. Tests then finalize
 * that temp file, or send bytes directly, and look at the answer, the dialogs shown and what the
 * folders hold. A successful finalize uses the temp file up, while a failed or canceled one leaves
 * it for another try.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { FinalizeExportPayload } from '../../bridge/records/nativeExport';
import { createTestContext } from '../testContext';
import { registerNativeExportIpc } from './registerNativeExportIpc';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

// Failed saves log to the console by design, and many tests provoke them, so the log is silenced
// before each test.
beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
});

const bytes = (text: string) => new TextEncoder().encode(text);

/**
 * With this variable set, finalize accepts an outputPath in any folder. Tests that pass an empty
 * env instead see how a page is refused when a user could be asked.
 */
const unattended = { QUILLARY_SMOKE_EXPORT: '1' };

/**
 * The stream must be closed before finalize is called, as the tests do here by awaiting open,
 * write and close in turn. The temp file then holds the three bytes of "new", which tells it apart
 * from the "old" files that tests put in its way.
 */
async function start(env: Record<string, string> = unattended) {
  const context = createTestContext({ env });
  const programs = { resolveFfmpegPath: () => 'ffmpeg', resolveFfprobePath: () => 'ffprobe' };
  registerNativeExportIpc(context, programs);
  const page = context.page();
  const { streamId = '', tempPath = '' } = await page.request('export-stream-open');
  await page.request('export-stream-write', streamId, 0, bytes('new'));
  await page.request('export-stream-close', streamId);
  const folder = context.shell.app.getFolder('downloads');
  const finalize = (outputPath: string | null, more: Partial<FinalizeExportPayload> = {}) =>
    page.request('finalize-exported-video', {
      tempPath,
      fileName: 'export-1.mp4',
      outputPath,
      ...more,
    });
  return { ...context, page, tempPath, folder, finalize };
}

test('a finished export goes where the user chooses, once', async () => {
  const { shell, page, folder, tempPath, finalize, approvedMedia, directories } = await start();
  // Answers are used up in order, one for each dialog: null dismisses the first, the path answers
  // the second.
  shell.dialogs.willAnswer(null, join(folder, 'film.mp4'));
  const canceled = { success: false, canceled: true, message: 'Export canceled' };
  expect(await finalize(null)).toEqual(canceled);
  const path = join(folder, 'film.mp4');
  // Works with the same temp file because the dismissed dialog left it in place and registered.
  expect(await finalize(null)).toEqual({
    success: true,
    canceled: false,
    path,
    message: 'Video exported successfully',
  });
  expect(readFileSync(path, 'utf8')).toBe('new');
  expect(shell.dialogs.shown[0]).toEqual({
    dialog: 'save-file',
    title: 'Save Exported Video',
    defaultPath: join(folder, 'export-1.mp4'),
    filters: [{ name: 'MP4 Video', extensions: ['mp4'] }],
    parent: page.window,
    isUnexpected: true,
  });
  expect(approvedMedia.isApprovedMediaPath(path)).toBe(true);
  // The folder is empty, so neither the film nor a folder made for it stays behind.
  expect(readdirSync(directories.lastingTemp)).toEqual([]);
  // The move ended the registration, so the request is refused before its destination is
  // considered.
  expect(await finalize(path)).toEqual({
    success: false,
    error: 'Temp path is not an app-managed export temp',
  });
  expect(existsSync(tempPath)).toBe(false);
});

// The slash goes, the colon becomes a dot, and since "July August, 08.15.mp4" is taken, " (2)" is
// added before the extension. The dialog is dismissed because only its suggestion matters here.
test('the suggested name suits every disk and is no other film’s', async () => {
  const { shell, folder, finalize } = await start({});
  const taken = 'July August, 08.15.mp4';
  writeFileSync(join(folder, taken), 'old');
  shell.dialogs.willAnswer(null);
  await finalize(null, { fileName: 'July / August, 08:15.mp4' });
  const defaultPath = join(folder, 'July August, 08.15 (2).mp4');
  expect(shell.dialogs.shown).toMatchObject([{ defaultPath }]);
});

test('a page names a destination only where nobody can be asked, and for copies that are sent', async () => {
  const { page, folder, finalize, directories } = await start({});
  const film = join(folder, 'film.mp4');
  writeFileSync(film, 'old');
  // Refused although the file could be replaced: a user is there to be asked. The refusal doesn't
  // cost the temp file, which the last line of this test still saves.
  expect(await finalize(film)).toMatchObject({ success: false });
  const write = (path: string) => page.request('write-exported-video-to-path', bytes('new'), path);
  expect(await write(film)).toMatchObject({ success: false });
  expect(readFileSync(film, 'utf8')).toBe('old');
  const copies = join(directories.userData, 'quillary-media/proxies');
  // This path comes out one level above the folder of copies, so it doesn't count as a copy.
  expect(await write(join(copies, '../film.mp4'))).toMatchObject({ success: false });
  expect(await finalize(join(copies, 'copy.mp4'))).toMatchObject({ success: true });
});

test('the old file stays until the new one is complete, also on another volume', async () => {
  const { finalize, folder, page } = await start();
  const volume = mkdtempSync('/dev/shm/quillary-test-');
  onTestFinished(() => rmSync(volume, { recursive: true }));
  // Guards the test itself: on one device a plain rename would do, and the way across volumes
  // would go untested.
  expect(statSync(volume).dev).not.toBe(statSync(folder).dev);
  const path = join(volume, 'film.mp4');
  // The mode forbids writing into the old file, yet both ways of saving have to put new content at
  // its path.
  writeFileSync(path, 'old', { mode: 0o444 });
  expect(await finalize(path)).toMatchObject({ success: true, path });
  expect(readFileSync(path, 'utf8')).toBe('new');
  expect(await page.request('write-exported-video-to-path', bytes('newer'), path)).toMatchObject({
    success: true,
  });
  expect(readFileSync(path, 'utf8')).toBe('newer');
  // A leftover partial copy would show up as a second name here.
  expect(readdirSync(volume)).toEqual(['film.mp4']);
});

test.each([
  ['a folder has that name', 'taken.mp4'],
  ['a file stands where its folder should be', 'file/film.mp4'],
])('an export that can’t be saved because %s can be saved elsewhere', async (_, place) => {
  const { finalize, folder } = await start();
  mkdirSync(join(folder, 'taken.mp4'));
  // A plain file, so "file/film.mp4" asks for a folder where none can be made.
  writeFileSync(join(folder, 'file'), '');
  expect(await finalize(join(folder, place))).toMatchObject({
    success: false,
    canceled: false,
    message: 'Failed to save exported video',
    error: expect.any(String),
  });
  // Neither failure left a partial film or changed what stood there.
  expect(readdirSync(folder)).toEqual(['file', 'taken.mp4']);
  // Two things at once: the temp file survived the failure, and a destination folder that doesn't
  // exist yet is created.
  expect(await finalize(join(folder, 'new', 'film.mp4'))).toMatchObject({ success: true });
});

test('a typed name gets its extension, and nothing is replaced without asking', async () => {
  const { shell, page, folder } = await start();
  const path = join(folder, 'film.gif');
  const save = () => page.request('save-exported-video', bytes('gif'), 'export-1.GIF');
  // The first save takes one answer and "film" becomes "film.gif". The second types "film" again,
  // which now leads to an existing file, so a message box follows and "Cancel" answers it. That
  // makes three dialogs for two saves.
  shell.dialogs.willAnswer(join(folder, 'film'), join(folder, 'film'), 'Cancel');
  expect(await save()).toMatchObject({ success: true, path });
  expect(await save()).toMatchObject({ success: false, canceled: true });
  expect(shell.dialogs.shown).toMatchObject([
    { title: 'Save Exported GIF', filters: [{ extensions: ['gif'] }] },
    { title: 'Save Exported GIF' },
    { dialog: 'message', message: expect.stringContaining('film.gif') },
  ]);
});

test('caption files stand beside the video and hold what its captions say', async () => {
  const { finalize, folder } = await start();
  // The start of -5 is raised to 0 and the end of 999.6 rounds to 1000, one second. The cue
  // without length and the one with blank text are dropped, and numbering runs on without gaps.
  // 3,723,004 ms are 1 h, 2 min and 3.004 s; 360,000,000 ms are 100 h, so hours may take three
  // digits. The blank line inside the third text must go, because a blank line ends a cue in both
  // formats.
  const cues = [
    { startMs: -5, endMs: 999.6, text: 'Hello' },
    { startMs: 5, endMs: 5, text: 'no length' },
    { startMs: 1500, endMs: 3_723_004, text: ' A <b> & B\r\n \r\nC --> D ' },
    { startMs: 5, endMs: 6, text: ' \n ' },
    { startMs: 360_000_000, endMs: 360_000_001, text: '{name}: C:\\New' },
  ];
  await finalize(join(folder, 'my.film.mp4'), { captionSidecar: { format: 'both', cues } });
  const read = (extension: string) => readFileSync(join(folder, `my.film.${extension}`), 'utf8');
  // Many players take tags, braces and "\N" in srt files for formatting. An invisible word joiner
  // breaks up the tag and the backslash sequence, and look-alike brackets stand in for the braces.
  // The vtt text escapes its special characters instead and keeps the braces.
  expect(read('srt')).toBe(`1
00:00:00,000 --> 00:00:01,000
Hello

2
00:00:01,500 --> 01:02:03,004
A <\u2060b> & B
C --> D

3
100:00:00,000 --> 100:00:00,001
\u2774name\u2775: C:\\\u2060New`);
  expect(read('vtt')).toBe(`WEBVTT

00:00:00.000 --> 00:00:01.000
Hello

00:00:01.500 --> 01:02:03.004
A &lt;b&gt; &amp; B
C --&gt; D

100:00:00.000 --> 100:00:00.001
{name}: C:\\\u2060New`);
});

test('captions that can’t be written cost no video', async () => {
  const { finalize, folder } = await start();
  // A folder under the captions' name makes writing them fail, while the film's own path is free.
  mkdirSync(join(folder, 'film.vtt'));
  const cues = [{ startMs: 0, endMs: 1, text: 'a' }];
  expect(
    await finalize(join(folder, 'film.mp4'), { captionSidecar: { format: 'vtt', cues } }),
  ).toMatchObject({
    success: true,
    message: 'Video exported successfully Captions could not be saved alongside the video.',
    lacksCaptions: true,
  });
  expect(readdirSync(folder).map((name) => basename(name))).toEqual(['film.mp4', 'film.vtt']);
});

test('no export replaces what the edit reads from, whatever it is called', async () => {
  const { shell, finalize, folder } = await start();
  const take = join(folder, 'take.mp4');
  const link = join(folder, 'link.mp4');
  writeFileSync(take, 'footage');
  symlinkSync(take, link);
  // The source arrives as a file URL and the destination as a symbolic link, so comparing the
  // strings would miss that both mean the same footage.
  const sourcePaths = [pathToFileURL(take).href];
  expect(await finalize(link, { sourcePaths })).toMatchObject({ success: false });
  const film = join(folder, 'film.mp4');
  // The user picks the footage, confirms the warning, and is asked again. The second dialog in the
  // list is therefore that warning.
  shell.dialogs.willAnswer(take, 'OK', film);
  expect(await finalize(null, { sourcePaths })).toMatchObject({ success: true, path: film });
  expect(shell.dialogs.shown[1]).toMatchObject({ message: expect.stringContaining('take.mp4') });
  expect(readFileSync(take, 'utf8')).toBe('footage');
});

test('captions that somebody made stay, unless they may be replaced', async () => {
  const cues = [{ startMs: 0, endMs: 1000, text: 'new' }];
  const captionSidecar = { format: 'srt' as const, cues };
  // Without answers the path is named in advance and nobody can be asked about the captions. With
  // answers the first dialog gets the path and the next one the reply about "talk.srt". Each call
  // starts afresh, since a temp file can be saved just once.
  const exportBeside = async (...answers: string[]) => {
    const { shell, finalize, folder } = await start();
    const read = (name: string) => readFileSync(join(folder, name), 'utf8');
    writeFileSync(join(folder, 'talk.srt'), 'by hand');
    const path = join(folder, 'talk.mp4');
    if (answers.length > 0) shell.dialogs.willAnswer(path, ...answers);
    await finalize(answers.length > 0 ? null : path, { captionSidecar });
    return { read };
  };
  for (const { read } of [await exportBeside(), await exportBeside('Keep Both')]) {
    expect(read('talk.srt')).toBe('by hand');
    expect(read('talk.quillary.srt')).toContain('new');
  }
  expect((await exportBeside('Replace')).read('talk.srt')).toContain('new');
});

test('a second export replaces the captions of the first, however long that waited to be saved', async () => {
  const { page, finalize, folder, tempPath } = await start();
  const captionsOf = (text: string) => ({
    format: 'srt' as const,
    cues: [{ startMs: 0, endMs: 1000, text }],
  });
  const path = join(folder, 'talk.mp4');
  // utimes takes seconds, hence the division; the film then looks as if it had waited an hour for
  // its dialog.
  const anHourAgo = Date.now() / 1000 - 3600;
  utimesSync(tempPath, anHourAgo, anHourAgo);
  await finalize(path, { captionSidecar: captionsOf('first') });
  await page.request('write-exported-video-to-path', bytes('film'), path, captionsOf('second'));
  // If the first captions were taken for somebody's own work, the second export would leave them
  // and write a third file beside them.
  expect(readdirSync(folder)).toEqual(['talk.mp4', 'talk.srt']);
  expect(readFileSync(join(folder, 'talk.srt'), 'utf8')).toContain('second');
});
