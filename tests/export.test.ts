/*
 * Exports small synthetic recordings through `exportEdit` and checks the saved videos by decoding
 * them again. As brightness and pitch tell which second of the recording is shown or heard, a
 * wrong cut, speed or order turns up as a wrong number. The tests share one temporary folder,
 * filled before the first of them and removed after the last. `readBrightness` reduces a frame to
 * one number, while `compareFrames` sets two exports against each other pixel by pixel.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { EditorState } from '../renderer/project/normalizeEditorState';
import { numberFramesFilter } from './tools/binaryStrip';
import { exportEdit } from './tools/exportEdit';
import { measureSound } from './tools/measureSound';

let folder: string;

const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args]);

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillary-exports-'));
  // Each second has a brightness and a tone of its own.
  ffmpeg(
    ...['-f', 'lavfi', '-i', 'color=black:s=320x180:r=30:d=6'],
    ...['-f', 'lavfi', '-i', 'aevalsrc=0.5*sin(2*PI*(300+100*floor(t))*t):s=48000:d=6'],
    ...['-vf', "format=gray,geq='40+30*floor(T)',format=yuv420p"],
    ...['-c:v', 'libx264', '-qp', '10', '-colorspace', 'bt709', '-c:a', 'aac', '-b:a', '192k'],
    join(folder, 'recording.mp4'),
  );
  // FFmpeg's sine source has an amplitude of 1/8, so four times that is 0.5, as loud as the
  // recording's own tone.
  ffmpeg('-f', 'lavfi', '-i', 'sine=f=2000:d=1', '-af', 'volume=4', join(folder, 'added.wav'));
});
afterAll(() => rm(folder, { recursive: true, force: true }));

/** How bright the middle of every frame is. */
function readBrightness(video: string): number[] {
  // The crop is taken from the middle, and one gray pixel is one byte, so byte i of the output is
  // the brightness of frame i.
  const filter = 'crop=16:16,scale=1:1,format=gray';
  return [
    ...execFileSync('ffmpeg', ['-v', 'error', '-i', video, '-vf', filter, '-f', 'rawvideo', '-']),
  ];
}

test.each([
  ['frame by frame', 'frames', {}],
  ['as a whole', 'whole', { USE_NATIVE: '1' }],
])('an edit with cuts, speeds and an added sound is exported %s', async (_, name, more) => {
  // The 500 ms between the clips yield no frames. The first clip gives 30 frames of second 0; the
  // second runs through 2000 ms of the recording in 1000, so it gives 15 frames each of seconds 4
  // and 5, which makes 60 together.
  const edit: Partial<EditorState> = {
    // The recording's first second, and its last two in one.
    clipRegions: [
      { id: 'clip-1', startMs: 0, endMs: 1000, speed: 1 },
      { id: 'clip-2', startMs: 1500, endMs: 2500, sourceStartMs: 4000, speed: 2 },
    ],
    audioRegions: [
      {
        id: 'audio-1',
        startMs: 500,
        endMs: 1500,
        audioPath: join(folder, 'added.wav'),
        volume: 1,
        normalize: false,
        trackIndex: 0,
      },
    ],
  };
  const { exitCode, report, output, left, log } = await exportEdit(folder, name, edit, more);
  expect(report).toMatchObject({
    ...{ success: true, phase: 'saved', outputPath: output },
    metrics: { encodeBackend: 'ffmpeg' },
  });
  expect([exitCode, left]).toEqual([0, []]);
  expect(log.trimEnd()).toMatch(new RegExp(`\\nSaved ${output}$`));

  const shown = readBrightness(output);
  const seconds = [...Array(30).fill(0), ...Array(15).fill(4), ...Array(15).fill(5)];
  expect(shown.length).toBe(60);
  // Seconds are 30 steps of brightness apart, so a tolerance of 3 forgives the encoder but no
  // frame from a neighbouring second: frame 45 shows second 5 and has to lie between 187 and 193.
  const wrong = shown.filter((value, i) => Math.abs(value - (40 + 30 * seconds[i])) > 3);
  expect(wrong, shown.join()).toEqual([]);

  const sound = measureSound(output);
  expect(sound.duration).toBeCloseTo(2, 1);
  // The windows keep 50 ms away from the changes at 0.5, 1 and 1.5 seconds. A precision of -1
  // allows less than 5 Hz either way, so the doubled speed must leave the pitch of second 5 at 800
  // instead of raising it to 1600.
  expect(sound.between(0.05, 0.45).tone).toBeCloseTo(300, -1);
  expect(sound.between(0.55, 0.95).tone).toBeGreaterThan(1900);
  expect(sound.between(1.55, 1.95).tone).toBeCloseTo(800, -1);
});

