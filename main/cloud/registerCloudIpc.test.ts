/*
 * Drives the cloud handlers the way a page does, through requests, against a service started for
 * the test. `startProgram` joins the service, a test context and a page; the tests then compare
 * replies, events the page received, what the service has stored or counted, and files in the user
 * data folder. Replies queued with `service.interrupt` keep an upload in processing, so that
 * cancelling, quitting or a change of account can happen in the middle of it.
 * `service.state.userId` has to be set before a sign-in, as it decides whose account that one
 * opens.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, writeFileSync } from 'node:fs';
import { mkdir, readFile, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startCloudService } from '../../tests/tools/cloudService';
import { cloudServiceQuery } from '../settings/cloudEndpoints';
import { createTestContext } from '../testContext';
import { registerCloudIpc } from './registerCloudIpc';

// Some tests run FFmpeg.
vi.setConfig({ testTimeout: 60_000 });

/**
 * A bare name, so the system looks it up on the PATH, as it does for `makeVideo`.
 */
const programs = { resolveFfmpegPath: vi.fn(() => 'ffmpeg') };

async function startProgram() {
  const service = await startCloudService();
  // Registered right after the start, so the service is stopped even when a later step of the
  // setup throws.
  onTestFinished(service.stop);
  const env = { ...service.env, QUILLARY_DEV_HEADLESS_LOGIN: '1' };
  const context = createTestContext({ env });
  registerCloudIpc(context, programs);
  const page = context.page();
  const userData = context.shell.app.getFolder('userData');
  const video = join(userData, 'recording-1.mp4');
  // Collects the events anew at each call, so a poll sees phases that arrive later and `at(-1)` is
  // the latest one.
  const jobs = () => page.received('quillary:background-job').map(([job]) => job);
  return { ...context, service, page, userData, video, jobs };
}

/**
 * `n` has to stay a single digit: eleven zeros and the digit make the twelve places that the last
 * group of a UUID needs.
 */
const [firstUser, secondUser] = [1, 2].map((n) => `00000000-0000-4000-8000-00000000000${n}`);
/**
 * Has neither `sessionId` nor `userId`. Tests add the session, and a link stored without a user
 * gets that of the signed-in account.
 */
const plainLink = {
  layoutSignature: 'raw-recording',
  uploadedAt: '',
  narrationAudioRegionIds: [],
  mutedClipIds: [],
};

/**
 * Makes two red frames, 0.2 seconds at 10 a second. Without `sound` the file has no audio track at
 * all, which the tests use as a recording without speech. FFmpeg needs the inputs before the
 * output path.
 */
function makeVideo(path: string, ...sound: string[]) {
  const picture = ['-f', 'lavfi', '-i', 'color=red:s=64x64:d=0.2:r=10'];
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...picture, ...sound, path]);
}

test('a build without a service offers nothing, and contacts nobody when it is asked to', async () => {
  const context = createTestContext();
  expect(cloudServiceQuery(context.shell)).toEqual({});
  // The spaces and the final slash are part of the test: the address still counts as a service.
  const env = { QUILLARY_API_URL: ' https://api.test/ ' };
  expect(cloudServiceQuery({ ...context.shell, env })).toEqual({ cloudService: '1' });
  // The same variable that offers the service above has no effect in a packaged build.
  const packaged = createTestContext({ env, isPackaged: true });
  expect(cloudServiceQuery(packaged.shell)).toEqual({});
  registerCloudIpc(context, programs);
  const page = context.page();
  expect(await page.request('quillary:get-account')).toMatchObject({ signedIn: false });
  const message = expect.stringContaining('not available');
  expect(await page.request('quillary:sign-in')).toMatchObject({ ok: false, error: { message } });
  expect(await page.request('quillary:get-voices')).toMatchObject({ ok: false });
  await expect(page.request('quillary:open-studio')).rejects.toThrow('not available');
  const videoPath = join(context.shell.app.getFolder('userData'), 'recording-1.mp4');
  // An announced recording has to exist, as the test with the holiday video shows, so an empty
  // file stands at the path before the request.
  await writeFile(videoPath, '');
  await page.request('quillary:recording-finished', { videoPath });
  expect(context.shell.links.openedUrls).toEqual([]);
});

