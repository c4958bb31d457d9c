/*
 * Builds one edit and draws it twice over: as screenshots of the preview, and as frames from the
 * CPU and the WebGL exporter. The preview is opened once and photographed at every moment first;
 * those pictures are then reused for both exporters. Each pair is shrunk and compared colour by
 * colour, and the result carries both pictures along with the numbers.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import sharp from 'sharp';
import { openPageModule, type PageModule } from '../tools/pageModule';
import type { DrawnEdit, DrawnFrames } from './exportFrames.page';

type FramesPage = PageModule<typeof import('./exportFrames.page')>;

/** A page with everything that exports draw. */
export const openFramesPage = (): Promise<FramesPage> =>
  openPageModule('tests/pages/exportFrames.page.tsx');

/**
 * Makes an H.264 file from a lavfi picture description. An existing file is overwritten, so a
 * folder can be used for several comparisons. The caller's options come after the defaults and win
 * where both set the same one.
 */
export function record(path: string, picture: string, ...options: string[]): void {
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-y', '-f', 'lavfi', '-i', picture],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-bf', '3', '-g', '30', '-crf', '12'],
    ...['-pix_fmt', 'yuv420p', ...options, path],
  ]);
}

/** Red for half a second, then blue for another; its sound goes on for five. */
export function recordWallpaper(path: string): void {
  // At 10 frames a second, frames 0 to 4 are red; the box covers the picture in blue from frame 5,
  // at 0.5 s.
  const picture = "color=red:s=64x36:r=10:d=1,drawbox=t=fill:c=blue:enable='gte(t,0.5)'";
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-y', '-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', 'sine=d=5'],
    ...['-c:v', 'libx264', '-pix_fmt', 'yuv420p', path],
  ]);
}

/** Something of everything: gradient, zoom, cursor, webcam, annotations, caption. */
function createEdit(mediaUrl: FramesPage['mediaUrl'], folder: string, size: string): DrawnEdit {
  const [source, webcam] = [join(folder, 'recording.mp4'), join(folder, 'webcam.mp4')];
  // The recording gets the size of the output, and its 4 s reach just past the last compared
  // moment, 3.9 s.
  record(source, `testsrc2=s=${size}:r=30:d=4`);
  record(webcam, 'testsrc=s=1280x720:r=30:d=4');
  // Ends after the 4 s of the recording, so these annotations are there at every compared moment.
  const always = { startMs: 0, endMs: 6000 };
  return {
    source: mediaUrl(source),
    webcam: mediaUrl(webcam),
    cursorTelemetry: [{ timeMs: 0, cx: 0.4, cy: 0.5 }],
    edit: {
      wallpaper:
        'linear-gradient(111.6deg, rgba(114,167,232,1) 9.4%, rgba(253,129,82,1) 43.9%, rgba(253,129,82,1) 54.8%, rgba(249,202,86,1) 86.3%)',
      padding: 40,
      borderRadius: 4,
      zoomRegions: [
        {
          id: 'z',
          startMs: 1100,
          endMs: 2800,
          depth: 3,
          mode: 'manual',
          focus: { cx: 0.4, cy: 0.5 },
        },
      ],
      webcam: { enabled: true, sourcePath: webcam, size: 30, width: 30, height: 30, roundness: 60 },
      annotationRegions: [
        {
          ...{ id: 'text', type: 'text', content: 'An annotation', ...always, zIndex: 1 },
          ...{ position: { x: 10, y: 10 }, size: { width: 40, height: 15 } },
          style: { fontSize: 48, color: '#ffffff', backgroundColor: '#000000' },
        },
        {
          // Over the webcam.
          ...{ id: 'name', type: 'text', content: 'Name', ...always, zIndex: 3 },
          ...{ position: { x: 86, y: 80 }, size: { width: 12, height: 12 } },
          style: { color: '#ff00ff', backgroundColor: '#ff00ff' },
        },
        {
          ...{ id: 'blur', type: 'blur', startMs: 0, endMs: 1300, zIndex: 2, blurIntensity: 12 },
          ...{ position: { x: 55, y: 40 }, size: { width: 20, height: 30 } },
        },
      ],
      autoCaptions: [{ id: 'c', startMs: 500, endMs: 5800, text: 'What is said in the recording' }],
      autoCaptionSettings: { enabled: true },
    },
  };
}

