/*
 * Tests the saving, opening, renaming and listing of projects by sending requests from a page, as
 * the editor would, and then looking at the real files, the recent list and the approved media.
 * `start` prepares folders, a film and helpers, and `startInHome` a program whose project has its
 * media spread over a home. Answers to dialogs are queued before the request that shows them, and
 * are used up in that order. Several tests change files directly between two requests, to act as
 * another program, another computer or a lost disk. The order of such steps is what they test, so
 * it can't be rearranged freely.
 */
import { once } from 'node:events';
import {
  access,
  cp,
  link,
  lstat,
  mkdir,
  open,
  readdir,
  readFile,
  rename,
  rm,
  symlink,
  truncate,
  utimes,
  writeFile,
} from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { neededMarkPath, recordingSessionSidecarPath } from '../ground/recordingFiles';
import { createTestContext } from '../testContext';
import { isSameProjectPath, sanitizeProjectName } from './projectPaths';
import { collectProjectMediaReferences } from './recordingReferences';
import { registerProjectFileIpc } from './registerProjectFileIpc';

/**
 * The bytes are the word “picture” and no real image, so that a written preview can be read back
 * and compared as text.
 */
const png = `data:image/png;base64,${Buffer.from('picture').toString('base64')}`;

/**
 * The projects folder is made here because some tests list or write in it before any save could
 * have made it. What is returned includes the whole context, so a test can also pass it to
 * functions that take one.
 */
async function start() {
  const context = createTestContext();
  registerProjectFileIpc(context);
  const recordings = context.directories.defaultRecordings;
  const projects = join(recordings, 'Projects');
  await mkdir(projects, { recursive: true });
  // Text is written as it is and anything else as JSON. So `'{'` gives a damaged project and `''`
  // an empty file, while an object gives a whole one.
  const write = async (path: string, content: unknown) => {
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, typeof content === 'string' ? content : JSON.stringify(content));
    return path;
  };
  // The film must exist, as opening a project checks for its video. Its content is just a word,
  // which is enough to tell films apart.
  const video = await write(join(recordings, 'film.webm'), 'film');
  return {
    ...context,
    page: context.page(),
    recordings,
    projects,
    video,
    write,
    // The least that counts as a project: a number as version, a video path and an editor object.
    // It has no id unless `fields` brings one, so two of these are compared by their video.
    // `fields` comes last and can replace any of the defaults.
    project: (fields: object = {}) => ({ version: 2, videoPath: video, editor: {}, ...fields }),
    inProjects: (name: string) => join(projects, name),
    // Read from the disk and not by a request, since listing projects rewrites this file.
    recent: async () =>
      JSON.parse(await readFile(join(context.directories.userData, 'recent-projects.json'), 'utf8'))
        .paths,
  };
}

const readJson = async (path: string) => JSON.parse(await readFile(path, 'utf8'));
/** As the editor saved it. */
const readProject = async (path: string) => {
  // A save adds `savedIn`, the folder that the project was saved in, which the editor didn't send.
  // Without it the rest can be compared with what was sent.
  const { savedIn: _, ...project } = await readJson(path);
  return project;
};
/**
 * `access` follows links, so a link that leads nowhere counts as not there.
 */
const exists = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  );

// Many tests provoke failures that are logged, which would clutter the output.
beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
});
// Also undoes the spy on the `chmod` of file handles, which sits on a shared prototype and would
// reach into later tests.
afterEach(() => {
  vi.restoreAllMocks();
});

test('a first save asks for a place, and the next ones go there with the same id', async () => {
  const { page, shell, projects, project, inProjects, activeMedia, recent } = await start();
  const path = inProjects('My film.quillary');
  shell.dialogs.willAnswer(path);
  // The null says that there is no path yet, so the dialog is shown. Its suggestion is the cleaned
  // name: “ My: film ” loses its colon and outer spaces.
  const first = await page.request('save-project-file', project(), ' My: film ', null, png);
  // The id isn't known beforehand, but a random UUID has 36 characters.
  expect(first).toMatchObject({ success: true, path, projectId: expect.stringMatching(/.{36}/) });
  expect(shell.dialogs.shown).toMatchObject([
    { title: 'Save Quillary Project', defaultPath: join(projects, 'My film.quillary') },
  ]);
  expect(activeMedia.currentProjectPath).toBe(path);
  expect(await recent()).toEqual([path]);

  const saved = await readJson(path);
  expect(saved.projectId).toBe(first.projectId);
  const next = { ...saved, editor: { padding: 3 } };
  // No picture is passed here, which is not the same as null: the preview of the first save stays.
  expect(await page.request('save-project-file', next, null, path)).toMatchObject(first);
  expect(await readJson(path)).toEqual(next);
  // The backup is one save behind the project: it still lacks the padding.
  expect(await readJson(`${path}.bak`)).toEqual(saved);
  expect(await readFile(`${path}.preview.png`, 'utf8')).toBe('picture');
  // A null as picture deletes the preview. The project itself is the same as before, so its backup
  // must not be replaced by a second copy of the newest version.
  await page.request('save-project-file', next, null, path, null);
  // A save that changes nothing doesn't cost the version before.
  expect(await readJson(`${path}.bak`)).toEqual(saved);
  expect(await exists(`${path}.preview.png`)).toBe(false);
});

test('what lies as a link beside a project or film is replaced, and leads to no other file', async () => {
  const { page, directories, write, project, video, inProjects } = await start();
  // The three links below lead here. Writing through one of them would overwrite this text, which
  // is checked once at the end for all of them.
  const own = await write(join(directories.temp, 'own.txt'), 'years of work');
  const path = await write(inProjects('gift.quillary'), project());
  // One link lies where the preview of the project belongs, the other where the details of the
  // film's recording session are written.
  for (const beside of [`${path}.preview.png`, recordingSessionSidecarPath(video)]) {
    await symlink(own, beside);
  }
  await page.request('save-project-file', project({ editor: { padding: 3 } }), null, path, png);
  expect(await readFile(`${path}.preview.png`, 'utf8')).toBe('picture');
  // The same for a name that has no project yet: here the link is there before the first save.
  await symlink(own, inProjects('new.quillary.preview.png'));
  await page.request('save-project-file-named', project(), 'new');
  expect(await readFile(inProjects('new.quillary.preview.png'), 'utf8')).toBe('picture');
  const webcamPath = await write(`${video}-webcam.webm`, 'film');
  // Setting a session with a webcam writes the file beside the film, so the second link is put to
  // the test only now.
  await page.request('set-current-recording-session', { videoPath: video, webcamPath });
  expect((await readJson(recordingSessionSidecarPath(video))).webcamFileName).toMatch(/webcam/);
  expect(await readFile(own, 'utf8')).toBe('years of work');
});

/** The home lies in a folder of this name: each of the path's folders may be the one that was moved. */
const homeFolder = tmpdir().split('/')[1]!;
/**
 * A folder `tmp` takes four bytes with its slash, so 4000 bytes give 1000 folders and 16,000 give
 * 4000. As each has the name of a folder above the home, each is a possible move, and the places
 * to look at grow with the depth.
 */