test('a new recording of a signed-in user gets its script by itself, once', async () => {
  const { page, video, jobs, service, userData } = await startProgram();
  makeVideo(video, '-f', 'lavfi', '-i', 'sine=d=0.2');
  const transcript = { text: 'Hello', words: [] };
  // Nobody is signed in yet, so the transcript is kept but no job begins. The announcement after
  // the sign-in leaves the transcript out.
  await page.request('quillary:recording-finished', { videoPath: video, transcript });
  expect(jobs()).toEqual([]);
  expect(await page.request('quillary:get-live-transcript', video)).toEqual(transcript);

  expect(await page.request('quillary:sign-in')).toMatchObject({ ok: true });
  expect(page.received('quillary:account-changed')).toMatchObject([[{ signedIn: true }]]);
  const announce = () => page.request('quillary:recording-finished', { videoPath: video });
  // Both run at the same time, so the second comes before the first could have left a finished
  // link behind.
  await Promise.all([announce(), announce()]);
  await expect.poll(() => jobs().at(-1)?.phase).toBe('ready');
  const phases = jobs().map(({ phase }) => phase);
  // A phase may be reported several times, once for each step of progress. The set drops the
  // repeats and keeps the order in which the phases first appeared.
  expect([...new Set(phases)]).toEqual(['preparing', 'uploading', 'processing', 'ready']);
  const link = await page.request('quillary:get-project-link', video);
  expect(link).toMatchObject({
    layoutSignature: 'raw-recording',
    sessionId: jobs().at(-1)?.sessionId,
  });
  expect(service.state.sessions.get(link!.sessionId)?.name).toBe('recording-1');
  // The small copy made for the upload must be gone once the job is ready.
  expect(readdirSync(join(userData, 'quillary-media/proxies'))).toEqual([]);

  await announce();
  // One upload for three announcements: the two at once, and the one after the job, when the video
  // already has a link.
  expect(service.count('presigned-url')).toBe(1);
});

test('a page can have nothing but recordings sent, and nothing written beside other files', async () => {
  const { page, jobs, userData, video } = await startProgram();
  await page.request('quillary:sign-in');
  const holiday = join(userData, 'holiday.mp4');
  makeVideo(holiday);
  await symlink(holiday, join(userData, 'recording-2.mp4'));
  // Taken after the video and the symbolic link are made, so that anything new in the later
  // listing was written by a handler.
  const before = readdirSync(userData);
  const transcript = { text: 'Hello', words: [] };
  // Four ways to be refused: a name that isn't a recording's, a recording's name that leads to
  // such a file, a recording's name with no file behind it, and no path at all.
  for (const videoPath of [holiday, join(userData, 'recording-2.mp4'), video, undefined]) {
    const announced = { videoPath: videoPath as string, transcript };
    await expect(page.request('quillary:recording-finished', announced)).rejects.toThrow(
      'This is no recording',
    );
  }
  expect(readdirSync(userData)).toEqual(before);
  expect(jobs()).toEqual([]);
});

