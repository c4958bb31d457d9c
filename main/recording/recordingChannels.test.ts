/*
 * Drives the recording channels as a page would, against real files in test folders, and checks
 * the replies, the folder's contents and what a later page or start is offered. A test opens a
 * context, sends a film in parts, and then ends it, closes its window or leaves it lying for
 * another start. Pending films lie under ".part" and the pointer's way under ".cursor.part" until
 * both are completed. Rescuing is tried after becomeReady, which the tests call themselves because
 * they set up the folder first. Faults are staged with real obstacles, such as folders and links
 * at a file's name, or with spies on the methods of file handles.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import {
  copyFile,
  type FileHandle,
  mkdir,
  open as openFile,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  symlink,
  writeFile,
} from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { ALL_FORMATS, BufferSource, EncodedPacketSink, Input } from 'mediabunny';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RecordingEnd } from '../../bridge/records/recording';
import { registerIpcHandlers } from '../app/registerIpcHandlers';
import { readRecordingSessionSidecar } from '../projects/recordingSession';
import { readWindowTitle } from '../projects/windowTitle';
import { createTestContext } from '../testContext';
import { createWebmIndex } from './webmIndex';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000 });

/** 1.4 s with three keyframes, as the browser's recorder delivers it. */
const recordedFile = fileURLToPath(new URL('fixtures/asRecorded.webm', import.meta.url));
/**
 * Read once and shared by the tests. The subarrays they send are views of this buffer, so changing
 * one would change the film for the tests that follow.
 */
const recorded = await readFile(recordedFile);

// Several tests provoke failures on purpose, and what is logged about them would drown the test
// output.
beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
});
// The spies on file handles and on the clock reach beyond one test: without this, a full or silent
// disk would stay so for the next one.
afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * Stands for one start of the program, with folders of its own. The app isn't ready yet, so a test
 * can first put files into the folder and then call becomeReady. Another window of the same
 * program comes from context.page() instead of a second open().
 */
function open() {
  const context = createTestContext({ env: { PATH: process.env.PATH }, isReady: false });
  const folder = context.directories.defaultRecordings;
  const onRecordingState = vi.fn();
  registerIpcHandlers(context, onRecordingState);
  const page = context.page();
  return {
    ...context,
    context,
    folder,
    page,
    onRecordingState,
    // A folder that doesn't exist counts as empty, so tests can ask before anything was written.
    // Sorting makes the lists comparable, since readdir promises no order.
    names: async () => (await readdir(folder).catch(() => [])).sort(),
    // Sends one part after the other and waits for each reply, so the parts arrive in order. 1000
    // bytes in parts of 700 make one of 700 and one of 300. It expects every part to be accepted,
    // so a test of refused parts has to call the channel itself.
    async send(name: string, data: Uint8Array, partLength: number) {
      for (let at = 0; at < data.length; at += partLength) {
        const part = data.subarray(at, at + partLength);
        const reply = await page.request('append-recorded-video', part, name);
        expect(reply.success).toBe(true);
      }
    },
  };
}

/** What is called on any open file. */
async function findFileMethods(): Promise<FileHandle> {
  // Any open handle leads to the prototype that all file handles share. A spy on it therefore also
  // reaches files that are opened later or were opened before, and the handle itself can be closed
  // at once.
  const file = await openFile('/dev/null');
  await file.close();
  return Object.getPrototypeOf(file);
}

/** From now on the disk has no room for files that are longer than this. */
async function fillDisk(longest: number) {
  type Write = (data: Uint8Array, from: number, length: number, position: number) => unknown;
  const methods = (await findFileMethods()) as { write: Write };
  const { write } = methods;
  // Has to be a function with its own "this", because the real write needs the file handle it was
  // called on. It fills up as a disk does: with 100 as the longest, 80 bytes at position 60 are
  // cut to 40, and the next write at 100 throws. The short write is no error, so the caller must
  // go on with the rest to find out.
  vi.spyOn(methods, 'write').mockImplementation(async function (
    this: unknown,
    ...[data, from, length, position]
  ) {
    const room = longest - position;
    if (room <= 0) throw new Error('ENOSPC');
    return write.call(this, data, from, Math.min(length, room), position);
  });
}

/** Its length in seconds, and the times of the keyframes to jump to for 0.2, 0.7 and 1.2 s. */
async function readVideo(path: string) {
  const source = new BufferSource(await readFile(path));
  const input = new Input({ formats: ALL_FORMATS, source });
  const packets = new EncodedPacketSink((await input.getPrimaryVideoTrack())!);
  // getKeyPacket gives the last keyframe at or before a time, so jumping to 0.2, 0.7 and 1.2 s in
  // the whole film lands on 0, 0.579 and 1.079. A film that lacks its later part shows other times
  // here.
  const keyframes = await Promise.all([0.2, 0.7, 1.2].map((time) => packets.getKeyPacket(time)));
  return keyframes.map((packet) => packet?.timestamp);
}
const keyframes = [0, 0.579, 1.079];
/**
 * The usual ending of a whole film. Some tests and loops declare an "end" of their own, which
 * hides this one.
 */
const end = { state: 'finished', durationMs: 1430 } as const;