const deepPath = (bytes: number) =>
  `/x/${`${homeFolder}/`.repeat(bytes / (homeFolder.length + 1))}film.mp4`;
test.each([
  ['a zero character in a path', '{"version":2,"videoPath":"/a\\u0000b/film.mp4","editor":{}}'],
  ['too long a path', `{"version":2,"videoPath":"${deepPath(16_000)}","editor":{}}`],
  ['a path of a thousand folders', `{"version":2,"videoPath":"${deepPath(4000)}","editor":{}}`],
  [
    'lists within lists',
    `{"version":2,"videoPath":"/film.mp4","editor":{"audioRegions":${'['.repeat(9999)}${']'.repeat(9999)}}}`,
  ],
])('a stranger’s project with %s hides no other one, and keeps no recordings', async (_, odd) => {
  const context = await start();
  const { page, inProjects, project, write, recordings } = context;
  const videoPath = await write(join(recordings, 'recording-1.webm'), 'film');
  await write(inProjects('own.quillary'), project({ videoPath }));
  await write(inProjects('odd.quillary'), odd);
  const { entries } = await page.request('list-project-files');
  // The odd project is still listed: failing to find its film must not end the whole listing.
  expect(entries.map(({ name }) => name).sort()).toEqual(['odd', 'own']);
  // `isComplete` must stay true. The odd project counts as read and names no recording here, and
  // the one of the other project is still found to be needed.
  expect(await collectProjectMediaReferences(context)).toEqual({
    needed: new Set(['recording-1.webm']),
    isComplete: true,
  });
});

test('the recording of a saved project is marked as needed, also for one that lies elsewhere', async () => {
  const { page, shell, recordings, directories, write, project } = await start();
  const videoPath = await write(join(recordings, 'recording-1.webm'), 'film');
  // The project goes outside the recordings folder, where a search through the projects folder
  // wouldn't meet it. The mark beside the recording says that it is needed all the same.
  shell.dialogs.willAnswer(join(directories.temp, 'film.quillary'));
  await page.request('save-project-file', project({ videoPath }));
  expect(await exists(neededMarkPath(videoPath))).toBe(true);
});

test('a typed name without an extension becomes a project, and replaces one only when asked', async () => {
  const { page, shell, project, inProjects, write } = await start();
  // The user typed no extension, and the project gets it after the dialog has closed.
  shell.dialogs.willAnswer(inProjects('film'));
  const path = inProjects('film.quillary');
  expect(await page.request('save-project-file', project())).toMatchObject({ path });

  await write(path, 'another project');
  // The dialog was answered with `film`, but the file in the way is `film.quillary`. So a question
  // of its own follows, which takes the second answer.
  shell.dialogs.willAnswer(inProjects('film'), 'Cancel');
  expect(await page.request('save-project-file', project())).toMatchObject({ canceled: true });
  expect(await readFile(path, 'utf8')).toBe('another project');
});

test('a page can only save where the user has put the project', async () => {
  const { page, activeMedia, directories, project, write } = await start();
  // Lies beside neither the recordings nor the projects, and was chosen in no dialog.
  const outside = await write(join(directories.temp, 'film.quillary'), 'old');
  expect(await page.request('save-project-file', project(), null, outside)).toEqual({
    success: false,
    message: 'Project path is no longer trusted. Use Save As to choose a project file.',
  });
  expect(await readFile(outside, 'utf8')).toBe('old');
  // Being the current project is enough: the same request that was refused above now goes through.
  activeMedia.currentProjectPath = outside;
  expect(await page.request('save-project-file', project(), null, outside)).toMatchObject({
    success: true,
  });
});

test('a save that ends after another project was opened leaves that one current', async () => {
  const { page, inProjects, project, write, activeMedia } = await start();
  const first = await write(inProjects('first.quillary'), project({ projectId: 'first' }));
  const second = await write(inProjects('second.quillary'), project({ projectId: 'second' }));
  // The second project becomes current before the save of the first one is asked for, as when an
  // editor saves once more while it closes.
  await page.request('open-project-file-at-path', second);
  const edited = project({ projectId: 'first', editor: { padding: 1 } });
  await page.request('save-project-file', edited, null, first);
  // The save still has to reach its file: only what is current stays untouched by it.
  expect(await readProject(first)).toEqual(edited);
  expect(activeMedia.currentProjectPath).toBe(second);
});

test('a version that came from elsewhere outlives the next save, and a rename', async () => {
  const { page, inProjects, project, write } = await start();
  const path = await write(inProjects('film.quillary'), project({ projectId: 'film' }));
  // Opening notes the version that was read. This is why the first save below finds nothing
  // foreign in its way and reports no `otherVersion`.
  await page.request('open-project-file-at-path', path);
  const edited = project({ projectId: 'film', editor: { padding: 1 } });
  expect(await page.request('save-project-file', edited, null, path)).not.toHaveProperty(
    'otherVersion',
  );
  const synced = project({ projectId: 'film', editor: { padding: 2 } });
  // Written past the program, as a sync service would do it: the file no longer holds what the
  // last save left there.
  await write(path, synced);
  const kept = inProjects('film (other version).quillary');
  expect(await page.request('save-project-file', edited, null, path)).toMatchObject({
    success: true,
    otherVersion: kept,
  });
  // The kept file is exactly what was written above, so it is compared whole. The project comes
  // from a save and is read without its `savedIn`.
  expect(await readJson(kept)).toEqual(synced);
  expect(await readProject(path)).toEqual(edited);

  // A rename normally deletes the old file. Here that holds a version which this program has
  // neither read nor written, so it must stay.
  await write(path, synced);
  await page.request('save-project-file-named', edited, 'Renamed', null, 'rename');
  expect(await readJson(path)).toEqual(synced);
});

test('a version from elsewhere outlives the next save, also when its project was chosen once more', async () => {
  const { page, windows, inProjects, project, write } = await start();
  const path = await write(inProjects('film.quillary'), project({ projectId: 'film' }));
  await page.request('open-project-file-at-path', path);
  // With an editor open on this project, choosing it again doesn't note the new version of the
  // file. Otherwise the save below would take that for its own and replace it unkept.
  windows.openEditorWindow();
  await write(path, project({ projectId: 'film', editor: { padding: 2 } }));
  // The editor has it open and goes on with its own version.
  await page.request('open-project-file-at-path', path);
  expect(
    await page.request('save-project-file', project({ projectId: 'film' }), null, path),
  ).toMatchObject({ otherVersion: inProjects('film (other version).quillary') });
});

test('what could not be opened again does not replace a saved project', async () => {
  const { page, inProjects, write } = await start();
  const path = await write(inProjects('film.quillary'), 'old');
  // Has neither a video path nor an editor object, so it is no project that could be loaded. The
  // save fails before the old file is touched.
  const reply = await page.request('save-project-file', { version: 2 }, null, path);
  expect(reply).toMatchObject({ success: false, message: 'Failed to save project file' });
  expect(await readFile(path, 'utf8')).toBe('old');
});