test('a recording without speech is linked so that its script can be typed, or else has failed', async () => {
  const { page, video, jobs, userData } = await startProgram();
  await page.request('quillary:sign-in');
  makeVideo(video);
  // The link can't be stored.
  const linkFile = join(userData, 'quillary-project-links.json');
  // A folder in the place of the file makes both reading and writing it fail. The job must then
  // end as failed, since a script without a link could not be found again.
  await mkdir(linkFile);
  await page.request('quillary:recording-finished', { videoPath: video });
  await expect.poll(() => jobs().at(-1)?.phase).toBe('failed');

  const silent = join(userData, 'recording-2.mp4');
  makeVideo(silent);
  // `rmdir` removes only an empty folder, so this also fails if something was put into it.
  execFileSync('rmdir', [linkFile]);
  // Damaged JSON, unlike the folder, must not stop the job: the old content is moved to `.broken`
  // and a new file takes the link.
  writeFileSync(linkFile, '{ "damaged');
  await page.request('quillary:recording-finished', { videoPath: silent });
  await expect.poll(() => jobs().at(-1)?.phase).toBe('no-speech');
  expect(await page.request('quillary:get-project-link', silent)).toMatchObject({
    noSpeech: true,
    videoUrl: expect.stringContaining('/cdn/uploads/'),
  });
  expect(await readFile(`${linkFile}.broken`, 'utf8')).toBe('{ "damaged');
});

test('cancelling while the small copy is made ends the job before anything is sent', async () => {
  const { page, video, jobs, service } = await startProgram();
  await page.request('quillary:sign-in');
  makeVideo(video, '-f', 'lavfi', '-i', 'sine=d=0.2');
  await page.request('quillary:recording-finished', { videoPath: video });
  // Waits for the first event, so that there is a job to cancel. The count of zero below shows
  // that the cancellation came before an address for the upload was requested.
  await expect.poll(() => jobs().length).toBe(1);
  await page.request('quillary:cancel-background-job', video);
  await expect
    .poll(() => jobs().at(-1))
    .toMatchObject({
      phase: 'cancelled',
      message: 'Cancelled',
    });
  expect(service.count('presigned-url')).toBe(0);
});

test('an edit is uploaded only from the folder for it, and a newer upload ends the one before', async () => {
  const { page, service, userData } = await startProgram();
  await page.request('quillary:sign-in');
  const upload = (filePath: string, projectName = 'Tour') =>
    page.request('quillary:upload-for-ai', { filePath, projectName });
  // Lies in the user data folder but not in the one for proxies. Uploading it is refused, and
  // discarding it must leave it where it is, without an error.
  const foreign = join(userData, 'secrets.mp4');
  await writeFile(foreign, '');
  expect(await upload(foreign)).toMatchObject({
    error: { code: 'INTERNAL', message: 'Only Quillary proxy renders can be uploaded' },
  });
  await page.request('quillary:discard-proxy', foreign);
  expect(await readFile(foreign, 'utf8')).toBe('');

  const path = await page.request('quillary:create-proxy-path');
  makeVideo(path, '-f', 'lavfi', '-i', 'sine=d=0.2');
  expect(await upload(path, ' ')).toMatchObject({ error: { message: 'Invalid projectName' } });
  // Answers just the next processing request, without starting any work. The first upload
  // therefore waits in processing, while the second gets the service's usual answer.
  service.interrupt('user-video-upload/process', { status: 200, body: {} });
  const first = upload(path);
  const latestProgress = () => page.received('quillary:progress').at(-1)?.[0];
  // The second upload may start only now; earlier it could end the first one before that has used
  // up the queued answer.
  await expect.poll(() => latestProgress()?.stage).toBe('processing');
  const second = await upload(path, 'x'.repeat(300));
  expect(await first).toMatchObject({ ok: false, error: { code: 'CANCELLED' } });
  expect(second).toMatchObject({ ok: true });
  const id = second.ok ? second.value.sessionId : '';
  // The name sent had 300 characters, of which the service gets 200.
  expect(service.state.sessions.get(id)?.name).toHaveLength(200);
  // The last event has to be that of the newer upload: nothing of the one it ended may arrive
  // afterwards.
  expect(latestProgress()).toMatchObject({ sessionId: id, stage: 'complete' });
  await page.request('quillary:discard-proxy', path);
  await expect(readFile(path)).rejects.toThrow('ENOENT');
});

