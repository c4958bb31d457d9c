/*
 * Draws single frames and whole GIFs from short FFmpeg-made films in one shared browser page, then
 * checks the pixels that come out. The setup makes a film that is red on the left and green on the
 * right, so one pixel's colour tells which part of the picture reached that place. Tests hand an
 * edit to the page, get pictures back as data URLs or base64, and measure them with sharp, ffprobe
 * or ffmpeg. The page and the folder live through all tests, so files need their own names and
 * page listeners must be removed again.
 */
import { execFileSync } from 'node:child_process';
import { unlinkSync } from 'node:fs';
import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import type { Request } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, afterEach, beforeAll, describe, expect, onTestFinished, test } from 'vitest';
import { textFonts } from '../../renderer/scene/fontFamily';
import { compareFrames, openFramesPage, record, recordWallpaper } from './compareFrames';

let folder: string;
let page: Awaited<ReturnType<typeof openFramesPage>>;
let source: string;

/** 3 s at 30 frames a second: the left half red, the right half green. */
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillary-frames-'));
  page = await openFramesPage();
  const path = join(folder, 'halves.mp4');
  // Lime is full green in FFmpeg. Its plain green has a value of only 128, right at the limit that
  // readColor uses.
  record(path, 'color=red:s=640x360:r=30:d=3,drawbox=x=320:w=320:h=360:t=fill:c=lime');
  source = page.mediaUrl(path);
});
afterAll(async () => {
  // The page is missing here if the setup failed before opening it.
  await page?.close();
  await rm(folder, { recursive: true, force: true });
});
// Checked after each test, so that a drawing or export which leaves something open fails its own
// test and not a later one on the same page.
afterEach(async () => {
  expect(await page.call.readLedger()).toEqual({ open: 0, closedTwice: 0 });
});

const SIZE = { width: 640, height: 360 };

/** The colour of a pixel, to the nearest of the eight pure ones. */
async function readColor(picture: Buffer, x: number, y: number): Promise<string> {
  const { data, info } = await sharp(picture)
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  // Three bytes a pixel, as the alpha is gone. The places x and y are fractions from 0 up to, but
  // not including, 1: an x of 1 would land in the next row.
  const start = 3 * (Math.floor(y * info.height) * info.width + Math.floor(x * info.width));
  const names = ['black', 'red', 'green', 'yellow', 'blue', 'magenta', 'cyan', 'white'];
  // Red counts 1, green 2 and blue 4, and the sum is the index into the names. A pixel of 250, 10,
  // 240 gives 1 | 4 = 5, which is magenta.
  const bits = [0, 1, 2].map((channel) => (data[start + channel]! > 127 ? 1 << channel : 0));
  return names[bits.reduce((sum, bit) => sum | bit)]!;
}

const fromDataUrl = (url: string) => Buffer.from(url.split(',')[1]!, 'base64');

test('both ways of exporting show what the preview shows, and a name tag over the webcam', async () => {
  for (const frame of await compareFrames(page, folder, 960)) {
    // The first second must also show the name tag's magenta at one fixed place, in the preview
    // and in the export alike.
    const { seconds, compositor, mean, largest, preview, exported } = frame;
    if (seconds < 1) {
      const tags = [preview, exported].map((picture) => readColor(picture, 0.853, 0.803));
      expect(await Promise.all(tags)).toEqual(['magenta', 'magenta']);
    }
    // The time and the compositor stand on both sides only so that a failure names the frame it
    // belongs to.
    expect([seconds, compositor, mean < 0.006, largest < 0.16]).toEqual([
      seconds,
      compositor,
      true,
      true,
    ]);
  }
});