test('saves of one project that overlap end with the one that came last', async () => {
  const { page, inProjects, project } = await start();
  const path = inProjects('film.quillary');
  // All twelve start without waiting for each other, with `n` from 0 to 11.
  const saves = Array.from({ length: 12 }, (_, n) =>
    page.request('save-project-file', project({ editor: { n } }), null, path),
  );
  await Promise.all(saves);
  expect((await readJson(path)).editor).toEqual({ n: 11 });
  // The backup with `n` 10 shows that the saves ran one after another: the last one found the
  // result of the one before it.
  expect((await readJson(`${path}.bak`)).editor).toEqual({ n: 10 });
  // No temporary file may be left behind by any of the twelve saves.
  expect((await readdir(dirname(path))).sort()).toEqual(['film.quillary', 'film.quillary.bak']);
});

test('a save tidies up after a program that was killed long ago, and no other', async () => {
  const { page, inProjects, project, write } = await start();
  // Both files have the form of name that a save gives its temporary files, and differ in the last
  // digit alone. So only their age can tell them apart.
  const name = (end: string) => `.quillary-project-7-00000000-0000-0000-0000-00000000000${end}.tmp`;
  const abandoned = await write(inProjects(name('1')), 'half');
  // Sets the file's times to one second after the start of 1970, far older than a save that is
  // still running could be.
  await utimes(abandoned, 1, 1);
  const running = await write(inProjects(name('2')), 'half');
  await page.request('save-project-file', project(), null, inProjects('film.quillary'));
  // The save doesn't wait for the tidying, which may end after the reply. Hence the repeated look.
  await vi.waitFor(async () => expect(await exists(abandoned)).toBe(false));
  // Just written, so it may belong to another program that is saving right now.
  expect(await exists(running)).toBe(true);
});

test('renaming moves the project with its picture and forgets the old name', async () => {
  const { page, activeMedia, inProjects, project, recent } = await start();
  const [old, renamed] = [inProjects('old.quillary'), inProjects('new.quillary')];
  const mine = project({ projectId: 'mine' });
  await page.request('save-project-file', mine, null, old, png);
  // A save without a picture leaves the preview where it is, so there is one to move along.
  await page.request('save-project-file', mine, null, old);
  // No mode is given, which means a rename, and no picture, so the one of the old name has to be
  // taken over.
  expect(await page.request('save-project-file-named', mine, 'new')).toMatchObject({
    success: true,
    path: renamed,
    projectId: 'mine',
  });
  // Lists the whole folder, so that nothing of the old name can be left unnoticed, be it the
  // project, its preview or a backup.
  expect((await readdir(dirname(old))).sort()).toEqual([
    'new.quillary',
    'new.quillary.preview.png',
  ]);
  expect(activeMedia.currentProjectPath).toBe(renamed);
  expect(await recent()).toEqual([renamed]);
});

// Each row gives what lies in the old file and what the page saves. In the first the ids differ.
// In the second neither has an id, so the videos decide: `/other.webm` against the film of
// `start`.
test.each([
  ['another id', { projectId: 'theirs' }, { projectId: 'mine' }],
  ['another video and no id', { videoPath: '/other.webm' }, {}],
])('renaming never deletes a file that has become a project with %s', async (_, theirs, mine) => {
  const { page, activeMedia, inProjects, project, write } = await start();
  const old = await write(inProjects('old.quillary'), project(theirs));
  // Makes the foreign file the one that the rename comes from, and so the one that it would
  // delete.
  activeMedia.currentProjectPath = old;
  expect(await page.request('save-project-file-named', project(mine), 'new')).toMatchObject({
    success: true,
  });
  expect(await readJson(old)).toEqual(project(theirs));
});

test('a project has its new name although its old file can’t be deleted and its picture not written', async () => {
  const { page, activeMedia, inProjects, project, write } = await start();
  const mine = project({ projectId: 'mine' });
  const file = await open(await write(inProjects('old.quillary'), mine));
  // The handle must stay open until the end, because the path below exists only as long as it
  // does.
  onTestFinished(() => file.close());
  // Nothing can be deleted there, as on a disk that is read-only.
  activeMedia.currentProjectPath = `/proc/self/fd/${file.fd}`;
  const renamed = inProjects('new.quillary');
  // A folder in the place of the picture makes writing that fail, while the project beside it can
  // be written.
  await mkdir(`${renamed}.preview.png`);
  // Both failures concern what comes with a rename, not the project itself, so the reply must
  // still be a success with the new path.
  expect(await page.request('save-project-file-named', mine, 'new', png)).toMatchObject({
    success: true,
    path: renamed,
  });
  expect(activeMedia.currentProjectPath).toBe(renamed);
  expect(await readJson(inProjects('old.quillary'))).toEqual(mine);
});

test('a copy is a project of its own, and no name takes the place of another project', async () => {
  const { page, inProjects, project, write } = await start();
  const mine = project({ projectId: 'mine' });
  await page.request('save-project-file', mine, null, inProjects('mine.quillary'));
  // A copy gets a new id. If it kept the old one, the two files would count as the same project,
  // and each could replace the other.
  const copy = await page.request('save-project-file-named', mine, 'copy', null, 'copy');
  expect(copy).toMatchObject({ success: true, projectId: expect.not.stringMatching('mine') });
  expect(await readProject(inProjects('mine.quillary'))).toEqual(mine);

  await write(inProjects('broken.quillary'), '{');
  // The three refusals have different causes: `mine` belongs to a project with another id,
  // `broken` can't be parsed and so can't be compared, and “ ..” has nothing left once it is
  // cleaned.
  for (const [name, message] of [
    ['mine', 'A different project already uses this name'],
    ['broken', 'Unable to verify project identity for the chosen name'],
    [' ..', 'Project name is required'],
  ] as const) {
    // The reply to the copy is sent as the project here. It carries the id of the copy, which is
    // what tells it from `mine`.
    const reply = await page.request('save-project-file-named', copy, name, null, 'copy');
    expect(reply).toEqual({ success: false, message });
  }
  // The typed extension isn't doubled, so this leads to the path of the copy. The id that was sent
  // is kept this time, although the mode is the one for copies.
  const own = await page.request('save-project-file-named', mine, 'copy.quillary', null, 'copy');
  expect(own).toMatchObject({ success: true, path: copy.path, projectId: 'mine' });
});

test('a copy that was made outside keeps its place, the project that was renamed there is found', async () => {
  const { page, inProjects, project, write } = await start();
  const mine = project({ projectId: 'mine' });
  await page.request('save-project-file', mine, null, inProjects('mine.quillary'));
  // Has the same id but other content, as when someone duplicates the file in a file manager. The
  // ids alone would call it the same project.
  const copy = await write(inProjects('copy.quillary'), { ...mine, editor: { padding: 3 } });
  expect(await page.request('save-project-file-named', mine, 'copy')).toEqual({
    success: false,
    message: 'A copy of this project already uses this name',
  });
  expect((await readJson(copy)).editor).toEqual({ padding: 3 });

  // With the old file gone, the one named `copy` can only be the project itself under a new name.
  // Saving there is then no loss of a second version.
  await rm(inProjects('mine.quillary'));
  expect(await page.request('save-project-file-named', mine, 'copy')).toMatchObject({
    success: true,
  });
});

