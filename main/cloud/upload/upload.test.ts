/*
 * Runs the upload against a test service with real files, real sockets and real FFmpeg, from the
 * small copy to the finished script. `openPipeline` signs in and gives the tests an upload they
 * can repeat, cancel and observe, while `service.interrupt` sets how coming requests are answered.
 * Tests of long waits fake the timers but leave `setImmediate` real, so that network traffic goes
 * on while the clock stands still.
 */
import { execFileSync } from 'node:child_process';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { examine } from '../../../tests/tools/cloudService/speech';
import { connectToTestService } from '../testing';
import { createUploadPipeline } from './createUploadPipeline';
import { buildFastProxyArgs, prepareFastProxy } from './fastProxy';
import { watchProcessing } from './watchProcessing';

// Each test runs FFmpeg several times.
vi.setConfig({ testTimeout: 60_000 });

const programs = { resolveFfmpegPath: () => 'ffmpeg' };

function makeVideo(path: string, size: string, ...sound: string[]) {
  const picture = ['-f', 'lavfi', '-i', `color=red:s=${size}:d=0.2:r=10`];
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...picture, ...sound, '-c:v', 'mjpeg', path]);
}

function probeSize(path: string): string {
  const fields = ['-select_streams', 'v', '-show_entries', 'stream=width,height', '-of', 'csv=p=0'];
  return execFileSync('ffprobe', ['-v', 'error', ...fields, path], { encoding: 'utf8' }).trim();
}

test('the small copy has even sides and all of the sound, whatever the recording has', async () => {
  const { userData } = await connectToTestService();
  const [video, copy] = [join(userData, 'take.mov'), join(userData, 'copy.mp4')];
  // 641 is cut to the even 640, and the height of about 360.4 that follows from it becomes 360.
  makeVideo(video, '641x361', '-f', 'lavfi', '-i', 'sine=d=0.2');
  await prepareFastProxy(programs, video, copy);
  expect([probeSize(copy), (await examine(copy)).hasSound]).toEqual(['640,360', true]);
  // FFmpeg's versions round a height of 481 to different sides.
  makeVideo(video, '1280x723');
  await prepareFastProxy(programs, video, copy);
  // The width is held at 854, which makes the height about 482.4. A recording without sound gives
  // a copy without an audio track, not a failure.
  expect([probeSize(copy), (await examine(copy)).hasSound]).toEqual(['854,482', false]);
  await writeFile(video, 'no video');
  await expect(prepareFastProxy(programs, video, copy)).rejects.toThrow('Could not prepare');

  const audioInputs = [
    { path: 'a.mp4', delayMs: 0 },
    { path: 'a.mic.wav', delayMs: 350.4 },
  ];
  // The video's own sound is read from input 0, so only the microphone's file is added, as input
  // 1. Its delay of 350.4 is rounded to 350, and a delay of 0 adds no filter.
  const args = buildFastProxyArgs({ videoPath: 'a.mp4', audioInputs, outputPath: 'b.mp4' });
  expect(args.join(' ')).toContain(
    '[0:a:0]aresample=48000[a0];[1:a:0]adelay=350:all=1,aresample=48000[a1];[a0][a1]amix=inputs=2:',
  );
});

async function openPipeline() {
  const { start, openServices, credentials, userData, ...rest } = await connectToTestService();
  const connection = start();
  await connection.account.signIn(credentials());
  const run = createUploadPipeline(connection, openServices(connection), rest.log);
  const filePath = join(userData, 'edit.mp4');
  makeVideo(filePath, '64x64', '-f', 'lavfi', '-i', 'sine=d=0.2');
  const stages: string[] = [];
  // Shared by all uploads of one pipeline: after `cancel`, later ones begin with an aborted
  // signal.
  const handle = new AbortController();
  const upload = (path = filePath) =>
    run({
      filePath: path,
      projectName: 'Tour',
      signal: handle.signal,
      // Percentages in between depend on how the file is cut into chunks, so only the ends are
      // kept.
      onStage({ stage, percent }) {
        if (percent === 0 || percent === 100) stages.push(`${stage} ${percent}`);
      },
    });
  return { ...rest, userData, filePath, upload, stages, cancel: () => handle.abort() };
}

test('an upload arrives whole, and its progress is told from the first byte to the script', async () => {
  const { upload, service, filePath, stages, log } = await openPipeline();
  const session = service.state.sessions.get(await upload())!;
  expect(await readFile(session.file!)).toEqual(await readFile(filePath));
  expect(session.instructions?.narrations).toHaveLength(1);
  // So small a file goes out in one chunk, and the first report is already 100.
  expect(stages[0]).toBe('uploading 100');
  expect(stages).toContain('transcribing 0');
  expect(stages.at(-1)).toBe('complete 100');
  // A single START shows that the whole run needed one connection, opened with the session's
  // token.
  expect(service.sockets.heard).toEqual([
    { type: 'START', sessionId: session.id, token: service.state.accessToken },
  ]);
  // Entries still waiting to be written would otherwise escape the check for secrets and tokens.
  await log.flushed();
  expect(await readFile(log.filePath, 'utf8')).not.toMatch(/secret|eyJ/);
});

