import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { EditorState } from '../renderer/project/normalizeEditorState';
import { normalizeEditorState } from '../renderer/project/normalizeEditorState';
import { createProjectFile } from '../renderer/project/projectFile';
import { measureSound } from './media/measureSound';
import { runUnattendedExport } from './unattendedExport';

let folder: string;

const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args]);

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillary-exports-'));
  // Each second has a brightness and a tone of its own.
  ffmpeg(
    ...['-f', 'lavfi', '-i', 'color=black:s=320x180:r=30:d=6'],
    ...['-f', 'lavfi', '-i', 'aevalsrc=0.5*sin(2*PI*(300+100*floor(t))*t):s=48000:d=6'],
    ...['-vf', "format=gray,geq='40+30*floor(T)',format=yuv420p"],
    ...['-c:v', 'libx264', '-qp', '10', '-c:a', 'aac', '-b:a', '192k'],
    join(folder, 'recording.mp4'),
  );
  ffmpeg('-f', 'lavfi', '-i', 'sine=f=2000:d=1', '-af', 'volume=4', join(folder, 'added.wav'));
});
afterAll(() => rm(folder, { recursive: true, force: true }));

/** Exports an edit with the real program; its temporary files go to a folder of their own. */
async function exportEdit(
  name: string,
  edit: Partial<EditorState>,
  { recording = 'recording.mp4', ...more }: { recording?: string } & Record<string, string> = {},
) {
  const [project, OUTPUT, temp] = [`${name}.quillary`, `${name}.mp4`, `${name}-temp`].map((file) =>
    join(folder, file),
  ) as [string, string, string];
  await mkdir(temp);
  const plain = { padding: 0, borderRadius: 0, shadowIntensity: 0, showCursor: false };
  const state = normalizeEditorState({ ...plain, ...edit });
  await writeFile(project, JSON.stringify(createProjectFile(join(folder, recording), state)));
  const options = { PROJECT: project, OUTPUT, QUALITY: 'source', FPS: '30', ...more };
  const done = await runUnattendedExport(join(folder, 'home'), options, { TMPDIR: temp });
  const left = (await readdir(temp)).filter((file) => file.startsWith('quillary-export'));
  return { ...done, output: OUTPUT, left };
}

/** How bright the middle of every frame is. */
function readBrightness(video: string): number[] {
  const filter = 'crop=16:16,scale=1:1,format=gray';
  return [
    ...execFileSync('ffmpeg', ['-v', 'error', '-i', video, '-vf', filter, '-f', 'rawvideo', '-']),
  ];
}

test.each([
  ['frame by frame', 'frames', {}],
  ['as a whole', 'whole', { USE_NATIVE: '1' }],
])('an edit with cuts, speeds and an added sound is exported %s', async (_, name, more) => {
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
  const { exitCode, report, output, left, log } = await exportEdit(name, edit, more);
  expect(report).toMatchObject({
    ...{ success: true, phase: 'saved', outputPath: output },
    metrics: { encodeBackend: 'ffmpeg' },
  });
  expect([exitCode, left]).toEqual([0, []]);
  expect(log.trimEnd()).toMatch(new RegExp(`\\nSaved ${output}$`));

  const shown = readBrightness(output);
  const seconds = [...Array(30).fill(0), ...Array(15).fill(4), ...Array(15).fill(5)];
  expect(shown.length).toBe(60);
  const wrong = shown.filter((value, i) => Math.abs(value - (40 + 30 * seconds[i])) > 3);
  expect(wrong, shown.join()).toEqual([]);

  const sound = measureSound(output);
  expect(sound.duration).toBeCloseTo(2, 1);
  expect(sound.between(0.05, 0.45).tone).toBeCloseTo(300, -1);
  expect(sound.between(0.55, 0.95).tone).toBeGreaterThan(1900);
  expect(sound.between(1.55, 1.95).tone).toBeCloseTo(800, -1);
});

test('parts that are drawn at the same time follow each other in the video', async () => {
  const { report, output, left } = await exportEdit('long', {});
  expect([report.success, left]).toEqual([true, []]);
  const shown = readBrightness(output).map((value) => (value - 40) / 30);
  expect(shown.map(Math.round)).toEqual(
    Array.from({ length: 180 }, (_, index) => Math.floor(index / 30)),
  );
});

test('a recording that breaks off ends the export with the reason, and the old video stays', async () => {
  const whole = join(folder, 'index-first.mp4');
  ffmpeg('-i', join(folder, 'recording.mp4'), '-c', 'copy', '-movflags', '+faststart', whole);
  const data = await readFile(whole);
  await writeFile(join(folder, 'damaged.mp4'), data.subarray(0, 0.6 * data.length));
  await writeFile(join(folder, 'failed.mp4'), 'the old video');

  const { exitCode, report, output, left, log } = await exportEdit(
    'failed',
    {},
    {
      recording: 'damaged.mp4',
    },
  );
  expect(report).toMatchObject({ success: false, phase: 'export' });
  expect(report.success || report.error).toMatch(/^The recording is damaged: it breaks off at/m);
  expect([exitCode, left]).toEqual([1, []]);
  expect(log).toMatch(/No video was saved: [\s\S]*^The recording is damaged/m);
  expect(await readFile(output, 'utf8')).toBe('the old video');
});