test('a project that is reached by a link is saved where it lies', async () => {
  const { page, directories, inProjects, project, write } = await start();
  const path = inProjects('link.quillary');
  const file = await write(join(directories.temp, 'elsewhere', 'film.quillary'), project());
  // The library holds just the link, while the project lies in a folder of its own.
  await symlink(file, path);
  const next = project({ projectId: 'mine', editor: { padding: 3 } });
  // The reply names the path that was asked for, not the one behind the link, so the page goes on
  // with the name that it knows.
  expect(await page.request('save-project-file', next, null, path)).toMatchObject({ path });
  expect(await readProject(file)).toEqual(next);
  // Replacing the file in the usual way, by moving a new one over the path, would have turned the
  // link into a plain file.
  expect((await lstat(path)).isSymbolicLink()).toBe(true);
  // The folder of the file itself, not of the link. The places of media are worked out relative to
  // it, so the wrong folder would lead them astray.
  expect(await readJson(file)).toMatchObject({ savedIn: dirname(file) });
  // The backup lies beside the link, where the project was opened from.
  expect(await readJson(`${path}.bak`)).toEqual(project());
});

test('a save that fails says why, when the user can help it', async () => {
  const { page, project, projects } = await start();
  // The shorter one has room for the project, but not for its picture.
  for (const name of ['x'.repeat(300), 'x'.repeat(246)]) {
    // The extension takes 9 characters, so 246 of them become 255, the most that common file
    // systems allow. The preview adds 12 more and doesn't fit. With 300 characters even the
    // project is too long.
    const reply = await page.request('save-project-file-named', project(), name, png);
    expect(reply.message).toBe('Failed to save project file. The name is too long.');
  }
  // The shorter name could have been written as a project before its picture failed. Nothing of it
  // may remain after a reply that says the save has failed.
  expect(await readdir(projects)).toEqual([]);
});

test('a project can be saved again where the disk knows no permissions', async () => {
  const { page, project, video, inProjects } = await start();
  // The class of file handles isn't exported, so any open handle is used to get at its prototype.
  // The spy there applies to each handle opened later.
  const file = await open(video);
  onTestFinished(() => file.close());
  const refusal = Object.assign(new Error('EPERM: operation not permitted'), { code: 'EPERM' });
  vi.spyOn(Object.getPrototypeOf(file), 'chmod').mockRejectedValue(refusal);
  // The first round creates the file and the second one replaces it. The shared id makes both the
  // same project, so the name isn't refused as taken.
  for (const zoom of [1, 2]) {
    const changed = project({ projectId: 'one', editor: { zoom } });
    const reply = await page.request('save-project-file-named', changed, 'Film');
    expect(reply.success).toBe(true);
  }
  expect(await readJson(inProjects('Film.quillary'))).toMatchObject({ editor: { zoom: 2 } });
});

/** Takes away the disk of a folder: unplugged, or a server's that has gone. */
const waysToLose = {
  'isn’t there': async (disk: string) => {
    // The content is put aside and not deleted, so that it can be given back unchanged.
    await rename(disk, `${disk} elsewhere`);
    // As where disks are plugged in: nobody can make the folder anew.
    await writeFile(disk, '');
    return async () => {
      // The file in the disk's place must go first, since a folder can't be moved onto a file.
      await rm(disk);
      await rename(`${disk} elsewhere`, disk);
    };
  },
  'doesn’t answer': async (disk: string) => {
    // Lies beside the disk and not on it.
    const programs = `${disk} programs`;
    await mkdir(programs);
    // A program named `stat` that sleeps four seconds when its third argument begins with the path
    // of the disk, and otherwise ends at once with success. The files stay readable all the while,
    // so only code that asks by way of `stat` sees the disk as silent.
    const scout = `#!/bin/sh\ncase "$3" in "${disk}"*) exec sleep 4 ;; esac\n`;
    await writeFile(join(programs, 'stat'), scout, { mode: 0o755 });
    // Put first in the search path, it is found before the system's own `stat`.
    vi.stubEnv('PATH', `${programs}:${process.env.PATH}`);
    return async () => {
      vi.unstubAllEnvs();
      // As long as the program sleeps, so that whatever was asked before has ended when the disk
      // is used again.
      await sleep(4000);
    };
  },
};

test.each(Object.entries(waysToLose))(
  'while the disk with the recordings folder %s, projects elsewhere are listed and saved',
  { timeout: 20_000 },
  async (_, lose) => {
    const { page, shell, appSettings, approvedMedia, directories, inProjects, project, write } =
      await start();
    const disk = join(directories.temp, 'disk');
    // `own` lies in the default projects folder and `onDisk` in the one that belongs to the
    // recordings folder chosen below. `beside` is on the same disk, but in no projects folder.
    const [own, onDisk] = [inProjects('own.quillary'), join(disk, 'rec/Projects/far.quillary')];
    const beside = join(disk, 'beside.quillary');
    // Each gets its own path as id, so no two of them can be taken for the same project.
    for (const path of [own, onDisk, beside]) await write(path, project({ projectId: path }));
    shell.dialogs.willAnswer(join(disk, 'rec'));
    await page.request('choose-recordings-directory');
    // Opening puts both into the recent list, by which they are found once the projects folder is
    // another. `own` comes last, so it is the current project when the disk goes away.
    for (const path of [beside, own]) await page.request('open-project-file-at-path', path);
    const list = async () =>
      (await page.request('list-project-files')).entries.map(({ path }) => path).sort();
    const all = await list();
    expect(all).toEqual([own, onDisk, beside].sort());

    // A background from there would be approved with every document.
    appSettings.writeAppSetting('quillary.editor.preferences', {
      wallpaper: join(disk, 'sea.mp4'),
    });
    const giveBack = await lose(disk);
    expect(await list()).toEqual([own]);
    expect(await page.request('open-project-file-at-path', own)).toMatchObject({ success: true });
    // Approved by its path alone: opening `own` neither waits for the disk nor drops the
    // background because it can't be looked at.
    expect(approvedMedia.isApprovedMediaPath(join(disk, 'sea.mp4'))).toBe(true);
    const edited = project({ projectId: own, editor: { padding: 1 } });
    expect(await page.request('save-project-file', edited, null, own)).toMatchObject({
      success: true,
    });
    // The writer checks the folder before it makes the text or touches a file, so this ends with a
    // message that the user can act on.
    expect(await page.request('save-project-file', edited, null, onDisk)).toMatchObject({
      message: 'Failed to save project file. Its folder is out of reach. Is its disk connected?',
    });
    // The projects folder in use is on the lost disk, yet the copy gets a place: it lands beside
    // `own`.
    const copy = await page.request('save-project-file-named', edited, 'copy', null, 'copy');
    expect(copy).toMatchObject({ success: true, path: inProjects('copy.quillary') });

    await giveBack();
    // What was out of reach has not been forgotten meanwhile: all three are back, along with the
    // copy.
    expect(await list()).toEqual([...all, inProjects('copy.quillary')].sort());
  },
);