test('a script finds its video when the page that asked for it is gone, or the whole program', async () => {
  const { page, shell, service, video, jobs } = await startProgram();
  await page.request('quillary:sign-in');
  const before = { ...plainLink, sessionId: 'before' };
  await page.request('quillary:set-project-link', video, before);
  const readSession = async () =>
    (await page.request('quillary:get-project-link', video))?.sessionId;
  const filePath = await page.request('quillary:create-proxy-path');
  makeVideo(filePath, '-f', 'lavfi', '-i', 'sine=d=0.2');
  const owner = { videoPath: video, link: plainLink };
  const upload = () =>
    page.request('quillary:upload-for-ai', { filePath, projectName: 'Tour', owner });

  // One answer for each of the two uploads below, so neither finishes by itself.
  service.interrupt('user-video-upload/process', { status: 200 }, { status: 200 });
  const cancelled = upload();
  await expect.poll(() => jobs().at(-1)?.phase).toBe('processing');
  // The link names the new session while it is still being processed. That is what lets a script
  // be found after the page or the program has gone.
  expect(await readSession()).not.toBe('before');
  await page.request('quillary:cancel-background-job', video);
  expect(await cancelled).toMatchObject({ ok: false, error: { code: 'CANCELLED' } });
  // Cancelling puts back the link that the upload had replaced.
  expect(await readSession()).toBe('before');

  const interrupted = upload();
  await expect.poll(() => jobs().at(-1)?.phase).toBe('processing');
  shell.app.quit();
  await interrupted;
  // Quitting, unlike cancelling, keeps the new link. A map lists its keys in the order they were
  // added, so the last is the session of the second upload.
  expect(await readSession()).toBe([...service.state.sessions.keys()].at(-1));
});

test('each account has its own script for a video, also beside one from before accounts were told apart', async () => {
  const { page, service, video, userData } = await startProgram();
  const readSession = async (path = video) =>
    (await page.request('quillary:get-project-link', path))?.sessionId;
  const signIn = async (userId: string | undefined) => {
    service.state.userId = userId!;
    await page.request('quillary:sign-in');
  };
  const old = join(userData, 'recording-0.mp4');
  const linkFile = join(userData, 'quillary-project-links.json');
  // Without a `userId` the link belongs to nobody in particular, and each account sees it until it
  // has one of its own.
  await writeFile(linkFile, JSON.stringify({ [old]: { ...plainLink, sessionId: 'old' } }));
  await signIn(firstUser);
  expect(await readSession()).toBeUndefined();
  await page.request('quillary:set-project-link', video, { ...plainLink, sessionId: 'first' });
  await signIn(secondUser);
  // The first user's link is hidden from the second, who still sees the old one, as that names no
  // user.
  expect([await readSession(), await readSession(old)]).toEqual([undefined, 'old']);
  for (const path of [video, old]) {
    // Neither path loses its link: `video` belongs to the first user, and 'second' is another
    // session than 'old', so both new links go under keys of the second user's own.
    await page.request('quillary:set-project-link', path, { ...plainLink, sessionId: 'second' });
  }
  // An answer that comes late belongs to who has asked.
  const late = { ...plainLink, sessionId: 'late', userId: firstUser };
  // The second user is signed in, but the `userId` in the link decides. It replaces 'first' under
  // the plain path and leaves the second user's own key alone.
  await page.request('quillary:set-project-link', video, late);
  expect([await readSession(), await readSession(old)]).toEqual(['second', 'second']);
  await signIn(firstUser);
  // The first user never stored a link for `old`, so the one without a user is still what he gets.
  expect([await readSession(), await readSession(old)]).toEqual(['late', 'old']);
});