// The tests in this block run once for each backend, with the modern compositor both times.
describe.each(['canvas', 'webgl'] as const)('drawn with %s', (preferredRenderBackend) => {
  const options = { ...SIZE, compositor: 'modern', preferredRenderBackend } as const;

  test('a moving wallpaper runs at its own speed and starts anew where its pictures end', async () => {
    const moving = join(folder, 'moving.mp4');
    recordWallpaper(moving);
    // The page asks for the wallpaper at a path of its own, and the route answers with the file
    // from the temporary folder. It has to be in place before the drawing starts.
    await page.page.route('**/wallpapers/moving.mp4', (route) => route.fulfill({ path: moving }));
    const edit = { wallpaper: '/wallpapers/moving.mp4', padding: 50, shadowIntensity: 0 };
    // At 10 frames a second these lie at 0.2, 0.7, 1.2, 1.7 and 2.2 s. The colour has to change at
    // each step of half a second, which fails if the wallpaper stops at its end or runs at another
    // speed.
    const frames = [2, 7, 12, 17, 22];
    const pictures = await page.call.drawFrames(
      { source, webcam: null, edit },
      { ...options, frameRate: 10, frames },
    );
    // A place so close to the left edge lies in the padding, where the wallpaper shows and not the
    // film.
    const colors = pictures.map((picture) => readColor(fromDataUrl(picture), 0.01, 0.5));
    expect(await Promise.all(colors)).toEqual(['red', 'blue', 'red', 'blue', 'red']);
  });

  test('a film whose pixels are wide fills its frame', async () => {
    const wide = join(folder, 'wide.mp4');
    // 320 pixels of double width make a picture as wide as 640. Taken as square, they would fill
    // only the middle of the frame, and the places at 0.1 and 0.9 would miss the film.
    record(wide, 'color=red:s=320x360:r=30:d=1,drawbox=x=160:w=160:h=360:t=fill:c=lime,setsar=2');
    const [picture] = await page.call.drawFrames(
      { source: page.mediaUrl(wide), webcam: null, edit: { padding: 0 } },
      { ...options, frameRate: 30, frames: [3] },
    );
    const colors = [0.1, 0.4, 0.9].map((x) => readColor(fromDataUrl(picture!), x, 0.5));
    expect(await Promise.all(colors)).toEqual(['red', 'red', 'green']);
  });

  test('a wallpaper that cannot be read leaves the rest, a webcam does not', async () => {
    const edit = { wallpaper: '/nowhere/wallpaper.png', padding: 20 };
    const shown = { ...options, frameRate: 30, frames: [3] };
    const [picture] = await page.call.drawFrames({ source, webcam: null, edit }, shown);
    // Red and green in their places show that the film is drawn although its wallpaper is missing.
    expect(await readColor(fromDataUrl(picture!), 0.2, 0.5)).toBe('red');
    expect(await readColor(fromDataUrl(picture!), 0.9, 0.8)).toBe('green');

    const broken = join(folder, 'broken.mp4');
    await writeFile(broken, 'not a video');
    // One file exists but holds no video, the other was never written. Both must end the drawing
    // with an error that has the file's name in it.
    for (const sourcePath of [broken, join(folder, 'gone.mp4')]) {
      const face = { ...edit, webcam: { enabled: true, sourcePath } };
      const film = { source, webcam: page.mediaUrl(sourcePath), edit: face };
      const failure = `The video “${basename(sourcePath)}” can’t be read`;
      await expect(page.call.drawFrames(film, shown)).rejects.toThrow(failure);
    }

    // Too large to be read at once, and deleted while it is drawn.
    const deleted = join(folder, 'deleted.mp4');
    // Noise hardly compresses, and the lowest quantizer keeps nearly all of it, so the file gets
    // big enough to need many requests.
    record(deleted, 'color=gray:s=640x360:r=30:d=3,noise=alls=100:allf=t', '-qp', '0');
    const face = { ...edit, webcam: { enabled: true, sourcePath: deleted } };
    const film = { source, webcam: page.mediaUrl(deleted), edit: face };
    // The eighth request for the file deletes it. The count goes on below zero afterwards, so the
    // file is unlinked once and not again, which would throw.
    let partsLeft = 8;
    const follow = (request: Request) => {
      if (!request.url().includes('deleted.mp4')) return;
      partsLeft -= 1;
      if (partsLeft === 0) unlinkSync(deleted);
    };
    page.page.on('request', follow);
    // Runs when the test fails too. The page is shared, and a listener left behind would go on
    // counting requests of later tests.
    onTestFinished(() => void page.page.off('request', follow));
    // Frame 89 is the last of 3 s at 30 a second, so the drawing has to get to the end of a file
    // that vanishes on the way.
    await expect(
      page.call.drawFrames(film, { ...options, frameRate: 30, frames: [89] }),
    ).rejects.toThrow('The video “deleted.mp4” can’t be read');
  });
});

test('a font is there for the script of its text, also when nothing else was written in it', async () => {
  const text = 'Привет';
  const isLoaded = () =>
    page.page.evaluate(
      (letters) => document.fonts.check('16px "Geist Mono Variable"', letters),
      text,
    );
  // Without this the last check would prove nothing. It holds only as long as no earlier test on
  // this page has written Cyrillic letters in this font.
  expect(await isLoaded()).toBe(false);
  const style = { fontFamily: 'Geist Mono Variable' };
  const annotation = { id: 'a', startMs: 0, endMs: 3000, type: 'text', content: text, style };
  await page.call.drawFrames(
    { source, webcam: null, edit: { annotationRegions: [annotation] } },
    { ...SIZE, compositor: 'modern', frameRate: 30, frames: [0] },
  );
  expect(await isLoaded()).toBe(true);
});

