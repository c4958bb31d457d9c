/*
 * Runs the compiled pixel routines on small drawn pictures and checks the rows that come out, for
 * scaling, blending, blurring and cutting shapes. The tests share one memory, which is opened
 * before the first of them, after the engine's flag has been set. Expected values follow from the
 * drawn numbers, with some leeway where pixels are mixed.
 */
import { readFile } from 'node:fs/promises';
import { setFlagsFromString } from 'node:v8';
import { beforeAll, expect, test } from 'vitest';
import { CameraSmear } from './CameraSmear';
import { PictureRoom } from './PictureRoom';
import { PictureScaler } from './PictureScaler';
import { cutPicture, PixelMemory, type PlanarPicture, type Plane } from './PixelMemory';
import { ShapeStencil } from './ShapeStencil';

// Browsers have long had it.
setFlagsFromString('--experimental-wasm-relaxed-simd');

let memory: PixelMemory;
beforeAll(async () => {
  memory = await PixelMemory.open(readFile(new URL('./pixels.wasm', import.meta.url)));
});

const read = ({ address, stride, width }: Plane, row: number) =>
  Array.from(memory.view(address + row * stride, width));

/**
 * The function gives only the brightness; both colour planes get 128, which is grey.
 */
function draw(width: number, height: number, value: (x: number, y: number) => number) {
  const picture = memory.allocatePicture({ width, height }, true);
  for (const plane of [picture.y, picture.u, picture.v]) {
    for (let y = 0; y < plane.height; y++) {
      const row = memory.view(plane.address + y * plane.stride, plane.width);
      for (let x = 0; x < plane.width; x++) row[x] = plane === picture.y ? value(x, y) : 128;
    }
  }
  return picture;
}

function scale(from: PlanarPicture, factor: number, options: { x?: number; isMirrored?: boolean }) {
  const [width, height] = [from.y.width * factor, from.y.height * factor];
  // The area is rounded up while the picture keeps its fraction: 640 columns at 0.12 are 76.8, in
  // an area of 77.
  const area = { x: 0, y: 0, width: Math.ceil(width), height: Math.ceil(height) };
  const to = memory.allocatePicture(area, true);
  const place = { picture: { x: options.x ?? 0, y: 0, width, height }, area, ...options };
  new PictureScaler(memory).scale(from, to, place, [area]);
  return to;
}

test('a picture of its own size stays as it is, moved or mirrored', () => {
  // The brightest pixel is 16 + 5 * 39 + 31 = 242, so nothing overflows a byte.
  const picture = draw(40, 32, (x, y) => 16 + 5 * x + y);
  const row = read(picture.y, 9);
  expect(read(scale(picture, 1, {}).y, 9)).toEqual(row);
  // The first three columns lie outside the moved picture and aren't compared.
  expect(read(scale(picture, 1, { x: 3 }).y, 9).slice(3)).toEqual(row.slice(0, -3));
  expect(read(scale(picture, 1, { isMirrored: true }).y, 9)).toEqual(row.toReversed());
});

test.each([0.75, 1.25, 2, 3])(
  'a picture of one colour keeps it at %f times its size, also at the edges and when it is narrow',
  (factor) => {
    // The shift by 0.3 puts new pixels between old ones. The colour survives only if the weights
    // add up to the same whole everywhere, also where a filter reaches past the edge.
    const { y, u, v } = scale(
      draw(40, 6, () => 235),
      factor,
      { x: -0.3 },
    );
    const listColors = (plane: Plane) =>
      new Set(Array.from({ length: plane.height }, (_, row) => read(plane, row)).flat());
    expect([y, u, v].map((plane) => [...listColors(plane)])).toEqual([[235], [128], [128]]);
  },
);