test('names that differ in case alone are one project where they are one file', async () => {
  const { inProjects, write } = await start();
  const upper = await write(inProjects('Film.quillary'), 'one');
  // A second name for the file behaves as on a disk that ignores the case of letters.
  await link(upper, inProjects('film.quillary'));
  // A file of its own, whose name differs from the others in case only. This needs a disk that
  // tells such names apart, or the write would go into the first file.
  await write(inProjects('FILM.quillary'), 'two');
  // What counts is whether both paths lead to one file, not how alike the names look.
  expect(await isSameProjectPath(upper, inProjects('film.quillary'))).toBe(true);
  expect(await isSameProjectPath(upper, inProjects('FILM.quillary'))).toBe(false);
});

// A slash or colon between digits is turned into a sign that a file name may hold, so “7/8” and
// “08:15” stay readable, while between letters it is dropped. Names of dots alone leave nothing,
// and what isn't text is no name: both give null, which callers have to refuse.
test.each([
  ['a/b:c?.quillary', 'abc'],
  ['.profile, 7/8, 08:15', 'profile, 7-8, 08.15'],
  [' one \n two. . ', 'one two'],
  ['Film.QUILLARY', 'Film'],
  ['bell\u0007', 'bell'],
  ['...', null],
  [7, null],
])('the name %j is cleaned to %j', (name, cleaned) => {
  expect(sanitizeProjectName(name)).toBe(cleaned);
});

test('opening a project makes it current and lets pages read its media only', async () => {
  const { page, activeMedia, approvedMedia, directories, project, write, recent, video } =
    await start();
  // Outside the folders of the test, and none of these files is ever written. An approval found
  // below therefore rests on the path that the project names.
  const far = (name: string) => join(dirname(directories.temp), 'elsewhere', name);
  // One webcam, one background and one song, plus two regions without a usable path. Those must be
  // passed over without making the project unusable.
  const editor = {
    webcam: { sourcePath: far('gone.webm') },
    wallpaper: `file://${far('sea.mp4')}`,
    audioRegions: [{ audioPath: far('song.mp3') }, { audioPath: 4 }, null],
  };
  const path = await write(join(directories.temp, 'film.quillary'), project({ editor }));
  // Approved before the opening, to show that this replaces earlier approvals and doesn't add to
  // them.
  approvedMedia.approveMediaPath(far('before.webm'));
  // The project comes back as it was stored, with the path of the absent webcam film still in it,
  // although the session below has null for that.
  expect(await page.request('open-project-file-at-path', path)).toEqual({
    success: true,
    path,
    project: project({ editor }),
  });
  expect(activeMedia).toMatchObject({
    currentProjectPath: path,
    currentVideoPath: video,
    currentRecordingSession: { videoPath: video, webcamPath: null, timeOffsetMs: 0 },
  });
  const names = ['song.mp3', 'sea.mp4', 'before.webm', 'gone.webm'];
  // `gone.webm` is refused because a webcam film has to exist to be used. `before.webm` has lost
  // its approval.
  expect(names.filter((name) => approvedMedia.isApprovedMediaPath(far(name)))).toEqual([
    'song.mp3',
    'sea.mp4',
  ]);
  // The sound of the microphone lies beside a recording under a name made from it, here
  // `film.mic.wav`. It comes with the film without being named in the project.
  expect(approvedMedia.isApprovedMediaPath(video.replace('.webm', '.mic.wav'))).toBe(true);
  expect(await recent()).toEqual([path]);
  expect(await page.request('load-current-project-file')).toMatchObject({ success: true, path });
});

/** The program in a user's home, where a project and all that it shows and plays lie in places of their own. */
async function startInHome(home: string) {
  // Two levels below the home, from which the program's idea of the home follows. So each call
  // acts for another user.
  const userData = join(home, '.config/Quillary');
  const context = createTestContext({ folders: { userData } });
  registerProjectFileIpc(context);
  // Two of the files lie in the program's own folder and three in folders of the user, so that a
  // move has to be followed for both kinds.
  const media = {
    video: join(home, 'Videos/film.mp4'),
    webcam: join(userData, 'recordings/recording-1-webcam.webm'),
    song: join(home, 'Music/song.mp3'),
    cutOffSong: join(home, 'Music/end.mp3'),
    picture: join(userData, 'pictures/sea.png'),
  };
  // Names each file of `media` once, in a different part of the project. The song in
  // `cutOffRegions` is the easiest to overlook, as it isn't among the regions that play.
  const project = {
    version: 2,
    projectId: 'film',
    videoPath: media.video,
    editor: {
      wallpaper: media.picture,
      webcam: { sourcePath: media.webcam },
      audioRegions: [{ audioPath: media.song }],
      cutOffRegions: { audioRegions: [{ audioPath: media.cutOffSong }] },
    },
  };
  // A second call for another home gives the paths that the same files must have after a move.
  return { ...context, page: context.page(), media, project };
}

test('in a home that was moved, projects find all that they show and play, and are listed wherever they lie', async () => {
  const { directories, write } = await start();
  const [ada, bob] = [join(directories.temp, 'ada'), join(directories.temp, 'bob')];
  const before = await startInHome(ada);
  // With “ftyp” from the fifth byte on, the content begins as that of an MP4 file does.
  for (const path of Object.values(before.media)) await write(path, 'filmftyp');
  // Stored in the settings as a path in the old home, and must be followed to the new one like the
  // paths in the projects.
  await before.recordingsFolder.saveRecordingsDirectorySetting(join(ada, 'Films'));
  await mkdir(join(ada, 'Documents'));
  before.shell.dialogs.willAnswer(join(ada, 'Documents/tour.quillary'));
  await before.page.request('save-project-file', before.project);
  await before.page.request('save-project-file-named', before.project, 'lesson', null, 'copy');
  const onStick = join(directories.temp, 'stick/demo.quillary');
  // Also makes the folder. The dialog is answered with the full name of this existing file, so no
  // second question follows, unlike with a name typed without its extension.
  await write(onStick, '');
  before.shell.dialogs.willAnswer(onStick);
  await before.page.request('save-project-file', before.project);
  // Takes the settings, the recent list, the media and two of the projects along. The third
  // project stays on the stick, and nothing near it tells where its media went.
  await rename(ada, bob);

  const { page, approvedMedia, media, project } = await startInHome(bob);
  const projects = join(bob, 'Films/Projects');
  // Written in sorted order, because the reply is sorted before it is compared with it.
  const paths = [join(bob, 'Documents/tour.quillary'), join(projects, 'lesson.quillary'), onStick];
  const { entries, projectsDir } = await page.request('list-project-files');
  expect(projectsDir).toBe(projects);
  expect(entries.map(({ path }) => path).sort()).toEqual(paths);
  expect(entries.filter(({ isVideoMissing }) => isVideoMissing)).toEqual([]);
  for (const path of paths) {
    const opened = await page.request('open-project-file-at-path', path);
    // The editor's part is compared whole, so each path in it must have been led to the new home,
    // including the one in `cutOffRegions`.
    expect(opened).toMatchObject({ project: { videoPath: media.video, editor: project.editor } });
    for (const file of Object.values(media)) {
      expect(await approvedMedia.isApprovedLocalPath(file)).toBe(true);
    }
  }
});

