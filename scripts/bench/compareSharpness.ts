/**
 * How sharp exports are: a screen full of text, which scrolls while the camera zooms, is exported in
 * each mode and compared with the program's own painted frames. x264 gets the same frames beside it.
 * Under 32 dB small text can't be read: the command fails then. `-- quality` compares that mode alone.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, stat, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { EXPORT_ENCODING_MODES } from '../../renderer/project/exportOptions';
import { normalizeEditorState } from '../../renderer/project/normalizeEditorState';
import { createProjectFile } from '../../renderer/project/projectFile';
import { openFramesPage } from '../../tests/pages/compareFrames';
import { runUnattendedExport } from '../../tests/tools/unattendedExport';
import { buildTestPages } from './buildTestPages';
import { recordTextHeavyScreen, SCREEN_SECONDS } from './textHeavyScreen';

const FRAME_RATE = 30;
const size = { width: 1920, height: 1080 };
/**
 * The limit holds for single frames, not for the average. It equals a mean squared error of about
 * 41, as 10 * log10(65025 / 41) is 32.0; a frame with a larger error counts as unreadable.
 */
const READABLE_DB = 32;

const folder = await mkdtemp(join(tmpdir(), 'quillary-sharpness-'));
const painted = join(folder, 'painted.mkv');

/**
 * The zoom looks at the code window, whose text also scrolls from 4.2 to 5.4 s and from 6 to 6.5
 * s, so both movements overlap. The painted frames and the exported project share this edit; with
 * different edits the comparison would mean nothing.
 */
const edit = {
  zoomRegions: [
    { id: 'zoom-1', startMs: 3500, endMs: 6500, depth: 3, focus: { cx: 0.75, cy: 0.35 } },
  ],
};

/** Keeps every frame as the encoder gets it. */
async function keepPaintedFrames(recording: string): Promise<void> {
  // Raw video has no header, so ffmpeg cuts the stream into frames by these options alone: 1920 *
  // 1080 * 1.5 = 3,110,400 bytes each. Other sizes or pixel formats from the page would shift the
  // picture. With `-qp 0` x264 loses nothing, which makes the file fit as the reference.
  const ffmpeg = spawn(
    'ffmpeg',
    [
      ...['-v', 'error', '-y', '-f', 'rawvideo', '-pix_fmt', 'yuv420p'],
      ...['-s', `${size.width}x${size.height}`, '-r', `${FRAME_RATE}`, '-i', '-'],
      ...['-c:v', 'libx264', '-preset', 'ultrafast', '-qp', '0', painted],
    ],
    { stdio: ['pipe', 'inherit', 'inherit'] },
  );
  // The page can't write to a process, so it sends its frames here over HTTP. The answer goes out
  // only after the whole body was handed to ffmpeg.
  const server = createServer(async (request, response) => {
    response.setHeader('Access-Control-Allow-Origin', '*');
    for await (const part of request) {
      // When ffmpeg falls behind, reading stops until its pipe is empty again; otherwise the raw
      // frames would pile up in memory.
      if (!ffmpeg.stdin.write(part)) await once(ffmpeg.stdin, 'drain');
    }
    response.end();
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const options = { ...size, frameRate: FRAME_RATE };
  const source = frames.mediaUrl(recording);
  await frames.call.sendFilm({ source, webcam: null, edit }, options, `http://127.0.0.1:${port}`);
  // The end of the input lets ffmpeg finish the file, and only after `close` is it complete enough
  // to compare with.
  ffmpeg.stdin.end();
  await once(ffmpeg, 'close');
  server.close();
}

const readNumbers = async (file: string, name: string) =>
  [...(await readFile(file, 'utf8')).matchAll(new RegExp(`\\b${name}:([\\d.]+)`, 'g'))].map(
    ([, value]) => Number(value),
  );
const average = (values: readonly number[]) =>
  values.reduce((sum, value) => sum + value, 0) / values.length;
/**
 * 255 is the peak of 8-bit samples. An error of 6.5 gives 40.0 dB, and an error of 0 gives
 * Infinity, which passes the limit. Averages are taken of the errors, before this conversion.
 */
const toDecibels = (meanSquaredError: number) => 10 * Math.log10(255 ** 2 / meanSquaredError);

async function compare(name: string, video: string, seconds: number) {
  const [noise, structure] = ['noise', 'structure'].map((kind) => `${video}.${kind}.txt`) as [
    string,
    string,
  ];
  // Both videos get timestamps from their frame numbers, so frame 30 stands at 1 s in each,
  // whatever times the containers hold. `split` is needed because both measurements read both
  // videos.
  const inStep = `settb=AVTB,setpts=N/${FRAME_RATE}/TB,split`;
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-i', video, '-i', painted, '-filter_complex'],
    `[0]${inStep}[a][b];[1]${inStep}[c][d];[a][c]psnr=f=${noise}[p];[b][d]ssim=f=${structure}[s]`,
    ...['-map', '[p]', '-f', 'null', '-', '-map', '[s]', '-f', 'null', '-'],
  ]);
  const errors = await readNumbers(noise, 'mse_avg');
  // Frames are paired by number, so one that is dropped would shift all later pairs. 10 s at 30
  // frames make 300.
  if (errors.length !== SCREEN_SECONDS * FRAME_RATE) {
    throw new Error(`${name} has ${errors.length} frames`);
  }
  const { size: bytes } = await stat(video);
  const unreadable = errors.filter((error) => toDecibels(error) < READABLE_DB);
  // Only the exit code is set, so the remaining encoders still get their rows; the last
  // `process.exit()` keeps this code.
  if (unreadable.length > 0) process.exitCode = 1;
  console.log(
    [
      name.padEnd(16),
      ((8 * bytes) / SCREEN_SECONDS / 1e6).toFixed(1).padStart(8),
      toDecibels(average(errors)).toFixed(1).padStart(8),
      toDecibels(Math.max(...errors))
        .toFixed(1)
        .padStart(8),
      average(await readNumbers(structure, 'All'))
        .toFixed(4)
        .padStart(8),
      `${unreadable.length}`.padStart(8),
      seconds.toFixed(1).padStart(8),
    ].join(''),
  );
}