test.each([0.8, 0.55, 0.3, 0.12])('thin lines stay evenly visible at %f of the size', (factor) => {
  // A dark line every 32 pixels, at places between the new pixels that differ from line to line.
  const lines = draw(640, 64, (x) => (x % 32 === 0 ? 16 : 235));
  const row = read(scale(lines, factor, {}).y, 4);
  const mean = row.reduce((sum, value) => sum + value, 0) / row.length;
  // One column in 32 is darker by 219, which must lower the mean by as much at every size. A
  // precision of -0.3 allows a difference of about 1.
  expect(mean).toBeCloseTo(235 - 219 / 32, -0.3);
  const perLine = 32 * factor;
  // Each window surrounds one line, without the first and the last. At 0.8 the lines are 25.6
  // apart, and the first window has columns 15 to 35, around 25.6.
  const darkest = Array.from({ length: Math.floor(row.length / perLine) - 2 }, (_, line) =>
    Math.min(...row.slice(Math.floor((line + 0.6) * perLine), Math.ceil((line + 1.4) * perLine))),
  );
  // Smaller pictures have fainter lines, so less difference is allowed: 103 at 0.8, but 28.2 at
  // 0.12.
  expect(Math.max(...darkest) - Math.min(...darkest)).toBeLessThan(110 * factor + 15);
});

test('a part of a picture is laid over another one without touching what lies beside it', () => {
  const [over, under] = [draw(64, 32, () => 200), draw(64, 32, () => 50)];
  memory.view(over.mask.address, over.mask.stride * 32).fill(255);
  const part = { x: 2, y: 2, width: 10, height: 4 };
  memory.blend(cutPicture(over, part), cutPicture(under, part));
  // The part has rows 2 to 5 and columns 2 to 11, so row 1 must stay as it was.
  const seen = Array.from({ length: 64 }, (_, x) => (x >= 2 && x < 12 ? 200 : 50));
  expect([read(under.y, 1), read(under.y, 3)]).toEqual([Array(64).fill(50), seen]);
});

test('a blur spreads a line evenly along its way, and makes nothing brighter', () => {
  const area = { x: 0, y: 0, width: 128, height: 32 };
  // The line is brighter by 160; spread over 32 pixels that adds 5 to each, so about 61, between
  // the limits of 57 and 64 below.
  const line = draw(128, 32, (x) => (x === 64 ? 216 : 56));
  const smear = { move: { x: 32, y: 0 }, growth: 0, center: { x: 0, y: 0 } };
  const row = read(
    new CameraSmear(memory, new PictureRoom(memory, true)).blur(line, area, smear).y,
    16,
  );
  const lit = row.flatMap((value, x) => (value > 57 ? [x] : []));
  // With 32 lit pixels, a distance of 31 from first to last leaves no gap.
  expect([lit.length, lit.at(-1)! - lit[0]!]).toEqual([32, 31]);
  expect(Math.max(...row)).toBeLessThan(64);
  expect(row[5]).toBe(56);
});

test.each([0, 12])(
  'a shape with corners of %s pixels covers its size, also between pixels',
  (radius) => {
    const frame = { x: 0, y: 0, width: 80, height: 64 };
    const [black, white] = [draw(80, 64, () => 0), draw(80, 64, () => 200)];
    const stencil = new ShapeStencil(memory, frame);
    stencil.cut({ x: 8.3, y: 6.6, width: 50.5, height: 40.8, radius });
    stencil.lay(white, stencil.area, black, frame);
    const rows = Array.from({ length: 64 }, (_, y) => read(black.y, y));
    const covered = rows.flat().reduce((sum, value) => sum + value / 200, 0);
    // Rounded corners leave a sixteenth of their squares open.
    const corners = radius && (4 * radius ** 2) / 16;
    // Without rounding, the shape covers 2060.4 pixels; a radius of 12 takes 4 * 144 / 16 = 36 of
    // them away.
    expect(covered / (50.5 * 40.8 - corners)).toBeCloseTo(1, 2);
    // The shape reaches from 8.3 to 58.8 and from 6.6 to 47.4, so its outermost columns are
    // covered by 0.7 and 0.8, its outermost rows by 0.4.
    expect([rows[20]![8], rows[20]![58], rows[6]![30], rows[47]![30]].map((v) => v! / 200)).toEqual(
      [0.7, 0.8, 0.4, 0.4].map((part) => expect.closeTo(part, 1)),
    );
  },
);