/** For each frame of two videos, how much their pictures differ at most, from 0 to 255. */
function compareFrames(one: string, other: string): number[] {
  const size = { width: 160, height: 90 };
  const filter = `scale=${size.width}:${size.height}:flags=area,format=gray`;
  // A frame takes 160 * 90 = 14,400 bytes. Node's default limit of 1 MiB would be reached after 72
  // frames, so the buffer is larger.
  const [pixels, others] = [one, other].map((video) =>
    execFileSync('ffmpeg', ['-v', 'error', '-i', video, '-vf', filter, '-f', 'rawvideo', '-'], {
      maxBuffer: 2 ** 26,
    }),
  ) as [Buffer, Buffer];
  expect(pixels.length).toBe(others.length);
  const frameBytes = size.width * size.height;
  return Array.from({ length: pixels.length / frameBytes }, (_, frame) => {
    let largest = 0;
    for (let i = frame * frameBytes; i < (frame + 1) * frameBytes; i++) {
      largest = Math.max(largest, Math.abs(pixels[i]! - others[i]!));
    }
    return largest;
  });
}

test('a film that is rendered as a whole shows the pictures that the page would draw', async () => {
  // Each picture shows its number. Its pixels are wide, and its file begins late.
  const [numbered, late] = ['numbered.mp4', 'late.mp4'].map((name) => join(folder, name));
  ffmpeg(
    ...['-f', 'lavfi', '-i', 'color=black:s=320x240:r=30:d=5', '-vf', numberFramesFilter()],
    ...['-c:v', 'libx264', '-qp', '12', '-colorspace', 'bt709', '-aspect', '16:9', numbered!],
  );
  // Copying the streams with an offset moves their timestamps by 67 ms, about two frames, and
  // leaves the pictures as they are.
  ffmpeg('-itsoffset', '0.067', '-i', numbered!, '-c', 'copy', late!);
  const edit: Partial<EditorState> = {
    padding: { top: 20, bottom: 20, left: 20, right: 20, linked: true },
    ...{ borderRadius: 10, shadowIntensity: 0.5 },
    cropRegion: { x: 0, y: 0.2, width: 1, height: 0.6 },
    clipRegions: [
      { id: 'clip-1', startMs: 0, endMs: 710, speed: 1 },
      { id: 'clip-2', startMs: 710, endMs: 1300, sourceStartMs: 710, speed: 2 },
      { id: 'clip-3', startMs: 1300, endMs: 2000, sourceStartMs: 3003, speed: 1.5 },
    ],
  };
  const drawn = await exportEdit(folder, 'page', edit, { recording: 'late.mp4' });
  const whole = await exportEdit(folder, 'main', edit, { recording: 'late.mp4', USE_NATIVE: '1' });
  // Checked before the comparison, which by itself would also pass if both exports had gone the
  // same way.
  expect(whole.report).toMatchObject({
    metrics: { finalizationStageMs: { ffmpegAudioMuxBreakdown: { chunkCount: 1 } } },
  });
  const differences = compareFrames(drawn.output, whole.output);
  expect(differences.length).toBeGreaterThan(45);
  // Edges may lie half a pixel apart. Another picture would have black for white.
  expect(Math.max(...differences), differences.join()).toBeLessThan(130);
});

test('parts that are drawn at the same time follow each other in the video', async () => {
  const { report, output, left } = await exportEdit(folder, 'long', {});
  expect([report.success, left]).toEqual([true, []]);
  // Undoes the formula of the recording: 100 becomes 2, the second that the frame comes from. The
  // 180 frames must then show 0 to 5 for 30 frames each, without a gap or a swap.
  const shown = readBrightness(output).map((value) => (value - 40) / 30);
  expect(shown.map(Math.round)).toEqual(
    Array.from({ length: 180 }, (_, index) => Math.floor(index / 30)),
  );
});

// The options decide whether the shortened file can still be opened. `faststart` puts the index of
// an MP4 in front, where the cut can't take it away. The WebM muxer refuses H.264 and AAC, so
// Matroska is written under that name.
test.each([
  ['mp4', ['-movflags', '+faststart']],
  ['webm', ['-f', 'matroska']],
])(
  'a recording that breaks off, as %s, ends the export with the reason, and the old video stays',
  async (format, options) => {
    const whole = join(folder, `whole.${format}`);
    ffmpeg('-i', join(folder, 'recording.mp4'), '-c', 'copy', ...options, whole);
    const data = await readFile(whole);
    const recording = `damaged.${format}`;
    await writeFile(join(folder, recording), data.subarray(0, 0.6 * data.length));
    // Lies where the export would write, so the last check on it can tell whether a failed export
    // touched it.
    await writeFile(join(folder, `${format}.mp4`), 'the old video');

    const failed = await exportEdit(folder, format, {}, { recording });
    const { exitCode, report, output, left, log } = failed;
    expect(report).toMatchObject({ success: false, phase: 'export' });
    expect(report.success || report.error).toMatch(/^The recording is damaged: it breaks off at/m);
    expect([exitCode, left]).toEqual([1, []]);
    expect(log).toMatch(/^No video was saved: The recording is damaged/m);
    expect(await readFile(output, 'utf8')).toBe('the old video');

    // The message advises to cut the film before the damage, which has to help.
    const beginning = [{ id: 'clip-1', startMs: 0, endMs: 3000, speed: 1 }];
    const edit = { clipRegions: beginning };
    const cut = await exportEdit(folder, `${format}2`, edit, { recording });
    expect(cut.report.success).toBe(true);
  },
);