const removePages = buildTestPages();
const frames = await openFramesPage();
/**
 * The recorder replaces the content of the page it gets, so it needs one beside the page that
 * paints the frames.
 */
const screen = await frames.page.context().browser()!.newPage();
const recording = await recordTextHeavyScreen(screen, folder, FRAME_RATE);
await keepPaintedFrames(recording);
await frames.close();

const project = join(folder, 'edit.quillary');
await writeFile(project, JSON.stringify(createProjectFile(recording, normalizeEditorState(edit))));
console.log(`
${'encoder'.padEnd(16)}  Mbit/s    PSNR   worst    SSIM  <${READABLE_DB} dB seconds`);
const modes = process.argv.slice(2).length > 0 ? process.argv.slice(2) : EXPORT_ENCODING_MODES;
for (const mode of modes) {
  const video = join(folder, `${mode}.mp4`);
  const { report, log } = await runUnattendedExport(join(folder, 'home'), {
    PROJECT: project,
    OUTPUT: video,
    QUALITY: 'source',
    FPS: `${FRAME_RATE}`,
    ENCODING_MODE: mode,
  });
  if (!report.success) throw new Error(`${report.error}\n${log}`);
  await compare(mode, video, report.elapsedMs / 1000);
}
const x264 = join(folder, 'x264.mp4');
const startedAt = performance.now();
// x264 starts from the painted frames themselves, so its loss is the encoder's alone. Its time
// includes decoding that file.
execFileSync('ffmpeg', [
  ...['-v', 'error', '-i', painted, '-c:v', 'libx264', '-preset', 'veryfast', x264],
]);
await compare('x264 veryfast', x264, (performance.now() - startedAt) / 1000);
console.log(`\nThe videos are in ${folder}`);
removePages();
// The servers that pages and media come from would keep the process alive.
process.exit();