// The smaller the parts, the more often the film is cut in the middle of an element, so the result
// must not depend on where the cuts are.
test.each([7, 700, 10_000])(
  'a recording that comes in parts of %i bytes gets its length and can be sought',
  async (partLength) => {
    const { page, send, names, folder } = open();
    const name = 'recording-5.webm';
    await send(name, recorded, partLength);
    // Until it is ended, the film lies under its pending name. The end then gives it its final
    // one, and the pending name must be gone.
    expect(await names()).toContain(`${name}.part`);
    const reply = await page.request('end-recorded-video', name, end);
    expect(reply).toMatchObject({ success: true, path: join(folder, name) });
    expect(reply.message).toMatch(/\(\d+ bytes, 1\.43s\)/);
    expect(await names()).not.toContain(`${name}.part`);
    expect(await readVideo(join(folder, name))).toEqual(keyframes);
  },
);

// The page states a duration, and the clock tells how much time has really passed, here 20.5 s.
// 20,000 ms fits into that and is believed. 3,600,000 ms doesn't, so the length comes from the
// film itself. 1200 ms is less than the film holds, so the film wins again.
test.each([
  ['ends when it was stopped, also when the last picture was long before', 20_000, / 20\.00s/],
  ['is no longer than what was recorded, whatever the clock says', 3_600_000, / 1\.\d\ds/],
  ['is as long as what is in it, when pictures still came after the stop', 1200, / 1\.[34]\ds/],
])('a recording %s', async (_, durationMs, message) => {
  const { page, send } = open();
  // The clock stands at 0 while the parts arrive and jumps to 20,500 ms before the end. Set after
  // the first part, it would give the recording another beginning.
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  await send('recording-5.webm', recorded, 700);
  now.mockReturnValue(20_500);
  const end = { state: 'finished', durationMs } as const;
  const reply = await page.request('end-recorded-video', 'recording-5.webm', end);
  expect(reply.message).toMatch(message);
});

/** A window is chosen, and shows another page by the time it is recorded. */
function chooseWindow({ context, shell }: ReturnType<typeof open>) {
  const window = { displayId: '', thumbnail: null, appIcon: null };
  // The id is the same in both places but the names differ, so a test can tell whether the title
  // was read afresh when the recording began or taken from the earlier choice.
  context.activeMedia.selectedSource = { id: 'window:7:0', name: 'New tab' };
  shell.capture.sources = [{ id: 'window:7:0', name: 'Postcards', ...window }];
}

test('a recording of a window keeps what the window was called', async () => {
  const recorder = open();
  chooseWindow(recorder);
  await recorder.send('recording-5.webm', recorded, 700);
  const path = join(recorder.folder, 'recording-5.webm');
  // The replies to the parts don't tell when the title is stored, so the test asks until it is
  // there.
  await vi.waitFor(async () => expect(await readWindowTitle(path)).toBe('Postcards'));
});

// The states are played in the order given. In the last case the end arrives before the first
// part, so the parts that come later must not bring the recording back.
test.each<[string, ('recording' | RecordingEnd['state'])[]]>([
  ['cancelled', ['recording', 'cancelled']],
  ['thrown away before its window closes', ['recording', 'thrownAway']],
  ['thrown away while its first part is on its way', ['thrownAway', 'recording']],
])('a recording that is %s leaves nothing behind', async (_, states) => {
  const recorder = open();
  const { context, shell, page, send, names } = recorder;
  shell.app.becomeReady();
  // With a window chosen, a title is kept beside the recording as well, which makes one more file
  // that has to disappear.
  chooseWindow(recorder);
  await page.request('set-recording-state', true);
  for (const state of states) {
    if (state === 'recording') {
      await send('recording-5.webm', recorded, 700);
      // Nine empty bytes are no film, but together with the offset they give the recording a
      // webcam file and session details that must be cleaned up, too.
      const webcam = [new Uint8Array(9), 'recording-5-webcam.mp4', { timeOffsetMs: 40 }] as const;
      await page.request('append-recorded-video', ...webcam);
      continue;
    }
    for (const name of ['recording-5.webm', 'recording-5-webcam.mp4']) {
      await page.request('end-recorded-video', name, { state } as RecordingEnd);
    }
  }
  await page.request('set-recording-state', false);
  page.window.destroy();
  // Asked from another window once the first is gone, since what a window leaves behind is offered
  // to the next one. Both the offer and the folder have to be empty.
  expect(await context.page().request('get-rescued-recordings')).toEqual([]);
  expect(await names()).toEqual([]);
});

test('a recording that was thrown away is whole when it is finished all the same', async () => {
  const { page, send, names, folder } = open();
  const name = 'recording-5.webm';
  await page.request('set-recording-state', true);
  await send(name, recorded.subarray(0, 1000), 700);
  await page.request('set-recording-state', false);
  // Throwing away must not destroy the 1000 bytes at once: the page goes on sending and finishes
  // after all, and the result needs the beginning of the film.
  await page.request('end-recorded-video', name, { state: 'thrownAway' });
  await send(name, recorded.subarray(1000), 700);
  const path = join(folder, name);
  const reply = await page.request('end-recorded-video', name, end);
  expect(reply).toMatchObject({ success: true, path });
  expect(await readVideo(path)).toEqual(keyframes);
  // The pointer's way has to survive being thrown away just as the film does, although following
  // it had already stopped.
  expect((await page.request('get-cursor-telemetry', path)).samples).not.toEqual([]);
  expect(await names()).toEqual([name, `${name}.cursor.json`]);
});

