/*
 * Checks what happens to recordings once they are on disk: how they are validated, found again,
 * pruned, matched with their sound files and described in diagnostics. FFmpeg makes a few short
 * samples once for all tests, and each test copies them into the recordings folder of its own
 * fresh context. Ages are simulated by setting file dates, and most pruning tests compare the
 * names left in the folder with the expected ones. The ffmpeg program has to be on the PATH.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import {
  copyFile,
  mkdir,
  readdir,
  readFile,
  rename,
  rm,
  symlink,
  utimes,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createFfmpegPrograms } from '../ffmpeg/nativePrograms';
import { markNeededRecordings } from '../projects/recordingReferences';
import { createTestContext } from '../testContext';
import { resolveAudioFallbackPaths } from './audioSidecars';
import { createRecordingFinalizer } from './finalizeRecording';
import { pruneAutoRecordings } from './pruneAutoRecordings';
import { appendRecordingDiagnosticsEvent, truncateProcessOutput } from './recordingDiagnostics';
import { validateRecordedOutput } from './validateRecordedOutput';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

/**
 * Made while the module loads, because the paths are needed before the hook that fills the folder
 * has run.
 */
const samples = mkdtempSync(join(tmpdir(), 'quillary-samples-'));
const sample = (name: string) => join(samples, name);

beforeAll(() => {
  const make = (name: string, ...args: string[]) =>
    execFileSync('ffmpeg', ['-v', 'error', ...args, sample(name)]);
  // 1.5 seconds at ten pictures a second. The tests below expect exactly this length and rate.
  const picture = ['-f', 'lavfi', '-i', 'testsrc=size=160x90:rate=10:duration=1.5'];
  const tone = ['-f', 'lavfi', '-i', 'sine=duration=1.5'];
  make('silent.webm', ...picture, '-c:v', 'libvpx');
  make('sounding.webm', ...picture, ...tone, '-c:v', 'libvpx', '-c:a', 'libopus');
  // Written as a live stream, the file gets no duration in its header, which is what makes it
  // unfit as a recording.
  make('endless.webm', ...picture, '-c:v', 'libvpx', '-live', '1');
  make('tone.wav', ...tone);
});
afterAll(() => rm(samples, { recursive: true, force: true }));

// Many tests provoke failures on purpose, and their reports would clutter the output.
beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * Gives each test its own context, so that none sees another's files. The PATH is passed on for
 * FFmpeg to be found, and the telemetry is a stub that only notes for which recordings it was
 * flushed.
 */
function start() {
  const context = createTestContext({ env: { PATH: process.env.PATH } });
  const programs = createFfmpegPrograms(context.shell);
  const telemetry = {
    flushCursorTelemetry: vi.fn(async () => undefined),
  };
  const folder = context.directories.defaultRecordings;
  return {
    ...context,
    programs,
    ffmpeg: programs.resolveFfmpegPath() as string,
    telemetry,
    finalizer: createRecordingFinalizer(context, programs, telemetry),
    // Without a sample the file holds just the four bytes of 'take': enough for pruning, which
    // goes by names and dates here, but nothing that can be played.
    async add(name: string, { daysOld = 0, from = '' } = {}) {
      const path = join(folder, name);
      await mkdir(dirname(path), { recursive: true });
      if (from) await copyFile(sample(from), path);
      else await writeFile(path, 'take');
      // utimes counts in seconds, Date.now() in milliseconds.
      const time = Date.now() / 1000 - daysOld * 24 * 60 * 60;
      await utimes(path, time, time);
      return path;
    },
    // Text is written as it is, so that broken JSON such as '{' can be tested; anything else
    // becomes JSON.
    write: async (name: string, content: unknown) => {
      const path = join(folder, name);
      await mkdir(dirname(path), { recursive: true });
      await writeFile(path, typeof content === 'string' ? content : JSON.stringify(content));
      return path;
    },
    names: async () => (await readdir(folder)).sort(),
  };
}