// Writes the same words once in each font, one row under the other, and compares the rows as raw
// pixels. With no padding the film behind them is the same in each row, so only the letters can
// make a difference.
test('each font of the list has a face of its own, from the first frame on', async () => {
  const annotationRegions = textFonts.map(({ value }, row) => ({
    ...{ id: value, startMs: 0, endMs: 3000, type: 'text', content: 'Save the changes' },
    ...{ position: { x: 0, y: 12 * row }, size: { width: 100, height: 12 } },
    style: { fontFamily: value, fontSize: 60, backgroundColor: 'transparent' },
  }));
  const edit = { padding: 0, annotationRegions };
  const [picture] = await page.call.drawFrames(
    { source, webcam: null, edit },
    { ...SIZE, compositor: 'modern', frameRate: 30, frames: [0] },
  );
  const looks = annotationRegions.map(async ({ position }) => {
    // Positions are in percent, and one percent of 360 pixels is 3.6. A row is 43.2 pixels high,
    // so cutting out 42 keeps the next one out: the row at 24 begins at pixel 86.
    const row = { left: 0, top: Math.round(3.6 * position.y), width: SIZE.width, height: 42 };
    return sharp(fromDataUrl(picture!)).extract(row).raw().toBuffer();
  });
  // Equal rows fall together in the set, so a font that fell back to the look of another one would
  // leave fewer than eight.
  expect(new Set((await Promise.all(looks)).map((look) => look.toString('hex'))).size).toBe(8);
});

test('a caption in Hebrew begins on the right', async () => {
  // The first word is five wide letters, the others are one narrow letter each. Where most of the
  // ink lies therefore tells where the line begins.
  const caption = { id: 'c', startMs: 0, endMs: 3000, text: 'ששששש י י י י י' };
  const edit = {
    autoCaptions: [caption],
    autoCaptionSettings: { enabled: true, animationStyle: 'none', backgroundOpacity: 1 },
  };
  const [picture] = await page.call.drawFrames(
    { source, webcam: null, edit },
    { ...SIZE, compositor: 'cpu', frameRate: 30, frames: [3] },
  );
  /** How much white there is: the first word has more of it than all others. */
  const countInk = async (left: number) => {
    const half = { left, top: 240, width: SIZE.width / 2, height: 120 };
    const data = await sharp(fromDataUrl(picture!)).removeAlpha().extract(half).raw().toBuffer();
    // Looks at each pixel once, at its red byte, and counts it if its darkest channel is above
    // 128. Pure red and green have a channel at 0, so the film itself doesn't count as ink.
    return data.filter((_, i) => i % 3 === 0 && Math.min(...data.subarray(i, i + 3)) > 128).length;
  };
  expect(await countInk(SIZE.width / 2)).toBeGreaterThan(1.5 * (await countInk(0)));
});

test('a blur that reaches beyond a zoomed picture brings in no colours from elsewhere in it', async () => {
  const focus = { cx: 0.55, cy: 0.5 };
  // The blur covers the whole picture, so its edges lie outside the frame once the zoom has
  // enlarged it.
  const area = { position: { x: 0, y: 0 }, size: { width: 100, height: 100 } };
  const blur = { id: 'a', startMs: 0, endMs: 3000, type: 'blur', blurIntensity: 3, ...area };
  const edit = {
    zoomRegions: [{ id: 'z', startMs: 0, endMs: 3000, depth: 5, mode: 'manual', focus }],
    annotationRegions: [blur],
  };
  const [picture] = await page.call.drawFrames(
    { source, webcam: null, edit },
    { ...SIZE, compositor: 'modern', frameRate: 30, frames: [45] },
  );
  const line = { left: 0, top: 180, width: SIZE.width, height: 1 };
  const data = await sharp(fromDataUrl(picture!)).removeAlpha().extract(line).raw().toBuffer();
  const green = (x: number) => data[3 * x + 1]!;
  // The right end of the middle row must stay green and the left end red. Green at the left end
  // would have come from another part of the picture.
  expect(green(SIZE.width - 1)).toBeGreaterThan(200);
  expect(green(0)).toBeLessThan(20);
});