test('what was recorded outlives its window, stops with it, and is offered to the next one', async () => {
  const { context, shell, page, send, folder, onRecordingState } = open();
  shell.app.becomeReady();
  await page.request('set-recording-state', true);
  await send('recording-5.webm', recorded.subarray(0, 1500), 700);
  page.window.destroy();
  // Closing the window ends the recording state at once, without any request from the page.
  // Nothing is awaited between the two lines.
  expect(onRecordingState.mock.lastCall).toEqual([false, 'Screen']);
  const next = context.page();
  const video = join(folder, 'recording-5.webm');
  expect(await next.request('get-rescued-recordings')).toEqual([video]);
  // The first 1500 bytes already reach the third keyframe, so the shortened film still has all
  // three.
  expect(await readVideo(video)).toEqual([...keyframes.slice(0, 2), 1.079]);
  expect((await next.request('get-cursor-telemetry', video)).samples).not.toEqual([]);
  // Until it is forgotten, the recording stays on offer. Asking for the list or for the pointer's
  // samples in this same run doesn't replace this step.
  await next.request('forget-rescued-recording', video);
  expect(await next.request('get-rescued-recordings')).toEqual([]);
});

test('a recording is also kept when its window closes while the first part is being written', async () => {
  const { context, shell, page, folder } = open();
  shell.app.becomeReady();
  const name = 'recording-5.webm';
  // Isn't awaited on purpose: the window has to close while the write is under way. Waiting for it
  // afterwards lets the part settle before the next window asks.
  const stored = page.request('append-recorded-video', recorded, name);
  page.window.destroy();
  await stored;
  expect(await context.page().request('get-rescued-recordings')).toEqual([join(folder, name)]);
});

const readPointer = async (page: ReturnType<typeof open>['page'], video: string) => {
  const { samples } = await page.request('get-cursor-telemetry', video);
  // Reduces the samples to the different horizontal places. A pointer that stayed at the left edge
  // gives [0], one that was also seen at x = 900 gives a second value, and a recording without
  // samples gives [].
  return [...new Set(samples.map(({ cx }) => cx))];
};

/**
 * What happens between sending the first part and closing the window. It gets the pending request,
 * so each case decides for itself whether the part has arrived by then.
 */
type Leave = (recorder: ReturnType<typeof open>, firstPart: Promise<unknown>) => unknown;
test.each([
  ['while the disk is slow', () => {}],
  [
    'after its folder was renamed',
    async ({ folder }, firstPart) => {
      // The part has to be stored before the rename, or the folder would get its new name before
      // the file is in it. The test still looks for the recording under the old folder name
      // afterwards.
      await firstPart;
      await rename(folder, `${folder} of ada`);
    },
  ],
  [
    'after a pause that was told late',
    async ({ page, shell }, firstPart) => {
      await firstPart;
      await sleep(100);
      // The moment of the pause is noted here but told only after the pointer has moved. Samples
      // from in between have been taken already and must be dropped again, or 900 would show up
      // beside 0.
      const pausedAt = Date.now();
      // The pointer's place in the very millisecond of the pause still counts.
      await sleep(10);
      shell.pointer.moveTo({ x: 900, y: 500 });
      await sleep(100);
      await page.request('pause-cursor-capture', pausedAt);
    },
  ],
] satisfies [string, Leave][])(
  'a recording whose window goes %s keeps its pointer, and the next one gets none of another',
  async (_, leave) => {
    const recorder = open();
    const { context, shell, page, folder } = recorder;
    shell.app.becomeReady();
    shell.pointer.moveTo({ x: 0, y: 0 });
    await page.request('set-recording-state', true);
    const firstPart = page.request('append-recorded-video', recorded, 'recording-5.webm');
    await leave(recorder, firstPart);
    page.window.destroy();
    await firstPart;
    const next = context.page();
    await next.request('get-rescued-recordings');
    // It is stopped before its pointer was followed.
    await next.request('append-recorded-video', recorded, 'recording-6.webm');
    // No recording state was set for this one, so it has to end up without samples. Those of the
    // recording before it must not slip in.
    await next.request('end-recorded-video', 'recording-6.webm', end);
    shell.pointer.moveTo({ x: 900, y: 500 });
    // Following starts for recording 7 with the pointer at its new place. If it were still tied to
    // recording 5, the first expectation below would find a second value.
    await next.request('set-recording-state', true);
    await next.request('append-recorded-video', recorded, 'recording-7.webm');
    expect(await readPointer(next, join(folder, 'recording-5.webm'))).toEqual([0]);
    expect(await readPointer(next, join(folder, 'recording-6.webm'))).toEqual([]);
  },
);