test('the telemetry goes with the recording, not with its webcam picture', async () => {
  const { add, finalizer, telemetry } = start();
  const screen = await add('recording-1.webm', { from: 'silent.webm' });
  expect(await finalizer.finalizeStoredRecording(screen)).toEqual({
    success: true,
    path: screen,
    message: expect.stringMatching(/^Video stored successfully \(\d{4,} bytes, 1\.50s\)$/),
  });
  const webcam = await add('recording-1-webcam.webm', { from: 'silent.webm' });
  expect(await finalizer.finalizeStoredRecording(webcam)).toMatchObject({ path: webcam });
  // Still the one call for the screen: finalizing the webcam file has added none.
  expect(telemetry.flushCursorTelemetry.mock.calls).toEqual([[screen]]);
});

// The sizes lie on both sides of a limit. 1023 bytes are refused for their size alone, while 1024
// pass that check and are refused by FFmpeg for what they hold.
test.each([
  ['an empty file', '', 'Recorded output is empty: '],
  ['1023 bytes', 'x'.repeat(1023), 'too small to contain playable video (1023 bytes): '],
  ['1024 bytes that are no video', 'x'.repeat(1024), 'Invalid data found'],
])('%s is refused with its reason and kept', async (_, content, reason) => {
  const { write, finalizer } = start();
  const path = await write('recording-1.webm', content);
  await expect(finalizer.finalizeStoredRecording(path)).rejects.toThrow(reason);
  // A refused file must be left untouched, since it may be all that is left of a recording.
  expect(await readFile(path, 'utf8')).toBe(content);
});

// Each sample lacks one of the two: the endless one has a picture but no length, the tone has a
// length but no picture.
test('a file needs a picture and a length to be a recording', async () => {
  const { ffmpeg } = start();
  await expect(validateRecordedOutput(sample('endless.webm'), ffmpeg)).rejects.toThrow(
    'Recorded output has an invalid duration',
  );
  await expect(validateRecordedOutput(sample('tone.wav'), ffmpeg)).rejects.toThrow();
});

// A check that was killed tells nothing about the file, unlike one that ended with an error, so it
// must not cost the recording.
test('a good recording is kept when FFmpeg is ended while it checks it', async () => {
  const { add, directories, ...context } = start();
  const programs = join(directories.temp, 'ffmpeg');
  await writeFile(programs, '#!/bin/sh\nkill -9 $$', { mode: 0o755 });
  const finalizer = createRecordingFinalizer(
    { ...context, directories },
    { resolveFfmpegPath: () => programs },
    context.telemetry,
  );
  const path = await add('recording-1.webm', { from: 'silent.webm' });
  expect(await finalizer.finalizeStoredRecording(path)).toMatchObject({
    success: true,
    path,
  });
});

test('a projects folder that can’t be understood costs no recording', async () => {
  const { add, write, finalizer, names } = start();
  await write('Projects/broken.quillary', '{');
  await add('recording-1.webm', { daysOld: 30 });
  const path = await add('recording-2.webm', { from: 'silent.webm' });
  expect(await finalizer.finalizeStoredRecording(path)).toMatchObject({ success: true });
  expect(await names()).toEqual(['Projects', 'recording-1.webm', 'recording-2.webm']);
});

// The folder fills up step by step. A text file is no recording at all, and four bytes are one
// that can't be played, which gives another message. In the end recording-2 wins: recording-3 is
// newer but broken, recording-1 is older, and the webcam file is newer and playable but is no
// recording of its own.
test('the newest recording that can be played is found', async () => {
  const { add, finalizer } = start();
  await add('notes.txt');
  expect(await finalizer.findNewestRecording()).toMatchObject({
    message: 'No recorded video found',
  });
  await add('recording-3.webm');
  expect(await finalizer.findNewestRecording()).toMatchObject({
    message: 'No usable recorded video found',
  });
  const path = await add('recording-2.webm', { daysOld: 1, from: 'silent.webm' });
  await add('recording-1.webm', { daysOld: 2, from: 'silent.webm' });
  await add('recording-4-webcam.webm', { from: 'silent.webm' });
  expect(await finalizer.findNewestRecording()).toEqual({ success: true, path });
});