test('a project of an earlier version, which holds whole paths alone, is found what was moved with it', async () => {
  const { page, directories, write, project, inProjects, recordings } = await start();
  // The home as the program derives it, two levels above its own folder.
  const home = dirname(dirname(directories.userData));
  const film = async (path: string) => write(join(directories.temp, path), 'film');
  // Writes the project directly and without `savedIn`, as earlier versions left it. Gives
  // undefined when the opening is refused, so a failed search shows as a wrong path.
  const open = async (path: string, videoPath: string) => {
    const opened = await page.request(
      'open-project-file-at-path',
      await write(path, project({ videoPath })),
    );
    return (opened as { project?: { videoPath: string } }).project?.videoPath;
  };
  const lesson = (name: string) => join(directories.temp, 'lesson', name);
  // Together with its folder, in which others may share a name.
  const beside = await film('lesson/raw/1/film.mp4');
  await film('lesson/cut/1/film.mp4');
  // The higher folders are tried first: `/media/ada/lesson` against the `lesson` of the test gives
  // `raw/1/film.mp4`. The folder named `1` would match `cut/1` and lead to the wrong film, but its
  // turn comes later.
  expect(await open(lesson('cut/1/a.quillary'), '/media/ada/lesson/raw/1/film.mp4')).toBe(beside);
  // Its folder was put into a neighbouring one, which has a film of that name, too.
  const put = await film('films/tour/film.mp4');
  await film('films/film.mp4');
  const neighbour = join(directories.temp, 'tour/film.mp4');
  // For the old folder `tour` there are two candidates: `films/tour`, which has its name, and
  // `films`, which has its place. The one nearer to the project is tried first, so
  // `films/tour/film.mp4` wins.
  expect(await open(join(dirname(put), 'a.quillary'), neighbour)).toBe(put);
  // Its folder was renamed where it lay.
  const renamed = join(directories.temp, 'lesson one/raw/1/film.mp4');
  // `lesson one` and `lesson` have the same parent but different names, so the rest of the path,
  // `raw/1/film.mp4`, is looked for in `lesson`.
  expect(await open(lesson('cut/b.quillary'), renamed)).toBe(beside);
  // Its folder was copied: the first one may be deleted later.
  const copied = await film('copy/raw/1/film.mp4');
  // The stored path still leads to a film, but the places from a move come before the path itself,
  // so the copy is taken.
  expect(await open(join(directories.temp, 'copy/cut/a.quillary'), beside)).toBe(copied);
  // With the whole home.
  const atHome = relative(home, beside);
  // `ada` lies where the present home lies and differs from it in name alone, which is how a home
  // under a new user name looks.
  expect(await open(inProjects('b.quillary'), join(dirname(home), 'ada', atHome))).toBe(beside);
  // Recordings have names of their own.
  const recording = await write(join(recordings, 'recording-1.webm'), 'film');
  // No folder of the old path matches here. A recording is looked for by its bare name, in the
  // project's folder and in the recordings folders.
  expect(await open(lesson('c.quillary'), '/media/ada/recording-1.webm')).toBe(recording);
  const gathered = await film('lesson/recording-2.webm');
  // The other way round: it isn't in the recordings folder any more, but lies beside the project.
  expect(await open(lesson('d.quillary'), join(recordings, 'recording-2.webm'))).toBe(gathered);
  // The program may have been started in the film's folder.
  const here = join(process.cwd(), 'package.json');
  // No move applies, and the stored path itself is among the places to look at.
  expect(await open(lesson('e.quillary'), here)).toBe(here);
});

test('a project whose film is gone takes no other one of that name', async () => {
  const { page, shell, directories, inProjects, project, write, recordings } = await start();
  const lesson = join(directories.temp, 'lesson');
  const videoPath = await write(join(lesson, 'raw/film.mp4'), 'film');
  const path = join(lesson, 'cut/film.quillary');
  // Three films of the same name in the likeliest wrong places: the recordings folder, the folder
  // above and the project's own. Only recordings may be found by their bare name, and `film.mp4`
  // isn't one.
  for (const folder of [recordings, lesson, dirname(path)])
    await write(join(folder, 'film.mp4'), 'another');
  shell.dialogs.willAnswer(path);
  await page.request('save-project-file', project({ videoPath }));
  // The first project was saved with `savedIn` and this one has none, so both ways of searching
  // are covered.
  await write(inProjects('old.quillary'), project({ videoPath }));
  // The whole folder goes and not just the film, so that it looks as if it had been moved.
  await rm(dirname(videoPath), { recursive: true });
  for (const lost of [path, inProjects('old.quillary')]) {
    expect(await page.request('open-project-file-at-path', lost)).toMatchObject({
      message: `Project video file not found: ${videoPath}`,
    });
  }
  const { entries } = await page.request('list-project-files');
  expect(entries.map(({ isVideoMissing }) => isVideoMissing)).toEqual([true, true]);
});

test('a copied folder shows its own film, and a project that was copied alone still shows the first one', async () => {
  const { page, shell, directories, project, write } = await start();
  const inLesson = (lesson: string, name: string) => join(directories.temp, lesson, name);
  // The first lesson stays where it is throughout, so its film can be found in all cases. What is
  // tested is which film is preferred.
  const videoPath = await write(inLesson('1', 'raw/film.mp4'), 'film');
  shell.dialogs.willAnswer(inLesson('1', 'cut/film.quillary'));
  await mkdir(inLesson('1', 'cut'));
  await page.request('save-project-file', project({ videoPath }));
  // Film and project are copied together. From `cut` the film is at `../raw/film.mp4`, which leads
  // to the copy in the second lesson.
  await cp(inLesson('1', ''), inLesson('2', ''), { recursive: true });
  // Here the same relative path leads to a film with other content. As the first one still exists
  // and this is no copy of it, the project must go on showing the first.
  await write(inLesson('3', 'raw/film.mp4'), 'another film');
  await cp(inLesson('1', 'cut'), inLesson('3', 'cut'), { recursive: true });
  for (const [lesson, film] of [
    ['2', inLesson('2', 'raw/film.mp4')],
    ['3', videoPath],
  ] as const) {
    const opened = page.request('open-project-file-at-path', inLesson(lesson, 'cut/film.quillary'));
    expect(await opened).toMatchObject({ project: { videoPath: film } });
  }
});