test('a script that is being written while its user signs out is his, and nobody else sees of it', async () => {
  const { page, service, video, jobs } = await startProgram();
  service.state.userId = firstUser!;
  await page.request('quillary:sign-in');
  const filePath = await page.request('quillary:create-proxy-path');
  makeVideo(filePath, '-f', 'lavfi', '-i', 'sine=d=0.2');
  const upload = () =>
    page.request('quillary:upload-for-ai', {
      filePath,
      projectName: 'Tour',
      owner: { videoPath: video, link: plainLink },
    });
  // Holds the first user's upload only; the second user's is processed in the usual way.
  service.interrupt('user-video-upload/process', { status: 200 });
  const first = upload();
  await expect.poll(() => jobs().at(-1)?.phase).toBe('processing');
  await page.request('quillary:sign-out');
  service.state.userId = secondUser!;
  await page.request('quillary:sign-in');
  expect(await page.request('quillary:get-background-job', video)).toBeNull();
  // Must not reach the first user's job. That is proved further down, where `first` still ends
  // well instead of as cancelled.
  await page.request('quillary:cancel-background-job', video);
  const second = await upload();
  expect(second).toMatchObject({ ok: true });

  // Takes the oldest key, which is the session of the first user's upload.
  const [id] = service.state.sessions.keys();
  // Finishes the first user's script while the second is signed in. The result goes to the first
  // user's link and job, and the second user's link stays as it is.
  service.sockets.tell(id!, 'progress', { stage: 'complete', percent: 100 });
  expect(await first).toEqual({ ok: true, value: { sessionId: id } });
  const readSession = async () =>
    (await page.request('quillary:get-project-link', video))?.sessionId;
  expect(await readSession()).toBe(second.ok && second.value.sessionId);
  service.state.userId = firstUser!;
  await page.request('quillary:sign-in');
  expect(await readSession()).toBe(id);
  expect(await page.request('quillary:get-background-job', video)).toMatchObject({
    phase: 'ready',
    sessionId: id,
  });
});

test('an article has its pictures and is saved where the user wants it, and nothing is paid for when he does not', async () => {
  const { page, shell, service, userData, approvedMedia } = await startProgram();
  await page.request('quillary:sign-in');
  const screenshotUrl = 'https://pictures.example/1.png';
  const article = { title: 'Tour', segments: [{ text: 'Press <b>', screenshotUrl }] };
  service.state.sessions.set('s1', {
    id: 's1',
    name: 'Tour',
    createdAt: '',
    file: null,
    instructions: null,
    article,
  });
  expect(approvedMedia.isApprovedMediaPath(screenshotUrl)).toBe(false);
  expect(await page.request('quillary:get-article', 's1')).toEqual({ ok: true, value: article });
  // Replacing the approved paths with an empty list must not withdraw the article's pictures.
  await approvedMedia.replaceApprovedMediaPaths([]);
  expect(approvedMedia.isApprovedMediaPath(screenshotUrl)).toBe(true);

  const download = (format: 'md' | 'pdf', title?: string) =>
    page.request('quillary:download-article', 's1', format, title);

  // `null` is a dialog closed without a choice. That is a success without a value, and the service
  // is not asked for an export.
  shell.dialogs.willAnswer(null);
  expect(await download('pdf', 'a/b:c')).toEqual({ ok: true, value: null });
  expect(service.count('export-article')).toBe(0);

  // Treats this test file as a folder, so nothing can be written there. The count of zero shows
  // that the failure comes before the export is requested.
  shell.dialogs.willAnswer(join(import.meta.filename, 'guide.md'));
  expect(await download('md')).toMatchObject({ error: { message: '' } });
  expect(service.count('export-article')).toBe(0);

  const typed = join(userData, 'guide');
  // One answer for each of the two downloads. The typed name has no extension, so each download
  // adds that of its format.
  shell.dialogs.willAnswer(typed, typed);
  expect(await download('md')).toEqual({ ok: true, value: `${typed}.md` });
  expect(await readFile(`${typed}.md`, 'utf8')).toContain('# Tour');
  expect(await download('pdf')).toEqual({ ok: true, value: `${typed}.pdf` });
  expect(await readFile(`${typed}.pdf`, 'utf8')).toContain('%PDF');
  // 'pdf' is valid for a download but not here. The cast lets the call past the type check, so
  // that the handler's own check is tested.
  expect(await page.request('quillary:export-article', 's1', 'pdf' as never)).toMatchObject({
    error: { message: 'Invalid format' },
  });
});