// Every old file here has its own reason to stay, except recording-1, which goes with its
// companions. A .keep file appears beside those that a project refers to; the others stay without
// one.
test('old recordings go with their companions, all but those that someone needs', async () => {
  const context = start();
  const { add, write, names, activeMedia, directories } = context;
  const old = { daysOld: 15 };
  await add('recording-1.webm', old);
  for (const suffix of ['.webm.cursor.json', '.mic.wav', '.quillary-session.json']) {
    await write(`recording-1${suffix}`, '');
  }
  await add('recording-holiday.mov', old);
  await add('recording-2.webm', old);
  // The project's video is gone, yet its name alone, the same as the recording's, keeps
  // recording-2.
  await write('recording-2.quillary', { videoPath: '/gone.webm' });
  const linked = await add('recording-3.webm', old);
  // The project refers to the recording through a link and a file URL, so the path has to be
  // resolved before it matches.
  await symlink(linked, join(directories.temp, 'link.webm'));
  await write('Projects/a.quillary', {
    videoPath: `file://${join(directories.temp, 'link.webm')}`,
  });
  await add('recording-3-webcam.webm', old);
  const outside = join(directories.temp, 'b.quillary');
  const webcam = await add('recording-4-webcam.webm', old);
  // This project lies outside the recordings folder and is found only through the list of recent
  // projects. That list also names a project that doesn't exist, which must do no harm.
  await writeFile(outside, JSON.stringify({ editor: { webcam: { sourcePath: webcam } } }));
  await writeFile(
    join(directories.userData, 'recent-projects.json'),
    JSON.stringify({ paths: [outside, '/gone.quillary'] }),
  );
  // Kept because the editor has it open.
  activeMedia.currentVideoPath = await add('recording-5.webm', old);
  await add('recording-6.webm', old);
  const moved = await add('recording-8.webm', old);
  // No project file in this test mentions recording-8, so the marker made here is all that keeps
  // it.
  await markNeededRecordings({ videoPath: `file://${moved}` });
  await write('Projects/b.json', { videoPath: await add('recording-9.webm', old) });
  // Unreadable, but it doesn't hold up the pruning: recording-1 still goes.
  await write('Projects/broken.json', '{');
  // Twenty fresh recordings take up all the places of the newest, so that none of the old ones
  // stays merely for being recent. Their names are filtered out below.
  for (let n = 1; n <= 20; n++) await add(`recording-10${n}.webm`);

  // The second argument names recordings to spare, here recording-6, which nothing else protects.
  await pruneAutoRecordings(context, [join(directories.defaultRecordings, 'recording-6.webm')]);
  expect((await names()).filter((name) => !name.startsWith('recording-10'))).toEqual([
    'Projects',
    'recording-2.quillary',
    'recording-2.webm',
    'recording-3-webcam.webm',
    'recording-3.webm',
    'recording-3.webm.keep',
    'recording-4-webcam.webm',
    'recording-4-webcam.webm.keep',
    'recording-5.webm',
    'recording-6.webm',
    'recording-8.webm',
    'recording-8.webm.keep',
    'recording-9.webm',
    'recording-9.webm.keep',
    'recording-holiday.mov',
  ]);
});

test('recordings stay that projects beside them need, though both come from another home', async () => {
  const context = start();
  const { add, write, names } = context;
  // Higher numbers are newer: recording-30 is one day old and recording-1 thirty.
  for (let n = 1; n <= 30; n++) await add(`recording-${n}.webm`, { daysOld: 31 - n });
  // The folder in this path doesn't exist here, so the recording can be recognized only by its
  // file name.
  await write('Projects/film.quillary', { videoPath: '/home/ada/recordings/recording-2.webm' });
  await write('tour.quillary', {
    editor: { audioRegions: [{ audioPath: '/home/ada/recordings/recording-3.webm' }] },
  });
  await pruneAutoRecordings(context);
  const left = (await names()).filter((name) => name.endsWith('.webm'));
  // The twenty newest, 11 to 30, and the two that projects need.
  expect(left).toHaveLength(22);
  expect(left).toEqual(expect.arrayContaining(['recording-2.webm', 'recording-3.webm']));
  // Wherever the project goes now.
  expect(await names()).toContain('recording-2.webm.keep');
});

