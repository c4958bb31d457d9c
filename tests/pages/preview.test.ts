/*
 * Drives the editor's preview in a browser page and judges it from outside: tests open an edit
 * through `preview.call`, seek or play, and then look at colours in a screenshot, at element boxes
 * or at reported messages. One page and one recording, red on the left and green on the right, are
 * made before the tests and shared by them, so what a test changes on the page lasts until it is
 * put back or the page is reloaded. What shows up late is polled with `soon`; a plain `expect`
 * right after a change demands that the result is there at once. The last group runs twice, after
 * a reload each time, once for either way of painting.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, rm, stat, truncate } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import {
  captionBoxPadding,
  captionLineHeightRatio,
} from '../../renderer/scene/captions/captionMetrics';
import { openPageModule, type PageModule } from '../tools/pageModule';
import { turnVideo } from '../tools/turnVideo';
import { recordWallpaper } from './compareFrames';

let folder: string;
let source: string;
let preview: PageModule<typeof import('./preview.page')>;

/** 6 s at 30 frames a second: the left half red, the right half green. */
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillary-preview-'));
  preview = await openPageModule('tests/pages/preview.page.tsx');
  const path = join(folder, 'recording.mp4');
  // The box starts at x = 320 and covers the right half of the 640 pixels. It has to be `lime`,
  // since ffmpeg's `green` has a green value of just 128, which `readColors` would take for dark.
  const picture = 'color=red:s=640x360:r=30:d=6,drawbox=x=320:w=320:h=360:t=fill:c=lime';
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', picture],
    ...['-c:v', 'libx264', '-g', '30', '-pix_fmt', 'yuv420p', path],
  ]);
  source = preview.mediaUrl(path);
});
afterAll(async () => {
  // This also runs when the setup failed before the page was open, hence the `?.`.
  await preview?.close();
  await rm(folder, { recursive: true, force: true });
});

/**
 * `startMs` and `endMs` are places in the edit, `sourceStartMs` is one in the recording. The id
 * comes from the start, so two clips of one edit must not start together.
 */
const clip = (startMs: number, endMs: number, sourceStartMs: number) => ({
  id: `clip-${startMs}`,
  startMs,
  endMs,
  sourceStartMs,
  speed: 1,
});

/** The picture comes a moment after it was asked for. */
const soon = <T>(read: () => Promise<T>) => expect.poll(read, { timeout: 10_000 });

/** The colours on the screen at these fractions of it. */
async function readColors(...places: [x: number, y: number][]): Promise<string[]> {
  // Without alpha a pixel has exactly three bytes, on which the offset below relies.
  const image = sharp(await preview.page.screenshot()).removeAlpha();
  const { data, info } = await image.raw().toBuffer({ resolveWithObject: true });
  return places.map(([x, y]) => {
    // Row times width plus column, three bytes each: in a picture of 800 by 400 the place (0.5,
    // 0.25) is row 100, column 400, and so byte 3 × 80,400 = 241,200. The fractions must stay
    // below 1, or the place lies outside the row or the picture.
    const start = 3 * (Math.floor(y * info.height) * info.width + Math.floor(x * info.width));
    // A channel counts as lit above 150, so that encoding and scaling may shift a colour a little.
    const [red, green, blue] = Array.from(data.subarray(start, start + 3), (value) => value > 150);
    // The order decides mixed colours: all three lit is white, otherwise red wins over green and
    // green over blue. Yellow would therefore be answered as red.
    if (red && green && blue) return 'white';
    return red ? 'red' : green ? 'green' : blue ? 'blue' : 'dark';
  });
}

test('playback goes on behind a cut that ends between two frames, and ends where the edit ends', async () => {
  // The second clip takes 985 ms from 3015 on and so ends at 4000 in the recording. At 30 frames a
  // second pictures begin at 3000 and 3033 ms, and the cut ends between them.
  const clips = [clip(0, 500, 0), clip(500, 1485, 3015)];
  await preview.call.openPreview({ source, clips });
  // The edit lasts 1.485 s, so 3.5 is a place in the recording, behind the cut.
  const behind = await preview.call.playTo(3.5);
  expect(behind.isStopped).toBe(false);
  expect(behind.position).toBeGreaterThanOrEqual(3.5);
  // The recording has no second 100, so playback can come to rest only at the end of the edit.
  // That must be less than one picture, 33 ms, from second 4.
  const end = await preview.call.playTo(100);
  expect(end).toMatchObject({ reportedTime: 4, isStopped: true });
  expect(Math.abs(end.position - 4)).toBeLessThan(0.03);
});

