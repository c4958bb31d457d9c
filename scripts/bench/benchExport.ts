/**
 * How fast a whole export is, from the recording to the finished file: 20 s at 1920 × 1080 with
 * zooms, a cursor, a webcam, a shadow and sound. FFmpeg does what comes nearest to it in the same run,
 * because only the ratio can be compared between machines. `-- 600 quality 4k` takes another length in
 * seconds, another mode and a recording and an export of 3840 × 2160.
 */

import { execFileSync } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { CursorTelemetrySample } from '../../bridge/records/recording';
import { EXPORT_ENCODING_MODES } from '../../renderer/project/exportOptions';
import { DEFAULT_CROP_REGION } from '../../renderer/project/frameDefaults';
import { normalizeEditorState } from '../../renderer/project/normalizeEditorState';
import { createProjectFile } from '../../renderer/project/projectFile';
import type { ZoomRegion } from '../../renderer/project/types';
import { listTree, memoryByName } from '../../tests/tools/processes';
import { runUnattendedExport } from '../../tests/tools/unattendedExport';

const FRAME_RATE = 30;
const WALLPAPER = fileURLToPath(
  new URL('../../public/wallpapers/sonoma-horizon.jpg', import.meta.url),
);

const options = process.argv.slice(2);
const seconds = options.map(Number).find(Boolean) ?? 20;
const mode = EXPORT_ENCODING_MODES.find((name) => options.includes(name)) ?? 'balanced';
/** Pixels for each one of Full HD, in both directions. */
const scale = options.includes('4k') ? 2 : 1;
const [width, height] = [1920 * scale, 1080 * scale];
const folder = await mkdtemp(join(tmpdir(), 'quillary-bench-'));
const [recording, webcam, project, output] = [
  'recording.mp4',
  'webcam.mp4',
  'edit.quillary',
  'export.mp4',
].map((name) => join(folder, name)) as [string, string, string, string];

const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args]);

/** As recordings have them. */
const encoding = ['-c:v', 'libx264', '-preset', 'veryfast', '-g', '100', '-pix_fmt', 'yuv420p'];

/** A page with a window that moves on it, as screens mostly are. */
function recordScreen(): void {
  const moving = `overlay=x='${scale}*(300+200*sin(t))':y='${scale}*(200+100*cos(t))'`;
  ffmpeg(
    ...['-f', 'lavfi', '-i', `color=0xf4f4f7:s=${width}x${height}:r=${FRAME_RATE}:d=${seconds}`],
    ...['-f', 'lavfi', '-i', `testsrc2=s=${width / 2}x${height / 2}:r=${FRAME_RATE}:d=${seconds}`],
    ...['-f', 'lavfi', '-i', `sine=f=440:r=48000:d=${seconds}`],
    ...[
      '-filter_complex',
      `[0]drawgrid=w=${160 * scale}:h=${90 * scale}:c=0xd0d0e0[page];[page][1]${moving}`,
    ],
    ...[...encoding, '-c:a', 'aac', recording],
  );
  ffmpeg(
    ...['-f', 'lavfi', '-i', `testsrc=s=1280x720:r=${FRAME_RATE}:d=${seconds}`],
    ...[...encoding, webcam],
  );
}

async function writeEdit(): Promise<void> {
  const samples = Array.from(
    { length: seconds * FRAME_RATE },
    (_, index): CursorTelemetrySample => ({
      timeMs: (1000 * index) / FRAME_RATE,
      cx: 0.5 + Math.sin(index / 40) / 3,
      cy: 0.5 + Math.cos(index / 60) / 3,
      cursorType: 'arrow',
      interactionType: index % 100 === 50 ? 'click' : 'move',
    }),
  );
  await writeFile(`${recording}.cursor.json`, JSON.stringify({ version: 2, samples }));
  const zoomRegions = Array.from(
    { length: Math.floor(seconds / 10) },
    (_, index): ZoomRegion => ({
      id: `zoom-${index + 1}`,
      startMs: 10_000 * index + 2000,
      endMs: 10_000 * index + 7000,
      depth: 3,
      focus: { cx: 0.4, cy: 0.6 },
      placedIn: DEFAULT_CROP_REGION,
    }),
  );
  const edit = normalizeEditorState({
    zoomRegions,
    shadowIntensity: 0.7,
    padding: 12,
    webcam: { enabled: true, sourcePath: webcam, size: 25 },
  });
  await writeFile(project, JSON.stringify(createProjectFile(recording, edit)));
}