test('a project from before there were ids leaves its old name when it is renamed after a move', async () => {
  const { page, inProjects, write, project, recordings } = await start();
  const videoPath = await write(join(recordings, 'recording-1.webm'), 'film');
  const path = await write(
    inProjects('film.quillary'),
    project({ videoPath: '/gone/recording-1.webm' }),
  );
  await page.request('open-project-file-at-path', path);
  // The page sends the path where the film was found, while the old file still names the one in
  // `/gone`. Without ids those two differ, yet the old file has to be recognised as the same
  // project, or the rename would leave it behind.
  await page.request('save-project-file-named', project({ videoPath }), 'tour');
  expect(await exists(path)).toBe(false);
});

test('what a project takes from the web is loaded after the user agreed, once for that project', async () => {
  const { page, shell, mediaServer, inProjects, project, write } = await start();
  await mediaServer.startMediaServer();
  // Notes the range of each request, so that the test sees both whether the web was asked at all
  // and whether the range was passed on.
  const web = createServer((request, response) => {
    asked.push(request.headers.range);
    response.setHeader('Content-Type', 'image/png').end('picture');
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void web.close());
  await once(web, 'listening');
  // Declared after the server that fills it. This works because the handler runs only when a
  // request comes in, which is later.
  const asked: (string | undefined)[] = [];
  const wallpaper = `http://127.0.0.1:${(web.address() as AddressInfo).port}/sea.png`;
  const editor = { wallpaper, webcam: { sourcePath: 'https://example.com/me.webm' } };
  // Three projects with the same web addresses. Whether the picture is loaded can therefore depend
  // only on what was answered for the project.
  const [mine, theirs, another] = await Promise.all(
    ['mine', 'theirs', 'another'].map((name) =>
      write(inProjects(`${name}.quillary`), project({ editor })),
    ),
  );
  // Opens the project and loads its background through the media server, as a page would. Gives
  // null if the page gets no address for it.
  const openAndLoad = async (path: string) => {
    await page.request('open-project-file-at-path', path);
    const { url } = await page.request('get-local-media-url', wallpaper);
    return url ? (await fetch(url, { headers: { range: 'bytes=0-' } })).text() : null;
  };
  // One answer per project and not per opening: the first is used up by `theirs` and the second by
  // `mine`.
  shell.dialogs.willAnswer('Leave Them Out', 'Load Them');
  expect([await openAndLoad(theirs!), await openAndLoad(theirs!)]).toEqual([null, null]);
  expect(asked).toEqual([]);
  expect([await openAndLoad(mine!), await openAndLoad(mine!)]).toEqual(['picture', 'picture']);
  // Two openings made two requests to the web, each with the range that the page had asked for.
  expect(asked).toEqual(['bytes=0-', 'bytes=0-']);
  // The consent given for `mine` doesn't extend to the same address in another project, and the
  // earlier refusal still holds.
  expect(await openAndLoad(theirs!)).toBeNull();
  expect(shell.dialogs.shown).toHaveLength(2);
  // Where no dialog can be shown, nobody has agreed.
  const opened = await page.request('open-project-file-at-path', another!);
  expect(opened).toMatchObject({ success: true });
  expect(await page.request('get-local-media-url', wallpaper)).toMatchObject({ success: false });
});

test('a background that was kept in another home is found in this one', async () => {
  const { appSettings, directories, write } = await start();
  const name = `pictures/${'0a'.repeat(16)}.png`;
  const own = await write(join(directories.userData, name), 'picture');
  const settings = { wallpaper: `/home/ada/.config/Quillary/${name}` };
  // Written into the settings file before anything reads it. The path sits in an object within a
  // list, so it must be found at that depth, too.
  await write(join(directories.userData, 'app-settings.json'), { looks: [settings] });
  // Only the end of the path is kept, and the folder in front of it becomes the one of this home.
  expect(appSettings.readAppSetting('looks')).toEqual([{ wallpaper: own }]);
});

test('a background that an older project holds as text is opened as a file', async () => {
  const { page, inProjects, project, write } = await start();
  // These are the first four bytes of a PNG file. As `latin1` each character is one byte, whereas
  // UTF-8 would turn the first into two.
  const wallpaper = `data:image/png;base64,${Buffer.from('\x89PNG', 'latin1').toString('base64')}`;
  const path = await write(inProjects('film.quillary'), project({ editor: { wallpaper } }));
  const reply = await page.request('open-project-file-at-path', path);
  const { editor } = (reply as { project: { editor: { wallpaper: string } } }).project;
  expect(await readFile(editor.wallpaper, 'latin1')).toBe('\x89PNG');
});

test('a background of one’s own goes along when only the recordings are copied', async () => {
  const { page, inProjects, project, write, directories, recordings } = await start();
  const wallpaper = join(directories.userData, `pictures/${'0a'.repeat(16)}.png`);
  await write(wallpaper, 'picture');
  const path = await write(inProjects('film.quillary'), project());
  // This save puts a copy of the picture beside the projects. The file written directly before has
  // no background and gives the save a place to go to.
  await page.request('save-project-file', project({ editor: { wallpaper } }), null, path);
  // From here on only the copy among the projects is left.
  await rm(wallpaper);
  const copy = join(directories.temp, 'copy');
  // Moved rather than copied, so that the picture can't be found in the old projects folder
  // either.
  await rename(recordings, copy);
  const copiedPath = join(copy, relative(recordings, path));
  const reply = await page.request('open-project-file-at-path', copiedPath);
  expect(reply).toMatchObject({ success: true, project: { editor: { wallpaper } } });
  // Opening has brought the picture back to the settings: of the three places it was there only
  // beside the opened project, and was copied from there to the others.
  expect(await readFile(wallpaper, 'utf8')).toBe('picture');
});

// Each row makes its text from a valid project, so that only one thing is wrong with it. The deep
// nesting is put into the finished text, in place of the 0 at its end. The foreign file is valid
// JSON and differs from a project in its fields alone.
test.each([
  ['a damaged file', () => '{"version": 2, ', /^Failed to read project file: /],
  [
    'a file of boxes within boxes',
    (project: object) =>
      JSON.stringify({ ...project, editor: 0 }).replace(
        /0(?=}$)/,
        `{"boxes":${'['.repeat(9000)}${']'.repeat(9000)}}`,
      ),
    /^Invalid project file format$/,
  ],
  ['a foreign file', () => '{"version": 2, "layers": []}', /^Invalid project file format$/],
  [
    'a newer project',
    (project: object) => JSON.stringify({ ...project, version: 3 }),
    /^This project was saved by a newer version of Quillary\./,
  ],
  [
    'a project without its video',
    (project: object) => JSON.stringify({ ...project, videoPath: '/gone.webm' }),
    /^Project video file not found: \/gone\.webm$/,
  ],
])('%s is refused with its reason and stays as it is', async (_, text, message) => {
  const { page, activeMedia, inProjects, project, write } = await start();
  // Acts as the project that is open already, which a refused one must not push out.
  activeMedia.currentProjectPath = '/open.quillary';
  const path = await write(inProjects('film.quillary'), text(project()));
  expect(await page.request('open-project-file-at-path', path)).toEqual({
    success: false,
    canceled: false,
    message: expect.stringMatching(message),
  });
  expect(await readFile(path, 'utf8')).toBe(text(project()));
  expect(activeMedia.currentProjectPath).toBe('/open.quillary');
});