test('a file that breaks off is noticed behind a cut, too, where another element plays', async () => {
  const path = join(folder, 'broken.mp4');
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=640x360:r=30:d=6', '-pix_fmt', 'yuv420p'];
  // `+faststart` puts the index at the front of the file. At the end it would be lost with the
  // second half, and the file wouldn't open at all instead of breaking off.
  execFileSync('ffmpeg', ['-v', 'error', ...picture, '-movflags', '+faststart', path]);
  await truncate(path, Math.round((await stat(path)).size / 2));
  // The first clip needs half a second from the front, the second reads on to second 6, far beyond
  // what half of the bytes hold.
  const clips = [clip(0, 500, 0), clip(500, 5000, 1500)];
  await preview.call.openPreview({ source: preview.mediaUrl(path), clips });
  await preview.call.playTo(100);
  await soon(() => preview.call.readMessages()).toContain('break');
});

test('the cursor atlas holds every shape beside the others, with the place where it points', async () => {
  const atlas = (await preview.call.buildCursorAtlas('tahoe'))!;
  const png = sharp(Buffer.from(atlas.dataUrl.split(',')[1]!, 'base64'));
  // 260 is a shape's height of 256 with 2 pixels above and 2 below.
  expect(await png.metadata()).toMatchObject({ width: atlas.width, height: 260 });
  let right = 0;
  for (const { x, y, width, height, anchorX, anchorY, cursorType } of atlas.entries) {
    // Shapes stand in one row, each 2 pixels behind the right edge of the one before. The type is
    // on both sides so that a failure names the shape.
    expect([cursorType, x, y, height]).toEqual([cursorType, right + 2, 2, 256]);
    right = x + width;
    // A square of 17 pixels, reaching 8 to either side of the anchor. Its top leaves out `y`, so
    // it begins 2 pixels above the anchor.
    const place = { left: Math.round(x + anchorX * width) - 8, top: Math.round(anchorY * height) };
    const { channels } = await png
      .clone()
      .extract({ ...place, width: 17, height: 17 })
      .stats();
    // Something is drawn where it points.
    expect([cursorType, channels[3]!.max > 200]).toEqual([cursorType, true]);
  }
  const dot = (await preview.call.buildCursorAtlas('dot'))!;
  expect(dot.entries).toHaveLength(9);
  expect(dot.entries[8]).toMatchObject({ width: 256, anchorX: 0.5, anchorY: 0.5 });
  // A style that isn't known has to give the same image as 'tahoe', not null.
  const unknown = await preview.call.buildCursorAtlas('never heard of');
  expect(unknown!.dataUrl).toBe(atlas.dataUrl);
});

test('a blurred area hides what is under it up to the edge of the picture', async () => {
  expect(await preview.call.readBlurredContrast()).toBeLessThan(4);
});

test('a blurred area also hides all that is under it when the camera is near', async () => {
  // It ends just behind the middle, where red and green meet.
  const blur = {
    ...{ id: 'blur', type: 'blur', startMs: 0, endMs: 6000, blurIntensity: 20 },
    ...{ position: { x: 30, y: 20 }, size: { width: 20.5, height: 60 } },
  };
  // The zoom lasts for the whole recording and points at its centre, so the border of red and
  // green stays in the middle of the page.
  const zoom = { id: 'zoom', startMs: 0, endMs: 6000, mode: 'manual', focus: { cx: 0.5, cy: 0.5 } };
  const edit = { padding: 50, annotationRegions: [blur], zoomRegions: [zoom] };
  await preview.call.openPreview({ source, edit });
  await preview.call.seek(3);
  // With this padding the wallpaper would lie so near the edge. Red there tells that the zoom has
  // been painted, and the screenshot below may be taken.
  await soon(() => readColors([0.02, 0.5])).toEqual(['red']);
  const { width, height } = preview.page.viewportSize()!;
  const clip = { x: width / 2 - 4, y: height / 2, width: 8, height: 1 };
  const line = await sharp(await preview.page.screenshot({ clip }))
    .raw()
    .toBuffer();
  // Compares the red of the first and the last of 8 pixels. An eighth of the bytes is one pixel,
  // with or without alpha: of 24 bytes, `at(-3)` is byte 21, the red of pixel 8. A sharp border
  // would give a difference near 255.
  expect(line[0]! - line.at(-(line.length / 8))!).toBeLessThan(80);
});