/** The same picture without the camera, the cursor and the rounded corners. */
function exportWithFfmpeg(): number {
  const startedAt = performance.now();
  ffmpeg(
    ...['-loop', '1', '-framerate', `${FRAME_RATE}`, '-i', WALLPAPER],
    ...['-i', recording, '-i', webcam],
    '-filter_complex',
    [
      `[0]scale=${width}:${height}[ground]`,
      `[1]scale=${1688 * scale}:${950 * scale}[screen]`,
      `[2]crop=720:720,scale=${270 * scale}:${270 * scale}[face]`,
      `[ground][screen]overlay=${116 * scale}:${65 * scale}:shortest=1[framed]`,
      `[framed][face]overlay=${1626 * scale}:${786 * scale}[out]`,
    ].join(';'),
    ...['-map', '[out]', '-map', '1:a', '-c:v', 'libx264', '-preset', 'veryfast'],
    ...['-pix_fmt', 'yuv420p', '-c:a', 'aac', '-t', `${seconds}`, join(folder, 'ffmpeg.mp4')],
  );
  return performance.now() - startedAt;
}

const addUp = (memory: ReadonlyMap<string, number>): number =>
  [...memory.values()].reduce((total, bytes) => total + bytes, 0);

/** Of each kind of process, when all together held the most. */
let peakMemoryBytes = new Map<string, number>();

/** Each look at the memory of browsers costs as much as an exported frame, and holds them up. */
const MEMORY_INTERVAL_MS = 1000;

function watchMemory(pid: number) {
  const look = () => {
    const memory = memoryByName(listTree(pid));
    if (addUp(memory) > addUp(peakMemoryBytes)) peakMemoryBytes = memory;
  };
  setInterval(look, MEMORY_INTERVAL_MS).unref();
}

try {
  recordScreen();
  await writeEdit();
  const options = { PROJECT: project, OUTPUT: output, QUALITY: 'source', ENCODING_MODE: mode };
  const home = join(folder, 'home');
  const { report, log } = await runUnattendedExport(home, options, {}, watchMemory);
  if (!report.success) throw new Error(`${report.error}\n${log}`);
  const frames = seconds * FRAME_RATE;
  const fps = (1000 * frames) / report.elapsedMs;
  const ffmpegFps = (1000 * frames) / exportWithFfmpeg();
  const { metrics } = report;
  const megabytes = (bytes: number) => Math.round(bytes / 1e6);
  const parts = [...peakMemoryBytes]
    .sort(([, a], [, b]) => b - a)
    .map(([name, bytes]) => `${name} ${megabytes(bytes)}`);
  console.log(`
Export of ${seconds} s at ${width} × ${height} in the mode "${mode}" (${metrics?.renderBackend}, ${metrics?.encoderName})
  Quillary  ${fps.toFixed(1).padStart(6)} frames per second, ${megabytes(addUp(peakMemoryBytes))} MB in all processes at most
  FFmpeg    ${ffmpegFps.toFixed(1).padStart(6)} frames per second
  Ratio     ${(fps / ffmpegFps).toFixed(2).padStart(6)}

${metrics?.laneCount} threads have drawn at the same time. Milliseconds: ${Math.round(metrics?.rendererInitMs ?? 0)} to start them, ${Math.round(metrics?.decodeLoopMs ?? 0)} for the frames, ${Math.round(metrics?.finalizationMs ?? 0)} after the last one
Megabytes: ${parts.join(', ')}`);
} finally {
  await rm(folder, { recursive: true, force: true });
}