test('an upload ends with the reason when the storage, the service or the user stops it', async () => {
  const { upload, service, userData, stages, cancel } = await openPipeline();
  service.interrupt('PUT /storage', { status: 403, body: 'x'.repeat(300) }, 'hang up');
  // The text is cut to 200 characters: the opening quote of the JSON string and 199 of the 300
  // letters.
  await expect(upload()).rejects.toThrow(/^Upload failed \(HTTP 403\): "x{199}$/);
  await expect(upload()).rejects.toMatchObject({ code: 'NETWORK' });
  await expect(upload(join(userData, 'gone.mp4'))).rejects.toThrow('ENOENT');
  // `videoS3Key` is left out, and without it the upload stops before a byte is sent.
  service.interrupt('presigned-url', { status: 200, body: { sessionId: 'a', uploadUrl: 'b' } });
  await expect(upload()).rejects.toThrow('Upload could not be prepared.');

  makeVideo(join(userData, 'silent.mov'), '64x64');
  await expect(upload(join(userData, 'silent.mov'))).rejects.toMatchObject({
    code: 'NO_SPEECH',
    details: { videoUrl: expect.stringMatching(/\/cdn\/uploads\/.*silent\.mov$/) },
  });

  // The request is accepted but no work follows, so the run stays at its wait for the script until
  // it is cancelled.
  service.interrupt('user-video-upload/process', { status: 200, body: {} });
  // Entries of the earlier uploads would satisfy the poll below too soon.
  stages.length = 0;
  const waiting = upload();
  await expect.poll(() => stages.at(-1)).toBe('processing 0');
  cancel();
  await expect(waiting).rejects.toMatchObject({ code: 'CANCELLED' });
  // The signal is still aborted, so this one fails with the signal's own error instead of the
  // watch's `CANCELLED`.
  await expect(upload()).rejects.toMatchObject({ name: 'AbortError' });
});

test('an upload goes on when only the answer is lost that its processing has begun', async () => {
  const { upload, service } = await openPipeline();
  service.interrupt('user-video-upload/process', { status: 502, isDone: true });
  expect(service.state.sessions.get(await upload())?.instructions).not.toBeNull();
  // A second session would mean that the video had been sent again.
  expect(service.state.sessions.size).toBe(1);

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    // This time nothing is heard from the service either, so the 502 is thrown once the minute for
    // a sign of life is over.
    service.interrupt('user-video-upload/process', { status: 502 });
    const never = upload();
    // The rejection comes while the loop below is running; without a handler by then, Node would
    // report it as unhandled.
    never.catch(() => undefined);
    // The first upload made one such request, and this is the second.
    await until(() => service.count('user-video-upload/process') === 2);
    // Its answer has to arrive first.
    for (let turn = 0; turn < 100; turn += 1) {
      await new Promise((resolve) => setImmediate(resolve));
      vi.advanceTimersByTime(1000);
    }
    // The loop moves the clock by 100 seconds, which leaves up to 40 turns for the answer to
    // arrive before the minute has to start.
    await expect(never).rejects.toMatchObject({ status: 502 });
  } finally {
    vi.useRealTimers();
  }
});

/** Waits without a timer, and so without moving the fake ones. */
async function until(isTrue: () => boolean) {
  while (!isTrue()) await new Promise((resolve) => setImmediate(resolve));
}

test('the processing is followed over a broken connection, and asked about when it is silent', async () => {
  const { service } = await connectToTestService();
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'] });
  try {
    const log: string[] = [];
    let isDone = false;
    const { ready, done } = watchProcessing({
      wsUrl: `${service.url.replace('http', 'ws')}/`,
      sessionId: 'a b',
      token: service.state.signIn().auth_token,
      onProgress: ({ stage, percent }) => log.push(`${stage} ${percent}`),
      onEvent: (type) => log.push(type),
      onLog: (kind) => log.push(kind),
      checkDone: async () => isDone,
    });
    await ready;
    await until(() => service.sockets.heard.length === 1);
    service.sockets.drop();
    await until(() => log.length === 2);
    expect(log).toEqual(['ws-open', 'ws-close']);
    // After one connection the delay is 1000 * 2 ** 1 = 2000 ms, so nothing may happen at 1999.
    vi.advanceTimersByTime(1999);
    expect(log).toHaveLength(2);
    vi.advanceTimersByTime(1);
    await until(() => service.sockets.heard.length === 2);

    service.sockets.tell('a%20b', 'pong', {});
    service.sockets.tell('a%20b', 'credits', {});
    // `pong` is swallowed and `credits` goes to `onEvent`. A `complete` below 100 percent is
    // reported but doesn't end the watch.
    service.sockets.tell('a%20b', 'progress', { stage: 'complete', percent: 99 });
    await until(() => log.length === 5);
    expect(log.slice(2)).toEqual(['ws-open', 'credits', 'complete 99']);
    isDone = true;
    // The clock stands at 2 s, so this passes the question due at 20 s, which now finds the work
    // done.
    vi.advanceTimersByTime(20_000);
    await done;
    // The end has to clear the ping, the question, the time limit and the reconnection; one left
    // over would keep running.
    expect(vi.getTimerCount()).toBe(0);
  } finally {
    vi.useRealTimers();
  }
});