test('a paused picture keeps its annotations when clips are put in another order', async () => {
  const box = { position: { x: 20, y: 20 }, size: { width: 20, height: 20 } };
  const edit = { annotationRegions: [{ id: 'a', type: 'blur', startMs: 0, endMs: 6000, ...box }] };
  const countAnnotations = () => preview.page.locator('[data-annotation]').count();
  await preview.call.openPreview({
    source,
    edit,
    clips: [clip(0, 3000, 0), clip(3000, 6000, 3000)],
  });
  await preview.call.seek(1);
  await soon(countAnnotations).toBe(1);
  // The two halves change places, so that second 1 of the edit now shows second 4 of the
  // recording.
  const clips = [clip(0, 3000, 3000), clip(3000, 6000, 0)];
  await preview.call.changePreview({ source, edit, clips });
  // Read once, without `soon`: the annotation must not be missing even for a moment after the
  // change.
  expect(await countAnnotations()).toBe(1);
});

test('a moving wallpaper whose file is gone makes room for the default one', async () => {
  const edit = { padding: 50, wallpaper: '/wallpapers/gone.mp4' };
  await preview.call.openPreview({ source, edit });
  await soon(preview.call.readMessages).toHaveLength(1);
  await soon(() => readColors([0.05, 0.05])).not.toEqual(['dark']);
});

test('a moving wallpaper starts anew where its pictures end, as in the film', async () => {
  const path = join(folder, 'moving.mp4');
  recordWallpaper(path);
  // Only a server that sends parts of a file lets the browser move in it.
  const url = preview.mediaUrl(path);
  // The page asks for the wallpaper under its usual path, and the request goes on to the address
  // of the file made here.
  await preview.page.route('**/wallpapers/short.mp4', (route) => route.continue({ url }));
  const edit = { padding: 50, wallpaper: '/wallpapers/short.mp4' };
  await preview.call.openPreview({ source, edit });
  // While it is still being loaded, the browser may keep the picture of an earlier place.
  await preview.page.waitForFunction(() =>
    [...document.querySelectorAll('video')].every(({ readyState }) => readyState === 4),
  );
  for (const [seconds, color] of [
    [2.7, 'blue'],
    [3.2, 'red'],
  ] as const) {
    await preview.call.seek(seconds);
    await soon(() => readColors([0.05, 0.05])).toEqual([color]);
  }
});

test('a moving wallpaper fills a picture that ends within a pixel', async () => {
  const path = join(folder, 'recording.mp4');
  // The shared recording serves as the wallpaper, so its right edge is green.
  await preview.page.route('**/wallpapers/moving.mp4', (route) => route.fulfill({ path }));
  const size = preview.page.viewportSize()!;
  // In 800 by 400 a centred picture of 16:9 is 711.1 pixels wide and ends at 755.6. Column 755,
  // which is read below, is thus covered only in part, and must be green all the same.
  await preview.page.setViewportSize({ width: 800, height: 400 });
  await preview.call.openPreview({ source, edit: { wallpaper: '/wallpapers/moving.mp4' } });
  await soon(() => readColors([755 / 800, 0.01])).toEqual(['green']);
  // Later tests use the same page and count on its former size.
  await preview.page.setViewportSize(size);
});