// In the finished case the window closes between two steps of completing: the film has its final
// name, but the page hasn't got its reply. In the other case nothing was ended at all.
test.each([false, true])(
  'a recording whose window has gone keeps its own pointer once the next one has begun (finished: %s)',
  async (isFinished) => {
    const { context, shell, page, send, folder, names } = open();
    shell.app.becomeReady();
    shell.pointer.moveTo({ x: 0, y: 0 });
    await page.request('set-recording-state', true);
    await send('recording-5.webm', recorded, 700);
    let stored: Promise<unknown> | undefined;
    if (isFinished) {
      await page.request('set-recording-state', false);
      stored = page.request('end-recorded-video', 'recording-5.webm', end);
      const isInPlace = async () => expect(await names()).toContain('recording-5.webm');
      // Asks every millisecond to catch that short moment. With a longer interval the end could be
      // through before the window closes.
      await vi.waitFor(isInPlace, { interval: 1 });
    }
    page.window.destroy();
    shell.pointer.moveTo({ x: 900, y: 500 });
    const next = context.page();
    await next.request('set-recording-state', true);
    // "stored" is undefined when nothing was ended, which Promise.all accepts. Both must have
    // settled before the pointer is read, because either may still be completing the recording.
    await Promise.all([stored, next.request('get-rescued-recordings')]);
    expect(await readPointer(next, join(folder, 'recording-5.webm'))).toEqual([0]);
  },
);

test.each([
  ['has gone', ({ window }) => window.destroy()],
  ['has crashed', ({ window }) => window.page.emit('crashed', { reason: 'crashed' })],
] satisfies [string, (page: ReturnType<typeof open>['page']) => void][])(
  'a part that arrives after its window %s leaves the recording as it is',
  async (_, leave) => {
    const { context, shell, page, send, folder } = open();
    shell.app.becomeReady();
    const name = 'recording-5.webm';
    await send(name, recorded.subarray(0, 1500), 700);
    leave(page);
    // Comes from a page that is already given up. The recording must stay playable, whether or not
    // its completion has begun.
    await page.request('append-recorded-video', recorded.subarray(1500), name);
    // After a crash the window is still there and closes only now. In the other case this is a
    // second destroy, which must do no harm.
    page.window.destroy();
    expect(await context.page().request('get-rescued-recordings')).toEqual([join(folder, name)]);
    expect((await readVideo(join(folder, name))).slice(0, 2)).toEqual(keyframes.slice(0, 2));
  },
);

test('the pointer is kept beside its own recording, also after one that can’t be played', async () => {
  const { page, send, folder } = open();
  // It was stopped before its first picture.
  await send('recording-5.webm', recorded.subarray(0, 300), 300);
  // 300 bytes hold no picture, so there is nothing to play and the end is refused. What matters is
  // that this failure leaves the next recording's pointer alone.
  const reply = await page.request('end-recorded-video', 'recording-5.webm', end);
  expect(reply.success).toBe(false);
  await page.request('set-recording-state', true);
  await send('recording-6.webm', recorded, 700);
  // The journal has to appear under the name of recording 6. Were the pointer still tied to the
  // failed recording, the wait below would run out.
  const journal = join(folder, 'recording-6.webm.cursor.part');
  await vi.waitFor(async () => expect(await readFile(journal, 'utf8')).toContain('timeMs'));
});

test('a disk that doesn’t answer is asked once at a time, and no other film waits for it', async () => {
  const { page, send, folder } = open();
  const methods = await findFileMethods();
  // A promise that never settles, neither well nor badly, as with a network disk that hangs.
  const silence = () => new Promise<never>(() => {});
  const asked = vi.spyOn(methods, 'utimes').mockImplementation(silence);
  vi.spyOn(methods, 'appendFile').mockImplementation(silence);
  await page.request('set-recording-state', true);
  await send('recording-5.webm', recorded, 700);
  // Long enough for a check that is repeated meanwhile to come round again. Asking a file anew
  // although its first question is still open would show in the calls.
  await sleep(2500);
  // Files of other tests may be open, too.
  const files = asked.mock.contexts;
  // The contexts are the handles that utimes was called on. Equal sizes mean that no handle occurs
  // twice, and the line below makes sure that there was a call at all.
  expect(files).toHaveLength(new Set(files).size);
  expect(files).not.toEqual([]);
  await page.request('set-recording-state', false);
  const other = page.request('get-cursor-telemetry', join(folder, 'recording-4.webm'));
  // The film has no telemetry, which is an empty success and not an error. The limit of 10 seconds
  // makes the test fail soon if this answer waits for the silent disk.
  expect(await other).toEqual({ success: true, samples: [] });
}, 10_000);

test('a recording without a pointer is offered by the next start, too', async () => {
  const { page, send, names } = open();
  await send('recording-5.webm', recorded, 700);
  page.window.destroy();
  // The journal beside a finished film is what marks it as not yet handed over. It therefore has
  // to be there even when no pointer was followed, or the next start would offer nothing.
  await vi.waitFor(async () =>
    expect(await names()).toEqual(['recording-5.webm', 'recording-5.webm.cursor.part']),
  );
});

test.each([
  ['deleted', (folder: string) => rm(folder, { recursive: true })],
  ['moved away', (folder: string) => rename(folder, `${folder}-old`)],
])('a recording whose folder is %s meanwhile is saved all the same', async (_, lose) => {
  const { page, send, folder } = open();
  const name = 'recording-5.webm';
  await send(name, recorded.subarray(0, 1000), 700);
  // The first 1000 bytes go with the folder, yet they belong to the film. An open file can still
  // be read on POSIX systems after it was deleted or moved, so they aren't lost.
  await lose(folder);
  await send(name, recorded.subarray(1000), 700);
  const path = join(folder, name);
  const reply = await page.request('end-recorded-video', name, end);
  // The path is the old one again, but hasMoved tells the page that the file was put there anew.
  expect(reply).toMatchObject({ success: true, path, hasMoved: true });
  expect(await readVideo(path)).toEqual(keyframes);
});

