/*
 * Checks what the preview lets one hear. Tests write sounds with ffmpeg whose pitch or rhythm
 * tells the place in the file, let the page play an edit over them, and measure the recording that
 * comes back by tone, level and step. Times given to `measureSound` count from the start of
 * playback, while the rows of positions say where in the recording the playhead stands at such a
 * time. Folder and page are shared by all tests here.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { measureSound } from '../tools/measureSound';
import { openPageModule, type PageModule } from '../tools/pageModule';

let folder: string;
let browser: PageModule<typeof import('./previewSound.page')>;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillary-preview-sound-'));
  browser = await openPageModule('tests/pages/previewSound.page.ts');
});
afterAll(async () => {
  await browser?.close();
  await rm(folder, { recursive: true, force: true });
});

/**
 * Writes 8 s of sound from a formula and returns the address under which the page can load it, so
 * the page must be open already. ffmpeg separates filters by commas, hence a formula that contains
 * one must come in its own quotes. A file of the same name is overwritten.
 */
function makeSound(name: string, wave: string): string {
  const path = join(folder, name);
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-y',
    '-f',
    'lavfi',
    '-i',
    `aevalsrc=${wave}:s=48000:d=8`,
    path,
  ]);
  return browser.mediaUrl(path);
}

const clip = (id: string, startMs: number, endMs: number, sourceStartMs: number) => ({
  id,
  startMs,
  endMs,
  sourceStartMs,
  speed: 1,
});
const added = (id: string, startMs: number, endMs: number, audioPath: string) => ({
  ...{ id, startMs, endMs, audioPath },
  ...{ volume: 1, normalize: false, trackIndex: 0 },
});

// Expected, second by second: 300 Hz from the start; then only the music at 3000 Hz, as the clip
// is muted; then seconds 4 and 5 of the recording, with 300 + 100 × 4 = 700 Hz and 800 Hz.
test('the preview sounds as the edit says: cuts, a muted clip, added music', async () => {
  // The tone tells the second of the recording: 300 Hz in the first, 400 Hz in the next …
  const microphone = makeSound('a.mic.wav', '0.4*sin(2*PI*(300+100*floor(t))*t)');
  const music = makeSound('music.wav', '0.4*sin(2*PI*3000*t)');
  const recorded = await browser.call.playEdit(
    microphone,
    {
      clipRegions: [
        clip('clip-1', 0, 1000, 0),
        { ...clip('clip-2', 1000, 2000, 3000), muted: true },
        clip('clip-3', 2000, 4000, 4000),
      ],
      trimRegions: [{ id: 'trim-1', startMs: 1000, endMs: 3000 }],
      audioRegions: [added('audio-1', 1000, 2000, music)],
    },
    [
      [0, 0, 1],
      [1, 3, 1],
    ],
    4,
  );
  const path = join(folder, 'heard.webm');
  await writeFile(path, recorded);
  const sound = measureSound(path);
  for (const [second, tone] of [300, 3000, 700, 800].entries()) {
    // Starting and moving a sound takes a moment.
    const heard = sound.between(second + 0.3, second + 0.9);
    const where = `${heard.tone} Hz at ${heard.level} in second ${second}`;
    expect(Math.abs(heard.tone - tone), where).toBeLessThan(0.03 * tone);
    expect(Math.abs(heard.level - 0.4), where).toBeLessThan(0.08);
  }
});