test('a blurred area keeps clear of what lies next to it, also in a round corner of the picture', async () => {
  // The areas are 160 by 108 pixels. One fills the top left corner, the other reaches from 160 to
  // 320 across and so ends exactly where the green half begins.
  const blur = (x: number, y: number) => ({
    ...{ id: `${x}`, startMs: 0, endMs: 3000, type: 'blur', blurIntensity: 60 },
    ...{ position: { x, y }, size: { width: 25, height: 30 }, style: { borderRadius: 0 } },
  });
  const edit = {
    ...{ wallpaper: '#0000ff', padding: 0, borderRadius: 20, shadowIntensity: 0 },
    annotationRegions: [blur(0, 0), blur(25, 60)],
  };
  const [picture] = await page.call.drawFrames(
    { source, webcam: null, edit },
    { ...SIZE, compositor: 'cpu', frameRate: 30, frames: [3] },
  );
  const data = await sharp(fromDataUrl(picture!)).removeAlpha().raw().toBuffer();
  const readPixel = (x: number, y: number) => [
    ...data.subarray(3 * (y * SIZE.width + x)).subarray(0, 3),
  ];
  // The first pixel lies outside the round corner and must show the blue wallpaper. The second is
  // blurred picture close to that blue, the third blurred picture two pixels from the green, and
  // both must stay pure red.
  const [behind, inCorner, atGreen] = [readPixel(2, 2), readPixel(16, 16), readPixel(318, 270)];
  expect(behind[2]).toBeGreaterThan(200);
  for (const [red, green, blue] of [inCorner, atGreen]) {
    expect([red! > 200, green! < 25, blue! < 25]).toEqual([true, true, true]);
  }
});

test('nothing that a blur hides is smeared beside it while the camera moves', async () => {
  const secret = join(folder, 'secret.mp4');
  // The red box reaches from 258 to 318 and from 146 to 178. The blurred area covers 256 to 320
  // and 144 to 180, two pixels more on each side.
  record(secret, 'color=white:s=640x360:r=30:d=3,drawbox=x=258:y=146:w=60:h=32:t=fill:c=red');
  const focus = { cx: 0.6, cy: 0.2 };
  const place = { position: { x: 40, y: 40 }, size: { width: 10, height: 10 } };
  const hidden = { startMs: 0, endMs: 3000, type: 'blur', blurColor: '#00ff00', ...place };
  const edit = {
    padding: 0,
    zoomRegions: [{ id: 'z', startMs: 1000, endMs: 3000, depth: 4, mode: 'manual', focus }],
    annotationRegions: [{ id: 'a', ...hidden, style: { borderRadius: 0 } }],
  };
  // These frames lie between 0.73 and 1 s, in the run-up to the start of the zoom region.
  const pictures = await page.call.drawFrames(
    { source: page.mediaUrl(secret), webcam: null, edit },
    { ...SIZE, compositor: 'modern', frameRate: 30, frames: [22, 24, 26, 28, 30] },
  );
  for (const picture of pictures) {
    const data = await sharp(fromDataUrl(picture)).removeAlpha().raw().toBuffer();
    // Counts pixels whose red exceeds their green by more than 40. White has both alike and the
    // green cover has no red, so a hit can only come from the hidden box.
    expect(data.filter((red, i) => i % 3 === 0 && red - data[i + 1]! > 40)).toHaveLength(0);
  }
});

test('an open shutter smears what the camera moves, and nothing else', async () => {
  const focus = { cx: 0.3, cy: 0.5 };
  const edit = {
    zoomMotionBlur: 0,
    zoomTemporalMotionBlur: 2,
    zoomRegions: [{ id: 'a', startMs: 1000, endMs: 3000, depth: 5, mode: 'manual', focus }],
  };
  const options = { ...SIZE, compositor: 'cpu', frameRate: 30 } as const;
  /** One at rest and those around the start of the zoom. */
  const frames = [5, ...Array.from({ length: 14 }, (_, index) => 22 + index)];
  /** How many pixels lie between the red and the green half. */
  const readEdges = async (hasOpenShutter: boolean) => {
    // Both runs use the same edit and frames, so the shutter is the only difference between them.
    const recording = { source, webcam: null, edit };
    const pictures = await page.call.drawFrames(recording, { ...options, frames, hasOpenShutter });
    return Promise.all(
      pictures.map(async (picture) => {
        // The height has to come after SIZE, which would otherwise set it back to 360.
        const line = { left: 0, top: 180, ...SIZE, height: 1 };
        const data = await sharp(fromDataUrl(picture)).removeAlpha().extract(line).raw().toBuffer();
        const isMixed = (x: number) =>
          data[3 * x]! > 40 && data[3 * x + 1]! > 40 && data[3 * x + 2]! < 40;
        return Array.from({ length: SIZE.width }, (_, x) => isMixed(x)).filter(Boolean).length;
      }),
    );
  };
  // Frame 5 comes first in the list and is the one at rest. Frames 22 to 35 follow.
  const [sharpStill, ...sharpMoving] = await readEdges(false);
  const [smearedStill, ...smearedMoving] = await readEdges(true);
  // At rest the open shutter may not change the edge by a single pixel. In motion the widest smear
  // must be more than 8 pixels wider than without it.
  expect(smearedStill).toBe(sharpStill);
  expect(Math.max(...smearedMoving)).toBeGreaterThan(Math.max(...sharpMoving) + 8);
});