test('nothing is left of a recording that is thrown away after its folder was renamed', async () => {
  const { page, send, folder } = open();
  await send('recording-5.webm', recorded, 700);
  await rename(folder, `${folder}-old`);
  const part = { state: 'thrownAway' } as const;
  await page.request('end-recorded-video', 'recording-5.webm', part);
  page.window.destroy();
  // The file can't be found under its old path any more, but its content can still be removed
  // through the open handle. So what remains is an empty file in the renamed folder.
  const left = () => stat(join(`${folder}-old`, 'recording-5.webm.part'));
  await vi.waitFor(async () => expect((await left()).size).toBe(0));
});

test('a recording whose folder refuses its last change is saved elsewhere, and only once', async () => {
  const { shell, page, send, folder } = open();
  const name = 'recording-5.webm';
  await send(name, recorded, 700);
  // No file can take the place of a folder.
  await mkdir(join(folder, name));
  const path = join(shell.app.getFolder('downloads'), name);
  const reply = await page.request('end-recorded-video', name, end);
  expect(reply).toMatchObject({ success: true, path, hasMoved: true });
  expect(await readVideo(path)).toEqual(keyframes);
  // The copy in the downloads folder is the only full one. The pending file is emptied, so a later
  // start can't rescue the same film again.
  expect((await stat(join(folder, `${name}.part`))).size).toBe(0);
});

test('a recording is offered by the next start until the editor has got it', async () => {
  const { page, send, folder } = open();
  await send('recording-5.webm', recorded, 700);
  await page.request('end-recorded-video', 'recording-5.webm', end);
  const startNext = async () => {
    const next = open();
    // The new start has a folder of its own and is pointed to the old one before it gets ready,
    // because that is when it looks for recordings.
    await next.context.recordingsFolder.saveRecordingsDirectorySetting(folder);
    next.shell.app.becomeReady();
    return next.page;
  };
  const path = join(folder, 'recording-5.webm');
  const next = await startNext();
  expect(await next.request('get-rescued-recordings')).toEqual([path]);
  // Fetching the samples counts as the editor having got the recording. It must hold for this
  // start and, through the files, for one that comes later.
  await next.request('get-cursor-telemetry', path);
  for (const later of [next, await startNext()])
    expect(await later.request('get-rescued-recordings')).toEqual([]);
});

test('the pointer’s way is kept until it is stored, however early a recording is opened', async () => {
  const { shell, page, send, folder, names } = open();
  await send('recording-5.webm', recorded, 700);
  await page.request('end-recorded-video', 'recording-5.webm', end);
  const path = join(folder, 'recording-5.webm');
  const samples = [{ timeMs: 3, cx: 0.5, cy: 0.5 }];
  // Replaces the journal with a known one, so the samples can be compared exactly. This has to
  // happen after the end, when the recording no longer writes to it.
  await writeFile(`${path}.cursor.part`, JSON.stringify(samples));
  const ask = () => page.request('get-cursor-telemetry', path);
  // The disk has no room for it.
  await mkdir(`${path}.cursor.json`);
  await ask();
  shell.app.becomeReady();
  // Storing has failed because a folder lies in the way. The journal must have survived that, and
  // with it the offer.
  expect(await page.request('get-rescued-recordings')).toEqual([path]);
  await rm(`${path}.cursor.json`, { recursive: true });
  // The first answer comes from the journal and stores it. The second has to be the same from the
  // stored file, and by then the journal is gone.
  expect(await ask()).toEqual({ success: true, samples });
  expect(await ask()).toEqual({ success: true, samples });
  expect(await names()).toEqual(['recording-5.webm', 'recording-5.webm.cursor.json']);
});

test('the files of a recording stay together when another folder is chosen meanwhile', async () => {
  const { context, page, send, folder } = open();
  await send('recording-5.webm', recorded.subarray(0, 1000), 700);
  const other = join(context.directories.temp, 'other');
  await context.recordingsFolder.saveRecordingsDirectorySetting(other);
  await send('recording-5.webm', recorded.subarray(1000), 700);
  // The webcam's first part comes after the change of folder, but it belongs to recording 5 and
  // has to go where the screen's film began.
  await send('recording-5-webcam.webm', recorded, 700);
  for (const name of ['recording-5.webm', 'recording-5-webcam.webm']) {
    const reply = await page.request('end-recorded-video', name, end);
    expect(reply).toMatchObject({ success: true, path: join(folder, name) });
  }
});