test('a cut doesn’t click, a quiet voice is raised, and loud sounds together stay whole', async () => {
  // The cut goes from 1.002 s to 4 s. There the cosine stands at cos(0.8π) = -0.81 and at its peak
  // of 1, so joining them without a transition would be a clear step.
  const voice = makeSound('quiet.mic.wav', '0.05*cos(2*PI*200*t)');
  // Two of these together reach 1.8, far over the full scale of 1. The sum has to stay loud and
  // yet below 0.99, where it would be cut off.
  const loud = makeSound('loud.wav', '0.9*sin(2*PI*300*t)');
  const recorded = await browser.call.playEdit(
    voice,
    {
      clipRegions: [clip('clip-1', 0, 1002, 0), clip('clip-2', 1002, 4000, 4000)],
      audioRegions: [added('audio-1', 2000, 3000, loud), added('audio-2', 2000, 3000, loud)],
      defaultSourceAudioTrackSettings: { mic: { volume: 1, normalize: true } },
    },
    [
      [0, 0, 1],
      [1.002, 4, 1],
    ],
    3,
  );
  const path = join(folder, 'mixed.webm');
  await writeFile(path, recorded);
  const sound = measureSound(path);
  // The first span contains the cut at 1.002 s, the second lies where both loud sounds play.
  const [joint, together] = [sound.between(0.5, 1.7), sound.between(2.4, 2.9)];
  expect(joint.level).toBeCloseTo(0.2, 1);
  // The largest step between two samples of a pure tone is 2π × frequency × level / sample rate,
  // here at level 0.2 about 0.0052. A click would exceed one and a half times that.
  const stepOfTone = (2 * Math.PI * 200 * joint.level) / 48_000;
  expect(joint.step).toBeLessThan(1.5 * stepOfTone);
  expect(together.level).toBeGreaterThan(0.8);
  expect(together.level).toBeLessThan(0.99);
});

// The MP3 is written without the Xing header, which would hold a table of places for jumping. The
// other song has AC-3 sound in an M4A file.
test.each([
  ['whose bit rate changes', 'song.mp3', ['-q:a', '4', '-write_xing', '0']],
  ['that the browser can’t decode', 'song.m4a', ['-c:a', 'ac3']],
])('a song %s plays on from the place that was jumped to', async (_, name, format) => {
  const silence = makeSound('a.wav', '0');
  // The first half takes hardly any bytes, so that a guess would be far off.
  const song = join(folder, name);
  // Silent for 30 s, then a tone that rises by 100 Hz with each second, so that the pitch betrays
  // the place. The faint noise keeps the second half from being as small as the first.
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-y', '-f', 'lavfi', '-i'],
    "aevalsrc='gte(t,30)*(0.3*sin(2*PI*(300+100*floor(t-30))*t)+0.02*(random(0)-0.5))':s=48000:d=60",
    ...format,
    song,
  ]);
  const recorded = await browser.call.playEdit(
    silence,
    {
      clipRegions: [clip('clip-1', 0, 60_000, 0)],
      audioRegions: [added('audio-1', 0, 60_000, browser.mediaUrl(song))],
    },
    [[0, 32, 1]],
    2,
  );
  const path = join(folder, 'song.webm');
  await writeFile(path, recorded);
  // Playback starts at second 32, so this span is 33.3 to 33.7, where the tone has 300 + 100 × 3 =
  // 600 Hz. Five in a hundred more would be 630, within the 45 allowed, while a neighbouring
  // second is 100 off.
  const { tone } = measureSound(path).between(1.3, 1.7);
  // A sound that started late catches up, five in a hundred faster.
  expect(Math.abs(tone - 600)).toBeLessThan(45);
});

test('a recording whose sound the browser can’t decode is heard', async () => {
  const silence = makeSound('b.mic.wav', '0');
  const recording = join(folder, 'recording.mp4');
  const inputs = ['testsrc=s=64x64:d=8', 'sine=f=700:d=8'].flatMap((each) => [
    ...['-f', 'lavfi', '-i', each],
  ]);
  // The sound is AC-3 inside the recording itself. The silent microphone file is the second sound
  // that `playEdit` waits for.
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...inputs, '-c:a', 'ac3', recording]);
  const edit = { clipRegions: [clip('clip-1', 0, 8000, 0)] };
  const source = browser.mediaUrl(recording);
  const path = join(folder, 'recording.webm');
  await writeFile(path, await browser.call.playEdit(silence, edit, [[0, 2, 1]], 2, source));
  expect(Math.abs(measureSound(path).between(1.3, 1.7).tone - 700)).toBeLessThan(45);
});