describe('a GIF', () => {
  const edit = { wallpaper: '#0000ff', padding: 50, shadowIntensity: 0 };
  const options = { ...SIZE, frameRate: 15, loop: true };

  async function exportGif(name: string, changes: Partial<typeof options> = {}) {
    const { file, error, reports } = await page.call.exportGif(
      { source, webcam: null, edit },
      { ...options, ...changes },
    );
    // Checked before the file is written, so that a failed export shows its own message.
    expect(error).toBeUndefined();
    const path = join(folder, name);
    await writeFile(path, file!, 'base64');
    return { path, reports };
  }

  test('has every frame of the edit, as long as the edit, in its colours', async () => {
    const { path, reports } = await exportGif('loop.gif');
    // ffprobe prints the count of the stream and the duration of the file on two lines, in this
    // order.
    const [frames, duration] = execFileSync('ffprobe', [
      ...['-v', 'error', '-count_frames', '-of', 'csv=p=0'],
      ...['-show_entries', 'stream=nb_read_frames:format=duration', path],
    ])
      .toString()
      .trim()
      .split('\n');
    // 3 s at 15 frames a second. One frame lasts 6.67 hundredths, so rounding each to 7 would make
    // 3.15 s, while the sum has to come within 0.005 s of 3.
    expect(Number(frames)).toBe(45);
    // Single frames are shown for whole hundredths of a second only.
    expect(Number(duration)).toBeCloseTo(3, 2);
    const last = join(folder, 'last.png');
    // Starts reading 0.1 s before the end and keeps one picture, which shows that the colours last
    // to the end of the film.
    execFileSync('ffmpeg', [
      '-v',
      'error',
      '-y',
      '-sseof',
      '-0.1',
      '-i',
      path,
      '-frames:v',
      '1',
      last,
    ]);
    const picture = await readFile(last);
    const places = [0.02, 0.2, 0.8].map((x) => readColor(picture, x, 0.5));
    expect(await Promise.all(places)).toEqual(['blue', 'red', 'green']);
    expect(reports.at(-1)).toMatchObject({ phase: 'finalizing', percentage: 100, totalFrames: 45 });
  });

  test('needs little room for a picture that stands still', async () => {
    const { path } = await exportGif('still.gif');
    const { size } = await stat(path);
    // That is about 2,200 bytes for each of the 45 frames, which have 230,400 pixels each.
    expect(size).toBeLessThan(100_000);
  });

  test('plays once, or for ever', async () => {
    // The number of repeats is kept in a block of this name. A GIF without the block plays once.
    const repeats = async (name: string, loop: boolean) =>
      (await readFile((await exportGif(name, { loop })).path)).includes('NETSCAPE2.0');
    expect(await repeats('once.gif', false)).toBe(false);
    expect(await repeats('ever.gif', true)).toBe(true);
  });

  test('is the same in a file as in memory, and leaves none on a full disk', async () => {
    const exportTo = (diskBytes: number) =>
      page.call.exportGif({ source, webcam: null, edit }, options, { diskBytes });
    // The file made with 0 bytes of disk is the measure for the others. With plenty of room the
    // result must be the same to the byte, and 1000 bytes are too few for it.
    const { file } = await exportTo(0);
    expect(file).toBeDefined();
    expect((await exportTo(1e9)).file).toBe(file);
    expect((await exportTo(1000)).error).toBe('ENOSPC');
  });

  test('ends when it is cancelled, and says what is wrong with a recording', async () => {
    const cancelled = await page.call.exportGif({ source, webcam: null, edit }, options, {
      isCancelled: true,
    });
    expect(cancelled.error).toBe('Export cancelled');
    // A cancelled export still tells its progress once, and then no more.
    expect(cancelled.reports).toHaveLength(1);
    const missing = page.mediaUrl(join(folder, 'missing.mp4'));
    const failed = await page.call.exportGif({ source: missing, webcam: null, edit }, options);
    expect(failed.error).toMatch(/moved or deleted/);
  });
});