test.each([
  ['source', 360],
  ['medium', 216],
])(
  'a caption is as large as in an export of %s quality, %d pixels high',
  async (exportQuality, height) => {
    const edit = {
      exportQuality,
      autoCaptions: [{ id: 'a', startMs: 0, endMs: 6000, text: 'What is said' }],
      autoCaptionSettings: { enabled: true },
    };
    await preview.call.openPreview({ source, edit });
    const box = (await preview.page.locator('[data-caption]').boundingBox())!;
    // The smallest letters of an export have 14 pixels.
    const exported = captionLineHeightRatio * 14 + 2 * captionBoxPadding(14).y;
    // Compares shares of the height, as page and export differ in size. The same 14 pixels take
    // 360 / 216 = 1.67 times as much of the medium export as of the other one.
    expect(box.height / preview.page.viewportSize()!.height).toBeCloseTo(exported / height, 3);
  },
);

describe.each(['page', 'graphics card'])('painted by the %s', (painter) => {
  beforeAll(async () => {
    // Reloading drops what earlier tests left in the page. The graphics card has to be pretended
    // after it, because a reload would undo that, and before a preview is opened.
    await preview.page.reload();
    if (painter === 'graphics card') await preview.call.pretendGraphicsCard();
  });

  test('the picture lies in its frame, the cursor on its place, and a zoom survives a change', async () => {
    const edit = {
      padding: 50,
      borderRadius: 20,
      cursorStyle: 'dot',
      cursorSize: 8,
      zoomRegions: [
        { id: 'zoom-1', startMs: 2000, endMs: 5000, mode: 'manual', focus: { cx: 0.9, cy: 0.5 } },
      ],
    };
    // A quarter of the recording's width appears at 0.3 of the page: in a frame from 0.1 to 0.9
    // that is 0.1 + 0.25 × 0.8.
    const cursor = { cx: 0.25, cy: 0.5 };
    await preview.call.openPreview({ source, edit, cursor });
    await soon(preview.call.isPaintedByGraphicsCard).toBe(painter === 'graphics card');
    // Beside the frame, in its rounded corner, both halves, the cursor.
    await soon(() =>
      readColors([0.05, 0.5], [0.105, 0.105], [0.2, 0.3], [0.8, 0.3], [0.3, 0.5]),
    ).toEqual(['blue', 'blue', 'red', 'green', 'white']);

    // Second 3.5 lies within the zoom, whose focus at 0.9 pushes the red half out of view. Green
    // at 0.3 therefore proves the zoom.
    await preview.call.seek(3.5);
    await soon(() => readColors([0.3, 0.3], [0.8, 0.3])).toEqual(['green', 'green']);
    await preview.call.changePreview({ source, cursor, edit: { ...edit, padding: 10 } });
    // Not polled: the first picture after the change has to be zoomed already.
    expect(await readColors([0.3, 0.3], [0.8, 0.3])).toEqual(['green', 'green']);
    expect(await preview.call.readMessages()).toEqual([]);
    // A paused preview lets the machine rest.
    await soon(preview.call.countAskedFrames).toBe(0);
  });

  test('a film fills its frame when its pixels are wide, and when it lies on its side', async () => {
    const [wide, turned] = ['wide.mp4', 'turned.mp4'].map((name) => join(folder, name));
    const recording = join(folder, 'recording.mp4');
    // Stores 320 by 360 pixels that are each shown twice as wide as high, which makes 640 by 360
    // again. A player that ignores this would show a narrow picture.
    const options = ['-vf', 'scale=320:360,setsar=2', '-c:v', 'libx264', wide!];
    execFileSync('ffmpeg', ['-v', 'error', '-y', '-i', recording, ...options]);
    await turnVideo(recording, turned!);
    await preview.call.openPreview({ source: preview.mediaUrl(wide!), edit: { padding: 0 } });
    await soon(() => readColors([0.1, 0.5], [0.4, 0.5], [0.9, 0.5])).toEqual([
      'red',
      'red',
      'green',
    ]);
    await preview.call.openPreview({ source: preview.mediaUrl(turned!), edit: { padding: 0 } });
    // Lying on its side, the film has its halves one above the other, the former right one on top.
    await soon(() => readColors([0.5, 0.1], [0.5, 0.9])).toEqual(['green', 'red']);
  });
});