export interface ComparedFrame {
  seconds: number;
  compositor: string;
  preview: Buffer;
  exported: Buffer;
  /** 0 to 1: over the whole picture, and where it is largest. */
  mean: number;
  /**
   * The largest difference of one colour channel in one shrunken pixel, not of a whole pixel.
   */
  largest: number;
}

/** WebGL is named because without a graphics card, "modern" would draw like "cpu". */
const COMPOSITORS: Pick<DrawnFrames, 'compositor' | 'preferredRenderBackend'>[] = [
  { compositor: 'cpu' },
  { compositor: 'modern', preferredRenderBackend: 'webgl' },
];
/**
 * Times a moment in seconds this gives a whole frame number: 0.7 becomes 7, 2.5 becomes 25 and 3.9
 * becomes 39. drawFrames looks for exact numbers, so a moment such as 0.75 would find no frame.
 */
const FRAME_RATE = 10;
/** Before, in and after the zoom, with everything at rest. */
const MOMENTS = [0.7, 2.5, 3.9];

/** Draws the same edit with the preview and with both ways of exporting. */
export async function compareFrames(
  { page, mediaUrl, call }: FramesPage,
  folder: string,
  width: number,
): Promise<ComparedFrame[]> {
  // The width should be a multiple of 32: yuv420p needs even sides, and 640 gives 360 while 632
  // would give 355.5.
  const height = (width * 9) / 16;
  const edit = createEdit(mediaUrl, folder, `${width}x${height}`);
  await page.setViewportSize({ width, height });
  await call.openPreview(edit);
  const previews: Buffer[] = [];
  // The blur annotation ends at 1.3 s, so it is compared at the first moment alone.
  for (const seconds of MOMENTS) {
    await call.seekPreview(seconds);
    previews.push(await page.screenshot());
  }
  const compared: ComparedFrame[] = [];
  for (const way of COMPOSITORS) {
    const frames = MOMENTS.map((seconds) => seconds * FRAME_RATE);
    const pictures = await call.drawFrames(edit, {
      ...way,
      ...{ width, height, frames, frameRate: FRAME_RATE },
    });
    for (const [index, picture] of pictures.entries()) {
      // Pictures come back in the order of the film. They pair up with the previews by index
      // because MOMENTS grows.
      const preview = previews[index]!;
      // Drops the "data:image/png;base64" part before the comma.
      const exported = Buffer.from(picture.split(',')[1]!, 'base64');
      compared.push({
        seconds: MOMENTS[index]!,
        compositor: way.compositor,
        preview,
        exported,
        ...(await measureDifference(preview, exported)),
      });
    }
  }
  return compared;
}

/** Small enough that the edges of letters may lie between other pixels, and a lost cursor still shows. */
const COMPARED_WIDTH = 120;

/**
 * Both pictures become rows of RGB bytes of the same size, so one index means the same channel of
 * the same pixel in both. Without removeAlpha, a PNG with alpha would have four bytes per pixel
 * and shift against the other.
 */
async function measureDifference(preview: Buffer, exported: Buffer) {
  const [pixels, others] = await Promise.all(
    [preview, exported].map((png) =>
      sharp(png).removeAlpha().resize({ width: COMPARED_WIDTH }).raw().toBuffer(),
    ),
  );
  // Bytes 200 and 149 differ by 51, which gives 0.2. At 120 pixels wide there are about 24,000
  // values, few enough to be spread into Math.max below.
  const differences = Array.from(pixels!, (value, i) => Math.abs(value - others![i]!) / 255);
  return {
    mean: differences.reduce((sum, difference) => sum + difference, 0) / differences.length,
    largest: Math.max(...differences),
  };
}