test('a damaged project names the backup that can be opened instead', async () => {
  const { page, inProjects, project, write } = await start();
  const path = await write(inProjects('film.quillary'), '{');
  // The hint is of use only if there is a backup, so one is written here. It is opened by its own
  // path below, although that ends in `.bak`.
  const backup = await write(`${path}.bak`, project());
  const reply = await page.request('open-project-file-at-path', path);
  expect(reply.message).toContain('“film.quillary.bak”');
  expect(await page.request('open-project-file-at-path', backup)).toMatchObject({ success: true });
});

test('a file that is too large for a project is not read', async () => {
  const { page, inProjects, project, write } = await start();
  const path = await write(inProjects('film.quillary'), project());
  // It takes no room on the disk.
  await truncate(path, 300 * 1024 * 1024);
  // The message is that of a wrong format. If the file were read and parsed, the zeros after the
  // project would give the one for a damaged file.
  expect(await page.request('open-project-file-at-path', path)).toMatchObject({
    success: false,
    message: expect.stringContaining('Invalid project file format'),
  });
  // Refusing to read it doesn't take it out of the library.
  expect((await page.request('list-project-files')).entries).toHaveLength(1);
});

test('of two projects opened in a row the last one stays, also when it is read faster', async () => {
  const { page, activeMedia, inProjects, project, write } = await start();
  const first = await write(inProjects('first.quillary'), project());
  const second = await write(inProjects('second.quillary'), project());
  // Both come from the same window and start before either has ended. The second replaces the
  // first as that window's newest load, so the first gives up whenever it is done reading.
  const replies = await Promise.all(
    [first, second].map((path) => page.request('open-project-file-at-path', path)),
  );
  expect(replies).toMatchObject([{ success: false, canceled: true }, { success: true }]);
  expect(activeMedia.currentProjectPath).toBe(second);
});

test('a project opened from the home page waits until the editor gives up its own', async () => {
  const { page, activeMedia, windows, inProjects, project, write } = await start();
  activeMedia.currentProjectPath = inProjects('open.quillary');
  activeMedia.currentVideoPath = project().videoPath;
  // An open editor with a current project is what makes the choice wait.
  windows.openEditorWindow();
  const path = await write(inProjects('other.quillary'), project());
  // The reply tells that the project could be read, not that it has become current.
  expect(await page.request('open-project-file-at-path', path)).toMatchObject({ success: true });
  expect(activeMedia.currentProjectPath).toBe(inProjects('open.quillary'));
});

test('the library tells which projects have lost their recording', async () => {
  const { page, inProjects, project, write } = await start();
  const lost = await write(inProjects('lost.quillary'), {
    ...project(),
    videoPath: '/gone/film.mp4',
  });
  await write(inProjects('whole.quillary'), project());
  const { entries } = await page.request('list-project-files');
  expect(entries).toHaveLength(2);
  expect(entries.filter(({ isVideoMissing }) => isVideoMissing)).toMatchObject([{ path: lost }]);
});

test('projects stay in the library when another recordings folder is chosen', async () => {
  const { page, shell, directories, inProjects, write } = await start();
  // Two more than the sixteen that the recent list keeps, so that list alone couldn't bring them
  // all back.
  const before = Array.from({ length: 18 }, (_, n) => inProjects(`${n}.quillary`));
  for (const path of before) await write(path, '');
  shell.dialogs.willAnswer(join(directories.temp, 'elsewhere'));
  await page.request('choose-recordings-directory');
  const { entries } = await page.request('list-project-files');
  expect(entries.map(({ path }) => path).sort()).toEqual(before.sort());
  // They are still shown, but the projects folder is now the one in the newly chosen place.
  expect(entries.some(({ isInProjectsDirectory }) => isInProjectsDirectory)).toBe(false);
});

test('pages may show the picture of a project, wherever it lies', async () => {
  const { page, shell, project, write, approvedMedia } = await start();
  const path = join(shell.app.getFolder('documents'), 'film.quillary');
  const picture = await write(`${path}.preview.png`, 'GIF8');
  await page.request('open-project-file-at-path', await write(path, project()));
  // Opening a project approves what it shows and plays, and its preview isn't part of that.
  // Listing approves it, since the library is what shows it.
  expect(await approvedMedia.resolveApprovedMediaFile(picture)).toBeNull();
  await page.request('list-project-files');
  expect(await approvedMedia.resolveApprovedMediaFile(picture)).toBe(picture);
});

test('a library is out of reach, and not empty, when the disk of its projects is away', async () => {
  const { page, directories, project, write } = await start();
  const path = await write(join(directories.temp, 'disk/films/tour.quillary'), project());
  await page.request('open-project-file-at-path', path);
  const isOutOfReach = async () => (await page.request('list-project-files')).isOutOfReach;
  expect(await isOutOfReach()).toBe(false);
  // The project is gone but its folder is there, so the disk is, too: an empty library is then the
  // truth.
  await rm(path);
  expect(await isOutOfReach()).toBe(false);
  // The place where the disk belongs is empty.
  await rm(dirname(path), { recursive: true });
  expect(await isOutOfReach()).toBe(true);
});

test('the library shows every project, and the recent list keeps the sixteen newest', async () => {
  const { page, activeMedia, directories, inProjects, projects, write, recent } = await start();
  const outside = await write(join(directories.temp, 'outside.quillary'), '');
  // A blank text, a number and a path that leads nowhere must be passed over without losing the
  // one good entry.
  await write(join(directories.userData, 'recent-projects.json'), {
    paths: [outside, ' ', 7, '/gone.quillary'],
  });
  for (let n = 0; n < 18; n++) {
    const path = await write(inProjects(`${n}.quillary`), '');
    // `utimes` takes seconds, while `updatedAt` is in milliseconds: the last file gets 17 and
    // shows 17,000.
    await utimes(path, n, n);
  }
  // The endings of this file and the next aren't those of a project, so they must not add to the
  // count.
  await write(inProjects('17.quillary.preview.png'), '');
  await write(inProjects('notes.txt'), '');
  activeMedia.currentProjectPath = inProjects('17.quillary');
  const { entries, projectsDir } = await page.request('list-project-files');
  expect(projectsDir).toBe(projects);
  // The 18 projects of the folder and the one outside.
  expect(entries).toHaveLength(19);
  // Newest first: `outside` was written just now, while the others were dated back to 1970.
  expect(entries.slice(0, 2)).toMatchObject([
    { path: outside, name: 'outside', isInProjectsDirectory: false, isCurrent: false },
    {
      name: '17',
      updatedAt: 17_000,
      thumbnailPath: inProjects('17.quillary.preview.png'),
      isInProjectsDirectory: true,
      isCurrent: true,
    },
  ]);
  // Listing has rewritten the recent list from what it found: 16 of the 19, without the three
  // oldest and the unusable entries.
  expect(await recent()).toEqual(entries.slice(0, 16).map(({ path }) => path));
});