test('what a killed program was recording is finished and offered at the next start', async () => {
  const first = open();
  await first.send('recording-4.webm', recorded, 700);
  await first.page.request('end-recorded-video', 'recording-4.webm', end);
  await first.send('recording-5.webm', recorded, 700);
  const webcam = 'recording-5-webcam.webm';
  // The fraction shows that the offset is rounded when it is stored: 40.3 becomes 40 in the
  // session read below.
  const part = { timeOffsetMs: 40.3 } as const;
  await first.page.request('append-recorded-video', recorded, webcam, part);
  const webcamGaps = [{ startMs: 500, endMs: null }];
  const unplugged = { ...part, webcamGaps };
  // A part without bytes only brings news about the webcam. The gap is still open, as its end is
  // null, and has to be kept like that.
  await first.page.request('append-recorded-video', new Uint8Array(), webcam, unplugged);
  const left = await readFile(join(first.folder, 'recording-5.webm.part'));
  // The second start stands for the program after it was killed. It gets copies of the files in a
  // folder of its own, since the first one is still running in this process and holds its files
  // open.
  const next = open();
  await mkdir(next.folder, { recursive: true });
  for (const name of [`${webcam}.part`, 'recording-5.quillary-session.json']) {
    await copyFile(join(first.folder, name), join(next.folder, name));
  }
  // Its end had not reached the disk.
  const halfWritten = Buffer.concat([left.subarray(0, 1800), Buffer.alloc(3000)]);
  await writeFile(join(next.folder, 'recording-5.webm.part'), halfWritten);
  await writeFile(join(next.folder, 'notes.part'), 'mine');
  // One webcam had no picture yet, and one recording was thrown away.
  for (const name of ['4-webcam.mp4.part', '3.webm.thrown', '3-webcam.mp4.thrown']) {
    await writeFile(join(next.folder, `recording-${name}`), 'x'.repeat(2000));
  }
  for (const number of [3, 4]) {
    await writeFile(join(next.folder, `recording-${number}.quillary-session.json`), '{}');
  }
  // Another one has found the disk full.
  for (const end of ['webm.part', 'title.txt']) {
    await writeFile(join(next.folder, `recording-2.${end}`), '');
  }
  // And one had a single picture.
  await writeFile(join(next.folder, 'recording-1.webm.part'), left.subarray(0, 512 + 300));
  // One was complete, and its user had yet to be told.
  const sample = (timeMs: number) => ({ timeMs, cx: 0.5, cy: 0.5, interactionType: 'move' });
  // One whole line and one that breaks off in the middle. The samples at 0 and 33 ms count, and
  // the broken one at 66 ms is dropped without spoiling the others.
  const journal = `${JSON.stringify([sample(0), sample(33)])}\n[{"timeMs":66,"c`;
  for (const number of [1, 2, 3, 4, 5]) {
    await writeFile(join(next.folder, `recording-${number}.webm.cursor.part`), journal);
  }
  await copyFile(join(first.folder, 'recording-4.webm'), join(next.folder, 'recording-4.webm'));
  next.shell.app.becomeReady();
  const rescued = join(next.folder, 'recording-5.webm');
  // The newest comes first, by the number in the name. Recording 4 is on the list because of its
  // journal, though its film was complete.
  const offered = [rescued, join(next.folder, 'recording-4.webm')];
  expect(await next.page.request('get-rescued-recordings')).toEqual(offered);
  for (const path of offered) {
    const { samples } = await next.page.request('get-cursor-telemetry', path);
    expect(samples).toEqual([sample(0), sample(33)]);
    await next.page.request('forget-rescued-recording', path);
  }
  expect(await readRecordingSessionSidecar(rescued)).toMatchObject({
    webcamPath: join(next.folder, webcam),
    timeOffsetMs: 40,
    webcamGaps,
  });
  // Recordings 1 to 3 are gone with all their files. Recording 4 has lost its webcam without a
  // picture and the session that told of it, while the foreign "notes.part" isn't touched.
  expect(await next.names()).toEqual([
    'notes.part',
    'recording-4.webm',
    'recording-4.webm.cursor.json',
    webcam,
    'recording-5.quillary-session.json',
    'recording-5.webm',
    'recording-5.webm.cursor.json',
  ]);
  expect((await readVideo(rescued)).slice(0, 2)).toEqual(keyframes.slice(0, 2));
  expect((await stat(rescued)).size).toBeLessThan(halfWritten.length);
});

/** The files that a program leaves when it is killed at each step of completing one. */
function completeInSteps(): Buffer[] {
  // Replays the writes that complete a film, one at a time and in their order. Each step is a copy
  // of the one before with one more write in it, so n writes give n + 1 files, from the pending
  // film to the finished one.
  const index = createWebmIndex();
  const file = Buffer.from(index.add(recorded));
  const steps = [file];
  for (const { position, data } of index.finish(end.durationMs).writes) {
    // A write may lie inside the file or go beyond its end: 20 bytes at 990 make a file of 1000
    // bytes grow to 1010.
    const next = Buffer.alloc(Math.max(steps.at(-1)!.length, position + data.length));
    steps.at(-1)!.copy(next);
    data.forEach((byte, at) => {
      next[position + at] = byte;
    });
    steps.push(next);
  }
  return steps;
}