test('the twenty newest recordings stay, by their dates or their numbers, and a needed one keeps its place among them', async () => {
  const context = start();
  const { add, names, directories } = context;
  // The first forty are in order; the others were copied, the newest first, so that it has the oldest date.
  for (let n = 1; n <= 40; n++) await add(`recording-${n}.webm`, { daysOld: 100 - n });
  // By date the newest twenty are 21 to 40, which are 79 to 60 days old, while 41 to 60 seem to be
  // 141 to 160 days old. By number the newest are 41 to 60. Both groups stay, so a copy that has
  // mixed up the dates loses nothing.
  for (let n = 41; n <= 60; n++) await add(`recording-${n}.webm`, { daysOld: 100 + n });
  // The editor has it open by another way.
  const link = join(directories.temp, 'films');
  await symlink(directories.defaultRecordings, link);
  // The path differs from the one in the folder but leads to the same file, which must be
  // recognized as open.
  context.activeMedia.currentVideoPath = join(link, 'recording-7.webm');
  await pruneAutoRecordings(context);
  const left = (await names()).map((name) => Number(name.match(/\d+/)![0]));
  // 21 to 60, the union of both groups. Recording 7 comes on top because it is open.
  const newest = Array.from({ length: 40 }, (_, n) => n + 21);
  expect(left.sort((a, b) => a - b)).toEqual([7, ...newest]);
});

// The three are the oldest by date and by number, behind twenty fresh ones, so neither order would
// keep them. Only their having been finalized in this run does, and all 23 files stay.
test('what this run has recorded stays, although the clock says that it is old', async () => {
  const { add, finalizer, names } = start();
  for (let n = 1; n <= 20; n++) await add(`recording-9${n}.webm`);
  for (let n = 1; n <= 3; n++) {
    const path = await add(`recording-${n}.webm`, { daysOld: 9000 - n, from: 'silent.webm' });
    await finalizer.finalizeStoredRecording(path);
  }
  expect(await names()).toHaveLength(23);
});

test('a take with a webcam counts once, and goes or stays as a whole', async () => {
  const context = start();
  const { add, names } = context;
  for (let n = 1; n <= 22; n++) {
    await add(`recording-${n}.webm`, { daysOld: 23 - n });
    await add(`recording-${n}-webcam.webm`, { daysOld: 23 - n });
  }
  // Only the webcam file is marked, but the screen recording of the same take must stay with it.
  await markNeededRecordings({
    videoPath: join(context.directories.defaultRecordings, 'recording-1-webcam.webm'),
  });
  await pruneAutoRecordings(context);
  const left = await names();
  // The newest twenty takes are 3 to 22, and the marked first one makes 21. Each has two files,
  // and the marker is one more: 43 in all. If files were counted instead of takes, only ten takes
  // would fill the twenty places.
  expect(left).toHaveLength(2 * 21 + 1);
  expect(left.filter((name) => name.startsWith('recording-2.'))).toEqual([]);
});

test('a project in an earlier recordings folder keeps its recording, also while its disk is away', async () => {
  const context = start();
  const { add, names, directories, recordingsFolder } = context;
  const disk = join(directories.temp, 'disk');
  const project = join(disk, 'Projects/film.quillary');
  await mkdir(dirname(project), { recursive: true });
  // Saved first and then replaced by the default, the disk becomes an earlier folder that is still
  // known.
  await recordingsFolder.saveRecordingsDirectorySetting(disk);
  await recordingsFolder.saveRecordingsDirectorySetting(directories.defaultRecordings);
  // Names and dates put these twenty before everything that the test adds later, so the others
  // need another reason to stay.
  for (let n = 1; n <= 20; n++) await add(`recording-${Date.now() + 60_000 + n}.webm`);
  const videoPath = await add('recording-2.webm', { daysOld: 1 });
  await writeFile(project, JSON.stringify({ videoPath }));
  // Prunes anew at each call, so the order of the checks below matters.
  const keeps = async (name: string) => {
    await pruneAutoRecordings(context);
    return (await names()).includes(name);
  };

  // The project can't be read now. Its recording must stay all the same, because nobody can tell
  // whether it is needed.
  await rename(disk, `${disk} in a drawer`);
  expect(await keeps('recording-2.webm')).toBe(true);
  // A later one would have been marked when its project was saved.
  const later = `recording-${Date.now() + 1}.webm`;
  await add(later, { daysOld: 1 });
  expect(await keeps(later)).toBe(false);
  // With the disk back its projects can be read again. Now recording-3, which none of them
  // mentions, may go, and recording-2 gets its marker.
  await rename(`${disk} in a drawer`, disk);
  await add('recording-3.webm', { daysOld: 1 });
  expect(await keeps('recording-3.webm')).toBe(false);
  expect(await keeps('recording-2.webm.keep')).toBe(true);
});