test('slow knocks are heard when they are seen', async () => {
  // `mod` starts a new fading beat every half second, and `gte` takes away the one at 0, so the
  // first knock comes at 0.5 s.
  const knocks = makeSound('knocks.wav', "'0.8*sin(2*PI*1000*t)*exp(-100*mod(t,0.5))*gte(t,0.25)'");
  // At a quarter of the speed, knocks are 2 s apart for the listener. The second one is judged,
  // when playback has settled.
  const late = await browser.call.findLateKnocks(knocks, 0.25, 2);
  expect(Math.abs(late[1]!)).toBeLessThan(60);
});

// The busy time from 1.9 to 2.15 s covers the end of the first clip at 2 s, so the page can't stop
// the sound at that moment.
test.each([
  { speed: 0.25 },
  { speed: 0.25, busy: [1.9, 2.15] as const },
  { speed: 1, busy: [1.9, 2.15] as const },
])('what was cut away behind a clip isn’t heard: %o', async ({ speed, busy }) => {
  // Second 1 sounds at 1000 Hz, second 2 at 1500 and second 5 at 3000. So 1000 belongs to the
  // first clip, 1500 to what was cut away, and 3000 to the second clip.
  const steps = makeSound('steps.mic.wav', "'0.4*sin(2*PI*(500+500*floor(t))*t)'");
  // The first clip ends where the tone of 1500 Hz begins.
  const startMs = 2000 - 2000 * speed;
  // At speed 0.25 the first clip starts at 1500 ms and uses 500 ms of the recording in 2 s; at
  // speed 1 it starts at 0. Either way it ends at 2000.
  const recorded = await browser.call.playEdit(
    steps,
    {
      clipRegions: [
        { ...clip('clip-1', 0, 2000, startMs), speed },
        clip('clip-2', 2000, 4000, 5000),
      ],
      audioRegions: [added('audio-1', 0, 1000, makeSound('silence.wav', '0'))],
    },
    [
      [0, startMs / 1000, speed],
      [2, 5, 1],
    ],
    2.7,
    undefined,
    busy,
  );
  const path = join(folder, 'steps.webm');
  await writeFile(path, recorded);
  const sound = measureSound(path);
  expect(sound.levelOf(1000, 1.4, 1.9)).toBeGreaterThan(0.3);
  expect(sound.levelOf(1500, 1.9, 2.2)).toBeLessThan(0.03);
  expect(sound.levelOf(1000, 2.08, 2.2)).toBeLessThan(0.05);
  expect(sound.levelOf(3000, 2.3, 2.6)).toBeGreaterThan(0.3);
});

test('a jump while playing is heard on, however long the page is busy with it', async () => {
  // Silent up to second 6, the place that is jumped to. A tone can be heard only if the jump has
  // reached the sound.
  const tone = makeSound('jump.mic.wav', "'0.4*sin(2*PI*1000*t)*gte(t,6)'");
  const recorded = await browser.call.playEdit(
    tone,
    {
      clipRegions: [clip('clip-1', 0, 1000, 0), clip('clip-2', 1000, 4000, 5000)],
      audioRegions: [added('audio-1', 0, 1000, makeSound('silence.wav', '0'))],
    },
    [
      [0, 0, 1],
      [0.8, 6, 1],
    ],
    2,
    undefined,
    [0.8, 1.8],
  );
  const path = join(folder, 'jump.webm');
  await writeFile(path, recorded);
  // This span lies inside the busy time of 0.8 to 1.8 s, so the sound must go on while the page's
  // own code stands still.
  expect(measureSound(path).levelOf(1000, 1.2, 1.7)).toBeGreaterThan(0.3);
});

test('the sound device sleeps while nothing is played, also before the first time', async () => {
  const { page, call } = browser;
  // After a reload nothing has been played yet. The clock is replaced before the mixer is first
  // opened, so that its timers obey `fastForward` and the test needn't wait ten seconds.
  await page.reload();
  await page.clock.install();
  expect(await call.readMixerState()).toBe('running');
  await page.clock.fastForward(10_000);
  await expect.poll(call.readMixerState).toBe('suspended');
});