test('a start spoils nothing: neither a complete recording, nor a running or a broken one', async () => {
  const running = open();
  const { folder } = running;
  await running.send('recording-5.webm', recorded.subarray(0, 1000), 700);
  const steps = completeInSteps();
  // The names run from recording-10 on, one for each step. All of them begin with "recording-1",
  // by which they are left out of the list of the other files below.
  const complete = steps.map((_, step) => join(folder, `recording-1${step}.webm`));
  for (const [step, path] of complete.entries()) await writeFile(`${path}.part`, steps[step]!);
  // A single byte is no recording, so this file and its journal disappear.
  await writeFile(join(folder, 'recording-6.webm.part'), recorded.subarray(0, 1));
  // Not a film at all, but too much to throw away. It gets its final name with its content
  // unchanged, and isn't offered.
  await writeFile(join(folder, 'recording-7.webm.part'), 'x'.repeat(2000));
  // It was thrown away in a folder that got another name, brought back, and put beside what was left there.
  for (const end of ['', '.thrown']) await writeFile(join(folder, `recording-8.webm${end}`), end);
  // A program that keeps folders on several computers alike has brought back what it was at first.
  const brought = join(folder, 'recording-9.webm');
  await writeFile(brought, 'whole');
  // Two files claim the same recording. Neither may replace the other, so both stay as they are.
  await writeFile(`${brought}.part`, recorded.subarray(0, 2000));
  for (const number of [5, 6, 7]) {
    await writeFile(join(folder, `recording-${number}.webm.cursor.part`), '[]');
  }

  const next = open();
  await next.context.recordingsFolder.saveRecordingsDirectorySetting(folder);
  next.shell.app.becomeReady();
  expect(await next.page.request('get-rescued-recordings')).toEqual(complete.toReversed());
  for (const path of complete) expect(await readVideo(path)).toEqual(keyframes);
  const last = await readFile(complete.at(-1)!);
  // The last step was complete already, so finishing it again must not change a single byte.
  expect(last.equals(steps.at(-1)!)).toBe(true);
  const others = (await running.names()).filter((name) => !name.startsWith('recording-1'));
  expect(others).toEqual([
    'recording-5.webm.cursor.part',
    'recording-5.webm.part',
    'recording-7.webm',
    'recording-7.webm.cursor.part',
    'recording-8.webm',
    'recording-9.webm',
    'recording-9.webm.part',
  ]);
  expect(await readFile(join(folder, 'recording-7.webm'), 'utf8')).toBe('x'.repeat(2000));
  expect(await readFile(brought, 'utf8')).toBe('whole');

  // The first program goes on with recording 5 while the second has looked through the same
  // folder. It can only be finished whole if the second left the pending file alone.
  await running.send('recording-5.webm', recorded.subarray(1000), 700);
  const reply = await running.page.request('end-recorded-video', 'recording-5.webm', end);
  expect(await readVideo(reply.path!)).toEqual(keyframes);
});

test('what others have put into the folder stops no start, and leads to none of the user’s own files', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const { shell, page, folder, names } = open();
  await mkdir(folder, { recursive: true });
  const place = (name: string) => join(folder, name);
  const own = join(shell.app.getFolder('downloads'), 'own.webm');
  await mkdir(dirname(own), { recursive: true });
  const [unfinished, finished] = [completeInSteps()[0]!, completeInSteps().at(-1)!];
  // The user's file begins like a pending film, so it would be completed if the link to it were
  // followed. The notes behind it show any change, since completing cuts or overwrites what comes
  // after the film.
  await writeFile(own, Buffer.concat([unfinished, Buffer.from('notes')]));
  await symlink(own, place('recording-1.webm.part'));
  const pipes = ['2.webm.part', '3.webm.cursor.part', '4.webm', '5.webm.cursor.json'];
  // Opening a named pipe to read it normally waits until somebody writes into it. One careless
  // open would hold up the start for good.
  for (const name of pipes) execFileSync('mkfifo', [place(`recording-${name}`)]);
  await mkdir(place('recording-6-webcam.webm'));
  for (const name of ['4.webm', '5.webm', '6-webcam.webm'])
    await writeFile(place(`recording-${name}.cursor.part`), '[{"timeMs":3}]');
  for (const name of ['3.webm', '5.webm']) await writeFile(place(`recording-${name}`), finished);
  await writeFile(place('recording-7.webm.part'), unfinished);
  shell.app.becomeReady();
  // Recording 7 is completed first, and 5 and 3 are whole already. The journal of 3 and the
  // telemetry file of 5 are pipes, which must keep neither from being offered. A pipe and a folder
  // with a recording's name, 4 and 6, are left out.
  const offered = [7, 5, 3].map((number) => place(`recording-${number}.webm`));
  expect(await page.request('get-rescued-recordings')).toEqual(offered);
  for (const path of offered)
    expect(await page.request('get-cursor-telemetry', path)).toMatchObject({ success: true });
  expect((await readFile(own)).subarray(unfinished.length).toString()).toBe('notes');
  expect(await names()).toContain('recording-1.webm.part');
});

test('a recording goes into files of its own, whatever others have put at their names', async () => {
  const { shell, page, folder, names } = open();
  const own = join(shell.app.getFolder('downloads'), 'own.txt');
  await Promise.all([dirname(own), folder].map((path) => mkdir(path, { recursive: true })));
  await writeFile(own, 'three years of work');
  const name = 'recording-5.webm';
  // Each name the recording will use is a link to the user's file. The links have to be replaced,
  // because writing through any of them would overwrite that file.
  for (const end of ['', '.part', '.cursor.part', '.cursor.json'])
    await symlink(own, join(folder, name + end));
  await page.request('set-recording-state', true);
  await page.request('append-recorded-video', recorded, name);
  await page.request('set-recording-state', false);
  expect(await page.request('end-recorded-video', name, end)).toMatchObject({ success: true });
  expect((await readPointer(page, join(folder, name))).length).toBeGreaterThan(0);
  expect(await names()).toEqual([name, `${name}.cursor.json`]);
  await symlink(own, join(folder, 'recording-6.webm'));
  // Stores a whole film in one request, which is another way to the disk and has to replace the
  // link just the same.
  await page.request('store-recorded-video', recorded, 'recording-6.webm');
  expect(await readFile(own, 'utf8')).toBe('three years of work');
});