// Each row has the sample used as the video, the sound files put beside it, and the files that the
// sound is expected from. A video with its own sound stands in for a .system.wav, but not for a
// .system.m4a. For the microphone .m4a comes before .wav. An empty answer means that no other file
// is needed.
test.each([
  ['silent.webm', ['.system.wav', '.mic.wav'], ['.system.wav', '.mic.wav']],
  ['sounding.webm', ['.system.wav', '.mic.wav'], ['.webm', '.mic.wav']],
  ['sounding.webm', ['.system.wav'], []],
  ['sounding.webm', ['.system.m4a', '.mic.m4a', '.mic.wav'], ['.system.m4a', '.mic.m4a']],
  // The launch bar recorded the voice: macOS' helper couldn't, or it could only be kept as it came.
  ['sounding.webm', ['.system.m4a', '.mic.wav'], ['.system.m4a', '.mic.wav']],
  ['sounding.webm', ['.system.wav', '.mic.webm'], ['.webm', '.mic.webm']],
  ['sounding.webm', ['.mic.m4a'], ['.mic.m4a']],
  ['silent.webm', [], []],
])('the sound of %s with %j is in %j', async (from, sidecars, expected) => {
  const { add, write, ffmpeg } = start();
  const path = await add('recording-1.webm', { from });
  const base = path.slice(0, -'.webm'.length);
  // Empty, and therefore expected in no row.
  await write('recording-1.system.webm', '');
  for (const suffix of sidecars) await write(`recording-1${suffix}`, 'sound');
  // The delay is rounded, 12.6 to 13, and is told only if the .mic.wav is among the files chosen.
  await write('recording-1.mic.wav.json', { startDelayMs: 12.6 });
  // A delay given as text is not taken for a number, so no row expects one for this file.
  await write('recording-1.system.wav.json', { startDelayMs: '12' });
  const { paths, startDelayMsByPath } = await resolveAudioFallbackPaths(path, ffmpeg);
  expect(paths).toEqual(expected.map((suffix) => base + suffix));
  expect(startDelayMsByPath).toEqual(
    expected.includes('.mic.wav') ? { [`${base}.mic.wav`]: 13 } : {},
  );
});

test('the diagnostics of a recording tell what its files hold', async () => {
  const { add, write, programs } = start();
  const video = await add('recording-1.webm', { from: 'silent.webm' });
  const microphonePath = await add('recording-1.mic.wav', { from: 'tone.wav' });
  // The earlier file has another version. Its event is dropped, not carried over, so that two
  // appended events make two and not three.
  const file = await write('recording-1.recording-diagnostics.json', { version: 2, events: [1] });
  const fields = { backend: 'browser-store', phase: 'mic-sidecar', microphonePath };
  await appendRecordingDiagnosticsEvent(video, fields, programs);
  // The path of the diagnostics file is the answer.
  expect(await appendRecordingDiagnosticsEvent(video, fields, programs)).toBe(file);
  const { events, latest, version } = JSON.parse(await readFile(file, 'utf8'));
  expect(version).toBe(1);
  expect(events).toHaveLength(2);
  expect(latest).toMatchObject({
    ...fields,
    media: {
      video: { exists: true, containerDurationSeconds: 1.5, stream: { frameRate: 10 } },
      systemAudio: null,
      microphone: { exists: true, containerDurationSeconds: 1.5, startDelayMs: null },
    },
  });
  // One character more than the limit: the end is what counts, so the leading 'a' goes and a note
  // is added. Exactly 12000 characters stay as they are.
  const text = `a${'b'.repeat(12_000)}`;
  expect(truncateProcessOutput(text)).toBe(
    `${text.slice(1)}\n[quillary: truncated to last 12000 chars]`,
  );
  expect(truncateProcessOutput(text.slice(1))).toBe(text.slice(1));
});