test('a page can only write recordings, and hears why one is refused', async () => {
  const { page, names } = open();
  // Another type, no number, a way out of the folder, and a space or line break at the end: the
  // whole name has to fit, not just its beginning.
  for (const name of [
    'recording-5.mov',
    'recording-new.webm',
    '../recording-5.webm',
    'recording-5.webm ',
    'recording-5.webm\n',
  ]) {
    expect(await page.request('store-recorded-video', recorded, name)).toMatchObject({
      success: false,
      message: 'Failed to store video',
      error: expect.stringContaining('Invalid recording file name'),
    });
  }
  expect(await names()).toEqual([]);
  const empty = await page.request('store-recorded-video', new Uint8Array(), 'recording-6.webm');
  expect(empty.error).toContain('is empty');

  await fillDisk(0);
  // The reply to this part isn't looked at. A page that missed it must still learn the reason when
  // it ends the recording, so the error has to be remembered until then.
  await page.request('append-recorded-video', recorded, 'recording-7.webm');
  const refused = page.request('end-recorded-video', 'recording-7.webm', end);
  expect((await refused).error).toContain('ENOSPC');
});

test.each([
  ['recording-5.webm', 100],
  ['recording-5.mp4', 600],
])('%s can be played up to where it has filled the disk', async (name, room) => {
  const { page, send, folder } = open();
  const path = join(folder, name);
  // Such an MP4 has its header up front and starts a new fragment at each keyframe, so it can be
  // written to a pipe and played without its end.
  const fragments = ['-f', 'mp4', '-movflags', 'empty_moov+frag_keyframe', '-'];
  const film = name.endsWith('.mp4')
    ? execFileSync('ffmpeg', ['-v', 'error', '-i', recordedFile, '-c', 'copy', ...fragments])
    : recorded;
  // An MP4 comes in whole fragments.
  const taken = name.endsWith('.mp4') ? film.lastIndexOf('moof') - 4 : 1000;
  await send(name, film.subarray(0, taken), taken);
  // Measured on the file itself, which needn't be as long as what was sent. From here on the disk
  // takes just "room" more bytes, so the next part breaks off in its middle.
  await fillDisk((await stat(`${path}.part`)).size + room);
  const refused = await page.request('append-recorded-video', film.subarray(taken), name);
  expect(refused.error).toContain('ENOSPC');
  // The refused part doesn't make the recording fail: what was stored before it is still
  // completed.
  expect(await page.request('end-recorded-video', name, end)).toMatchObject({
    success: true,
    path,
  });
  // Decodes the whole film and discards it. At this level FFmpeg would complain about a broken
  // end, so an empty stderr means that the cut-off part was removed cleanly.
  const look = ['-v', 'warning', '-i', path, '-f', 'null', '-'];
  expect(spawnSync('ffmpeg', look, { encoding: 'utf8' })).toMatchObject({
    status: 0,
    stderr: '',
  });
});

test('every window hears that a recording has begun or ended', async () => {
  const { page, onRecordingState } = open();
  await page.request('set-recording-state', true);
  // Choosing another source in the middle of a recording changes the name that is sent with its
  // end. "Screen" is the name as long as none was chosen.
  await page.request('select-source', { id: 'screen:1:0', name: 'Left display' });
  await page.request('set-recording-state', false);
  expect(page.received('recording-state-changed')).toEqual([
    [{ recording: true, sourceName: 'Screen' }],
    [{ recording: false, sourceName: 'Left display' }],
  ]);
  expect(onRecordingState.mock.calls).toEqual([
    [true, 'Screen'],
    [false, 'Left display'],
  ]);
});

test('the telemetry of a video can be changed, removed, and be missing or broken', async () => {
  const { page, folder } = open();
  await mkdir(folder, { recursive: true });
  const video = join(folder, 'take.webm');
  const samples = [{ timeMs: 3, cx: 0.5, cy: 0.5 }];
  // Neither a missing path nor a video without telemetry is an error.
  expect(await page.request('get-cursor-telemetry')).toEqual({ success: true, samples: [] });
  expect(await page.request('get-cursor-telemetry', video)).toEqual({ success: true, samples: [] });
  await page.request('set-cursor-telemetry', video, samples);
  // A file URL has to lead to the same telemetry as the plain path it was stored under.
  expect(await page.request('get-cursor-telemetry', `file://${video}`)).toEqual({
    success: true,
    samples,
  });
  // Broken telemetry is told apart from missing telemetry: success is false, but the samples are
  // still a list that the page can use.
  await writeFile(`${video}.cursor.json`, '{');
  expect(await page.request('get-cursor-telemetry', video)).toMatchObject({
    success: false,
    samples: [],
  });
  // Setting an empty list removes the file instead of storing "[]". The folder is empty then, as
  // the video itself never existed.
  await page.request('set-cursor-telemetry', video, []);
  expect(await readdir(folder)).toEqual([]);
});
