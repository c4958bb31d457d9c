/**
 * Routines for the pixels of an export, written in AssemblyScript: they work on whole rows at once,
 * which JavaScript can't. `npm run build:pixels` makes `renderer/export/pixels/pixels.wasm` of them.
 *
 * Pictures are planes of brightness and of two colours, as videos have them, in BT.709 with the range
 * from 16 to 235. A plane is the address of its first pixel and the length of its rows.
 */

// ---- Scaling -------------------------------------------------------------------------------------

/** Each new pixel is made of this many old ones that follow each other. */
const TAPS = 8;
/** A filter: where the old pixels start, and their weights. */
const FILTER_BYTES = 4 + 2 * TAPS;
/** Between the two passes, brightness has six more bits. */
const EXTRA_BITS = 6;
const HALF: i16 = 32;
/** Rows that the first pass has made and the second may still need. */
const KEPT_ROWS = 8;

/** Multiplies with parts of 32768. The exact rules for -1 times -1 would take four times as long. */
function mulParts(values: v128, parts: v128): v128 {
  return i16x8.relaxed_q15mulr_s(values, parts);
}

/**
 * Four columns are made at once, of sixteen old pixels. So for each four there are, in sixteen bytes each:
 * the number of the first old pixel; where the first two pixels of each column are among the sixteen; and
 * the weights for them, then for the next two, and so on.
 */
function groupColumns(filters: usize, count: i32, taps: i32, to: usize): void {
  const end = filters + count * FILTER_BYTES;
  for (let filter = filters; filter < end; filter += 4 * FILTER_BYTES) {
    // Mirrored pictures begin with the last column.
    const first = min(load<i32>(filter), load<i32>(filter + 3 * FILTER_BYTES));
    store<i32>(to, first);
    for (let column = 0; column < 4; column++) {
      const own = filter + column * FILTER_BYTES;
      const place = load<i32>(own) - first;
      // Weights have two bytes: what is beyond 127 fills the upper ones with nothing.
      store<u32>(to + 16 + 4 * column, 0x80008000 | ((place + 1) << 16) | place);
      for (let tap = 0; tap < taps; tap += 2) {
        store<u32>(to + 32 + 8 * tap + 4 * column, load<u32>(own + 4 + 2 * tap));
      }
    }
    to += groupBytes(taps);
  }
}

function groupBytes(taps: i32): i32 {
  return 32 + 8 * taps;
}

function scaleRow(from: usize, to: usize, groups: usize, count: i32, taps: i32): void {
  const bytes = groupBytes(taps);
  const end = to + 2 * count;
  for (; to < end; to += 16) {
    const low = scaleFour(from, groups, taps);
    const high = scaleFour(from, groups + bytes, taps);
    v128.store(to, i16x8.narrow_i32x4_s(low, high));
    groups += 2 * bytes;
  }
}

/** Of weights that are parts of 16384. */
function scaleFour(from: usize, group: usize, taps: i32): v128 {
  const pixels = v128.load(from + load<i32>(group));
  const next = i32x4.splat(0x20002);
  let places = v128.load(group + 16);
  let sums = weighTwo(pixels, places, group + 32);
  places = i8x16.add(places, next);
  sums = i32x4.add(sums, weighTwo(pixels, places, group + 48));
  if (taps > 4) {
    places = i8x16.add(places, next);
    sums = i32x4.add(sums, weighTwo(pixels, places, group + 64));
  }
  if (taps > 6) {
    places = i8x16.add(places, next);
    sums = i32x4.add(sums, weighTwo(pixels, places, group + 80));
  }
  return i32x4.shr_s(i32x4.add(sums, i32x4.splat(128)), 14 - EXTRA_BITS);
}

function weighTwo(pixels: v128, places: v128, weights: usize): v128 {
  return i32x4.dot_i16x8_s(i8x16.relaxed_swizzle(pixels, places), v128.load(weights));
}

/**
 * Brings a plane to another size. There is a filter for each new column, and for each new row, whose
 * weights are parts of 32768; those of columns have this many `taps`. `scratch` has room for 8 rows of two
 * bytes a pixel, 8 numbers and 24 bytes a column. Columns are counted in sixteens; the rows of `to` need
 * that much room.
 */
export function scalePlane(
  from: usize,
  fromStride: i32,
  to: usize,
  toStride: i32,
  columns: usize,
  columnCount: i32,
  rows: usize,
  firstRow: i32,
  endRow: i32,
  scratch: usize,
  taps: i32,
): void {
  const rowBytes = 2 * ((columnCount + 15) & ~15);
  const numbers = scratch + KEPT_ROWS * rowBytes;
  const groups = numbers + 4 * KEPT_ROWS;
  groupColumns(columns, rowBytes >> 1, taps, groups);
  for (let slot = 0; slot < KEPT_ROWS; slot++) store<i32>(numbers + 4 * slot, -1);
  for (let y = firstRow; y < endRow; y++) {
    const filter = rows + y * FILTER_BYTES;
    const first = load<i32>(filter);
    for (let row = first; row < first + TAPS; row++) {
      const slot = row & (KEPT_ROWS - 1);
      if (load<i32>(numbers + 4 * slot) === row) continue;
      // Rows that count for nothing aren't worth the work.
      if (load<i16>(filter + 4 + 2 * (row - first)) === 0) continue;
      store<i32>(numbers + 4 * slot, row);
      scaleRow(from + row * fromStride, scratch + slot * rowBytes, groups, rowBytes >> 1, taps);
    }
    mixRows(scratch, rowBytes, filter, to + y * toStride, columnCount);
  }
}

/** With a loop for each number of rows, because asking in every step takes a sixth longer. */
function mixRows(scratch: usize, rowBytes: i32, filter: usize, to: usize, count: i32): void {
  const a = findRow(scratch, rowBytes, filter, 0);
  const b = findRow(scratch, rowBytes, filter, 1);
  const c = findRow(scratch, rowBytes, filter, 2);
  const d = findRow(scratch, rowBytes, filter, 3);
  const partA = i16x8.splat(weightOf(filter, 0));
  const partB = i16x8.splat(weightOf(filter, 1));
  const partC = i16x8.splat(weightOf(filter, 2));
  const partD = i16x8.splat(weightOf(filter, 3));
  const half = i16x8.splat(HALF);
  if (load<u64>(filter + 4 + TAPS) === 0) {
    for (let x = 0; x < count; x += 16) {
      const at = 2 * x;
      let low = addRow(addRow(half, a + at, partA), b + at, partB);
      let high = addRow(addRow(half, a + at + 16, partA), b + at + 16, partB);
      low = addRow(addRow(low, c + at, partC), d + at, partD);
      high = addRow(addRow(high, c + at + 16, partC), d + at + 16, partD);
      storePixels(to + x, low, high);
    }
    return;
  }
  const e = findRow(scratch, rowBytes, filter, 4);
  const f = findRow(scratch, rowBytes, filter, 5);
  const partE = i16x8.splat(weightOf(filter, 4));
  const partF = i16x8.splat(weightOf(filter, 5));
  if (load<u32>(filter + 4 + 2 * 6) === 0) {
    for (let x = 0; x < count; x += 16) {
      const at = 2 * x;
      let low = addRow(addRow(half, a + at, partA), b + at, partB);
      let high = addRow(addRow(half, a + at + 16, partA), b + at + 16, partB);
      low = addRow(addRow(low, c + at, partC), d + at, partD);
      high = addRow(addRow(high, c + at + 16, partC), d + at + 16, partD);
      low = addRow(addRow(low, e + at, partE), f + at, partF);
      high = addRow(addRow(high, e + at + 16, partE), f + at + 16, partF);
      storePixels(to + x, low, high);
    }
    return;
  }
  const g = findRow(scratch, rowBytes, filter, 6);
  const h = findRow(scratch, rowBytes, filter, 7);
  const partG = i16x8.splat(weightOf(filter, 6));
  const partH = i16x8.splat(weightOf(filter, 7));
  for (let x = 0; x < count; x += 16) {
    const at = 2 * x;
    let low = addRow(addRow(half, a + at, partA), b + at, partB);
    let high = addRow(addRow(half, a + at + 16, partA), b + at + 16, partB);
    low = addRow(addRow(low, c + at, partC), d + at, partD);
    high = addRow(addRow(high, c + at + 16, partC), d + at + 16, partD);
    low = addRow(addRow(low, e + at, partE), f + at, partF);
    high = addRow(addRow(high, e + at + 16, partE), f + at + 16, partF);
    low = addRow(addRow(low, g + at, partG), h + at, partH);
    high = addRow(addRow(high, g + at + 16, partG), h + at + 16, partH);
    storePixels(to + x, low, high);
  }
}

function weightOf(filter: usize, tap: i32): i16 {
  return load<i16>(filter + 4 + 2 * tap);
}

function findRow(scratch: usize, rowBytes: i32, filter: usize, tap: i32): usize {
  return scratch + ((load<i32>(filter) + tap) & (KEPT_ROWS - 1)) * rowBytes;
}

function addRow(sum: v128, row: usize, part: v128): v128 {
  return i16x8.add_sat_s(sum, mulParts(v128.load(row), part));
}

function storePixels(at: usize, low: v128, high: v128): void {
  const first = i16x8.shr_s(low, EXTRA_BITS);
  v128.store(at, i8x16.narrow_i16x8_u(first, i16x8.shr_s(high, EXTRA_BITS)));
}

/** Half the size: each new pixel is the mean of four. `width` and `height` are the new ones. */
export function halvePlane(
  from: usize,
  fromStride: i32,
  to: usize,
  toStride: i32,
  width: i32,
  height: i32,
): void {
  for (let y = 0; y < height; y++) {
    const upper = from + 2 * y * fromStride;
    // Rows have room for whole groups.
    for (let x = 0; x < width; x += 8) {
      const pixels = meanOfFour(upper + 2 * x, fromStride);
      v128.store64_lane(to + y * toStride + x, i8x16.narrow_i16x8_u(pixels, pixels), 0);
    }
  }
}

// ---- Copying and comparing -----------------------------------------------------------------------

export function copyRows(
  from: usize,
  fromStride: i32,
  to: usize,
  toStride: i32,
  width: i32,
  height: i32,
): void {
  for (let y = 0; y < height; y++) memory.copy(to + y * toStride, from + y * fromStride, width);
}

/**
 * Finds where two planes of the same size differ. For each group of rows it writes the number of the first
 * column that does, and above its sixteen bits that of the one after the last; 0 when there are none.
 * Columns are counted in sixteens, from both sides.
 */
export function findChanges(
  a: usize,
  aStride: i32,
  b: usize,
  bStride: i32,
  width: i32,
  height: i32,
  groupRows: i32,
  to: usize,
): void {
  for (let row = 0; row < height; row += groupRows, to += 4) {
    let start = width;
    let end = 0;
    for (let last = min(height, row + groupRows), y = row; y < last; y++) {
      const from = a + y * aStride;
      const other = b + y * bStride;
      for (let x = 0; x < start; x += 16) {
        if (isDifferent(from + x, other + x)) start = x;
      }
      for (let x = width; x > end; x -= 16) {
        if (isDifferent(from + x - 16, other + x - 16)) end = x;
      }
    }
    store<i32>(to, end && start | (end << 16));
  }
}

function isDifferent(a: usize, b: usize): bool {
  return v128.any_true(v128.xor(v128.load(a), v128.load(b)));
}

// ---- Laying pictures over each other -------------------------------------------------------------

/**
 * Lays one plane over another, as strongly as a mask says. A colour plane of half the size takes the mean
 * of four of the mask's values.
 */
export function blendMasked(
  from: usize,
  fromStride: i32,
  to: usize,
  toStride: i32,
  width: i32,
  height: i32,
  mask: usize,
  maskStride: i32,
  isHalf: bool,
): void {
  for (let y = 0; y < height; y++) {
    const source = from + y * fromStride;
    const target = to + y * toStride;
    const shares = mask + (isHalf ? 2 * y : y) * maskStride;
    for (let x = 0; x < width; x += 8) {
      let share = isHalf ? meanOfFour(shares + 2 * x, maskStride) : v128.load_ext<u8>(shares + x);
      // What lies beside a part of a picture belongs to others.
      if (x + 8 > width) share = v128.and(share, firstLanes(width - x));
      if (!v128.any_true(share)) continue;
      // 255 becomes as much of one as the multiplication has room for.
      const part = i16x8.add(i16x8.shl(share, 7), i16x8.shr_u(share, 1));
      storeMoved(target + x, v128.load_ext<u8>(source + x), part);
    }
  }
}

function firstLanes(count: i32): v128 {
  return i16x8.lt_s(i16x8(0, 1, 2, 3, 4, 5, 6, 7), i16x8.splat(<i16>count));
}

function meanOfFour(at: usize, stride: i32): v128 {
  const upper = i16x8.extadd_pairwise_i8x16_u(v128.load(at));
  const lower = i16x8.extadd_pairwise_i8x16_u(v128.load(at + stride));
  return i16x8.shr_u(i16x8.add(i16x8.add(upper, lower), i16x8.splat(2)), 2);
}

/** Moves eight pixels towards others, by parts of 32768. */
function storeMoved(at: usize, others: v128, part: v128): void {
  const before = v128.load_ext<u8>(at);
  // Two more bits, so that small changes count.
  const change = i16x8.shl(i16x8.sub(others, before), 2);
  const sum = i16x8.add(i16x8.shl(before, 2), mulParts(change, part));
  const pixels = i16x8.shr_s(i16x8.add(sum, i16x8.splat(2)), 2);
  v128.store64_lane(at, i8x16.narrow_i16x8_u(pixels, pixels), 0);
}

/** Changes a plane towards another one by a part of 32768. */
export function mixPlanes(
  from: usize,
  fromStride: i32,
  to: usize,
  toStride: i32,
  width: i32,
  height: i32,
  part: i32,
): void {
  const parts = i16x8.splat(<i16>part);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x += 8) {
      const others = v128.load_ext<u8>(from + y * fromStride + x);
      storeMoved(to + y * toStride + x, others, parts);
    }
  }
}

// ---- Colours -------------------------------------------------------------------------------------

// In parts of 65536.
function brightness(r: i32, g: i32, b: i32): u8 {
  return <u8>(16 + ((11966 * r + 40254 * g + 4064 * b + 32768) >> 16));
}
function blueness(r: i32, g: i32, b: i32): u8 {
  return <u8>(128 + ((-6596 * r - 22189 * g + 28784 * b + 32768) >> 16));
}
function redness(r: i32, g: i32, b: i32): u8 {
  return <u8>(128 + ((28784 * r - 26145 * g - 2639 * b + 32768) >> 16));
}

/** The same for four pixels, as red and blue and as green and opacity, with the weights in pairs. */
function weighFour(redBlue: v128, green: v128, forRedBlue: i32, forGreen: i32): v128 {
  const sum = i32x4.add(
    i32x4.dot_i16x8_s(redBlue, i32x4.splat(forRedBlue)),
    i32x4.dot_i16x8_s(green, i32x4.splat(forGreen)),
  );
  return i32x4.shr_s(i32x4.add(sum, i32x4.splat(32768)), 16);
}

function pairWeights(first: i32, second: i32): i32 {
  return (first & 0xffff) | (second << 16);
}

/** Turns red, green, blue and opacity into planes and a mask. */
export function readColors(
  pixels: usize,
  width: i32,
  height: i32,
  y: usize,
  u: usize,
  v: usize,
  mask: usize,
  stride: i32,
  colorStride: i32,
  isHalf: bool,
): void {
  const bytes = i32x4.splat(0xff00ff);
  for (let row = 0; row < height; row++) {
    const from = pixels + 4 * row * width;
    const at = row * stride;
    // Rows have room for whole groups.
    for (let column = 0; column < width; column += 4) {
      const four = v128.load(from + 4 * column);
      const redBlue = v128.and(four, bytes);
      const green = v128.and(i32x4.shr_u(four, 8), i32x4.splat(255));
      // Green's weight is too large for one number.
      const twice = i16x8.shl(green, 1);
      const light = weighFour(redBlue, twice, pairWeights(11966, 4064), pairWeights(20127, 0));
      storeFour(y + at + column, i32x4.add(light, i32x4.splat(16)));
      storeFour(mask + at + column, i32x4.shr_u(four, 24));
      if (isHalf) continue;
      const color = row * colorStride + column;
      storeFour(u + color, findBlueness(redBlue, green));
      storeFour(v + color, findRedness(redBlue, green));
    }
  }
  if (isHalf) readHalfColors(pixels, width, height, u, v, colorStride);
}

function findBlueness(redBlue: v128, green: v128): v128 {
  const color = weighFour(redBlue, green, pairWeights(-6596, 28784), pairWeights(-22189, 0));
  return i32x4.add(color, i32x4.splat(128));
}

function findRedness(redBlue: v128, green: v128): v128 {
  const color = weighFour(redBlue, green, pairWeights(28784, -2639), pairWeights(-26145, 0));
  return i32x4.add(color, i32x4.splat(128));
}

function storeFour(at: usize, values: v128): void {
  const narrow = i16x8.narrow_i32x4_s(values, values);
  v128.store32_lane(at, i8x16.narrow_i16x8_u(narrow, narrow), 0);
}

function readHalfColors(
  pixels: usize,
  width: i32,
  height: i32,
  u: usize,
  v: usize,
  stride: i32,
): void {
  for (let row = 0; row < height; row += 2) {
    const upper = pixels + 4 * row * width;
    const lower = upper + (row + 1 < height ? 4 * width : 0);
    const at = (row >> 1) * stride;
    let column = 0;
    for (; column + 4 <= width; column += 4) {
      const first = v128.load(upper + 4 * column);
      const second = v128.load(lower + 4 * column);
      const place = at + (column >> 1);
      if (i32x4.all_true(i32x4.eq(i32x4.shr_u(v128.and(first, second), 24), i32x4.splat(255)))) {
        readTwoOpaque(first, second, u + place, v + place);
      } else {
        readSeen(upper + 4 * column, lower + 4 * column, 4, u + place, v + place);
        readSeen(upper + 4 * column + 8, lower + 4 * column + 8, 4, u + place + 1, v + place + 1);
      }
    }
    for (; column < width; column += 2) {
      const next = column + 1 < width ? 4 : 0;
      const place = at + (column >> 1);
      readSeen(upper + 4 * column, lower + 4 * column, next, u + place, v + place);
    }
  }
}

/** The colours of two times four pixels. */
function readTwoOpaque(upper: v128, lower: v128, u: usize, v: usize): void {
  const bytes = i32x4.splat(0xff00ff);
  const redBlue = meanOfPairs(i16x8.add(v128.and(upper, bytes), v128.and(lower, bytes)));
  const green = meanOfPairs(
    i16x8.add(
      v128.and(i32x4.shr_u(upper, 8), i32x4.splat(255)),
      v128.and(i32x4.shr_u(lower, 8), i32x4.splat(255)),
    ),
  );
  const blueness = findBlueness(redBlue, green);
  const redness = findRedness(redBlue, green);
  store<u8>(u, <u8>i32x4.extract_lane(blueness, 0));
  store<u8>(u + 1, <u8>i32x4.extract_lane(blueness, 2));
  store<u8>(v, <u8>i32x4.extract_lane(redness, 0));
  store<u8>(v + 1, <u8>i32x4.extract_lane(redness, 2));
}

function meanOfPairs(sums: v128): v128 {
  return i16x8.shr_u(i16x8.add(sums, i32x4.shuffle(sums, sums, 1, 0, 3, 2)), 2);
}

/** The colour of four pixels, where what is hardly seen counts little. `next` is the way to the right. */
function readSeen(upper: usize, lower: usize, next: i32, u: usize, v: usize): void {
  let r = 0;
  let g = 0;
  let b = 0;
  let opacity = 0;
  for (let part = 0; part < 4; part++) {
    const pixel = load<u32>((part >> 1 ? lower : upper) + (part & 1) * next);
    const share = <i32>(pixel >>> 24);
    r += <i32>(pixel & 255) * share;
    g += <i32>((pixel >>> 8) & 255) * share;
    b += <i32>((pixel >>> 16) & 255) * share;
    opacity += share;
  }
  if (opacity === 0) return;
  store<u8>(u, blueness(r / opacity, g / opacity, b / opacity));
  store<u8>(v, redness(r / opacity, g / opacity, b / opacity));
}

function clampByte(value: i32): u32 {
  return <u32>max(0, min(255, (value + 32768) >> 16));
}

/** Turns planes into red, green and blue. */
export function writeColors(
  y: usize,
  yStride: i32,
  u: usize,
  v: usize,
  colorStride: i32,
  isHalf: bool,
  width: i32,
  height: i32,
  pixels: usize,
): void {
  const shift = isHalf ? 1 : 0;
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      const color = (row >> shift) * colorStride + (column >> shift);
      const light = 76309 * (<i32>load<u8>(y + row * yStride + column) - 16);
      const blue = <i32>load<u8>(u + color) - 128;
      const red = <i32>load<u8>(v + color) - 128;
      const r = clampByte(light + 117489 * red);
      const g = clampByte(light - 13975 * blue - 34925 * red);
      const b = clampByte(light + 138438 * blue);
      store<u32>(pixels + 4 * (row * width + column), r | (g << 8) | (b << 16) | 0xff000000);
    }
  }
}

// ---- Shapes --------------------------------------------------------------------------------------

/** How many lines through a row of pixels tell how much of them is covered. */
const LINES = 4;
/** Where each line enters the shape and leaves it, and how much of the row's height is covered. */
const ROW_BYTES = 4 * (2 * LINES + 1);

/** Writes how much of each pixel a shape covers. `left` is the place of the mask's first column. */
export function coverRows(
  rows: usize,
  left: i32,
  mask: usize,
  stride: i32,
  width: i32,
  height: i32,
): void {
  const columns = f32x4.add(f32x4.splat(<f32>left), f32x4(0, 1, 2, 3));
  for (let row = 0; row < height; row++) {
    const lines = rows + row * ROW_BYTES;
    const part = f32x4.splat((255 / <f32>LINES) * load<f32>(lines + 8 * LINES));
    for (let x = 0; x < width; x += 4) {
      const place = f32x4.add(columns, f32x4.splat(<f32>x));
      let covered = f32x4.splat(0);
      for (let line = lines; line < lines + 8 * LINES; line += 8) {
        const behind = clampPart(f32x4.sub(v128.load_splat<f32>(line + 4), place));
        const before = clampPart(f32x4.sub(v128.load_splat<f32>(line), place));
        covered = f32x4.add(covered, f32x4.sub(behind, before));
      }
      const values = i32x4.trunc_sat_f32x4_s(f32x4.nearest(f32x4.mul(covered, part)));
      const narrow = i16x8.narrow_i32x4_s(values, values);
      const bytes = i32x4.extract_lane(i8x16.narrow_i16x8_u(narrow, narrow), 0);
      storeFirst(mask + row * stride + x, bytes, width - x);
    }
  }
}

function clampPart(value: v128): v128 {
  return f32x4.max(f32x4.min(value, f32x4.splat(1)), f32x4.splat(0));
}

/** What lies beside the mask belongs to others. */
function storeFirst(at: usize, bytes: u32, count: i32): void {
  if (count >= 4) {
    store<u32>(at, bytes);
    return;
  }
  for (let byte = 0; byte < count; byte++) store<u8>(at + byte, <u8>(bytes >>> (8 * byte)));
}

// ---- Sprites -------------------------------------------------------------------------------------

/*
 * A sprite has four bytes a pixel: brightness, two colours and opacity. The first three are weighed with
 * the opacity, so that pixels can be mixed. All lengths of rows are in bytes.
 */

/** Turns red, green, blue and opacity into a sprite. */
export function readSprite(pixels: usize, width: i32, height: i32, to: usize, toStride: i32): void {
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      const pixel = load<u32>(pixels + 4 * (row * width + column));
      store<u32>(to + row * toStride + 4 * column, weighColors(pixel));
    }
  }
}

function weighColors(pixel: u32): u32 {
  const opacity = pixel >>> 24;
  if (opacity === 0) return 0;
  const r = <i32>(pixel & 255);
  const g = <i32>((pixel >>> 8) & 255);
  const b = <i32>((pixel >>> 16) & 255);
  const y = (<u32>brightness(r, g, b) * opacity + 127) / 255;
  const u = (<u32>blueness(r, g, b) * opacity + 127) / 255;
  const v = (<u32>redness(r, g, b) * opacity + 127) / 255;
  return y | (u << 8) | (v << 16) | (opacity << 24);
}

/**
 * Draws a sprite over another one, turned and scaled. `x` and `y` say which of its pixels is seen in the
 * target's first one; the others, how far from there the pixels to the right and below lie. All of them
 * are parts of 65536. The outermost pixels are never reached, and should be empty.
 */
export function drawSprite(
  from: usize,
  fromStride: i32,
  fromWidth: i32,
  fromHeight: i32,
  to: usize,
  toStride: i32,
  width: i32,
  height: i32,
  x: i32,
  y: i32,
  rightX: i32,
  rightY: i32,
  belowX: i32,
  belowY: i32,
): void {
  for (let row = 0; row < height; row++) {
    const start = to + row * toStride;
    let seenX = x + row * belowX;
    let seenY = y + row * belowY;
    for (let at = start; at < start + 4 * width; at += 4) {
      const column = seenX >> 16;
      const line = seenY >> 16;
      if (<u32>column < <u32>(fromWidth - 1) && <u32>line < <u32>(fromHeight - 1)) {
        const corner = from + line * fromStride + 4 * column;
        layPixel(at, mixFourPixels(corner, fromStride, (seenX >> 9) & 127, (seenY >> 9) & 127));
      }
      seenX += rightX;
      seenY += rightY;
    }
  }
}

/** What lies between four pixels, by parts of 128. */
function mixFourPixels(corner: usize, stride: i32, x: i32, y: i32): u32 {
  const upper = i16x8.mul(v128.load_ext<u8>(corner), i16x8.splat(<i16>(128 - y)));
  const lower = i16x8.mul(v128.load_ext<u8>(corner + stride), i16x8.splat(<i16>y));
  const both = i16x8.add(upper, lower);
  const pairs = i16x8.shuffle(both, both, 0, 4, 1, 5, 2, 6, 3, 7);
  const sums = i32x4.dot_i16x8_s(pairs, i32x4.splat((128 - x) | (x << 16)));
  const mixed = i32x4.shr_u(i32x4.add(sums, i32x4.splat(8192)), 14);
  const narrow = i16x8.narrow_i32x4_s(mixed, mixed);
  return i32x4.extract_lane(i8x16.narrow_i16x8_u(narrow, narrow), 0);
}

function layPixel(at: usize, pixel: u32): void {
  const before = load<u32>(at);
  if (before === 0) {
    store<u32>(at, pixel);
    return;
  }
  const left = 255 - (pixel >>> 24);
  store<u32>(at, pixel + (weakenTwo(before >>> 8, left) << 8) + weakenTwo(before, left));
}

/** The first and the third byte, by a part of 255. */
function weakenTwo(bytes: u32, part: u32): u32 {
  const product = (bytes & 0xff00ff) * part + 0x800080;
  return ((product + ((product >>> 8) & 0xff00ff)) >>> 8) & 0xff00ff;
}

/**
 * Adds up copies of a sprite. For each there are two numbers: by how many bytes it is moved, and which part
 * of 32768 it counts. Rows are written in eights; what is beyond the width becomes empty.
 */
export function mixMoved(
  from: usize,
  fromStride: i32,
  to: usize,
  toStride: i32,
  width: i32,
  height: i32,
  copies: usize,
  count: i32,
): void {
  for (let row = 0; row < height; row++) {
    const start = from + row * fromStride;
    const target = to + row * toStride;
    for (let x = 0; x < 4 * width; x += 16) {
      let low = i16x8.splat(HALF);
      let high = low;
      for (let copy = copies; copy < copies + 8 * count; copy += 8) {
        const pixels = v128.load(start + x + load<i32>(copy));
        const part = i16x8.splat(load<i16>(copy + 4));
        const first = i16x8.shl(i16x8.extend_low_i8x16_u(pixels), EXTRA_BITS);
        const second = i16x8.shl(i16x8.extend_high_i8x16_u(pixels), EXTRA_BITS);
        low = i16x8.add(low, mulParts(first, part));
        high = i16x8.add(high, mulParts(second, part));
      }
      v128.store(
        target + x,
        i8x16.narrow_i16x8_u(i16x8.shr_u(low, EXTRA_BITS), i16x8.shr_u(high, EXTRA_BITS)),
      );
    }
    memory.fill(target + 4 * width, 0, 4 * (((width + 7) & ~7) - width));
  }
}

/** Lays a sprite over planes. Its width is rounded up to eights, and its height is even with half colours. */
export function laySprite(
  sprite: usize,
  stride: i32,
  width: i32,
  height: i32,
  y: usize,
  yStride: i32,
  u: usize,
  v: usize,
  colorStride: i32,
  isHalf: bool,
): void {
  for (let row = 0; row < height; row++) {
    for (let x = 0; x < width; x += 8) {
      const at = sprite + row * stride + 4 * x;
      const first = v128.load(at);
      const second = v128.load(at + 16);
      if (!v128.any_true(v128.or(first, second))) continue;
      layEight(y + row * yStride + x, first, second, 0);
      if (!isHalf) {
        layEight(u + row * colorStride + x, first, second, 8);
        layEight(v + row * colorStride + x, first, second, 16);
      }
    }
  }
  if (!isHalf) return;
  for (let row = 0; row < height; row += 2) {
    for (let x = 0; x < width; x += 8) {
      const at = sprite + row * stride + 4 * x;
      const place = (row >> 1) * colorStride + (x >> 1);
      layFour(u + place, at, stride, 8);
      layFour(v + place, at, stride, 16);
    }
  }
}

/** Lays one of the colours, which begins at this bit, of eight pixels over a plane. */
function layEight(at: usize, first: v128, second: v128, bit: i32): void {
  const colors = pickColors(first, second, bit);
  storeLaid(at, i16x8.extend_low_i8x16_u(colors), i16x8.extend_high_i8x16_u(colors));
}

/** The same for four means of four pixels. */
function layFour(at: usize, sprite: usize, stride: i32, bit: i32): void {
  const upper = pickColors(v128.load(sprite), v128.load(sprite + 16), bit);
  const lower = pickColors(v128.load(sprite + stride), v128.load(sprite + stride + 16), bit);
  const sums = i16x8.add(
    i16x8.extadd_pairwise_i8x16_u(upper),
    i16x8.extadd_pairwise_i8x16_u(lower),
  );
  const means = i16x8.shr_u(i16x8.add(sums, i16x8.splat(2)), 2);
  const colors = i64x2.shuffle(means, i64x2.splat(0), 0, 2);
  storeLaid(at, colors, i64x2.shuffle(means, i64x2.splat(0), 1, 2));
}

/** Eight values of one of the colours, and as many of the opacity. */
function pickColors(first: v128, second: v128, bit: i32): v128 {
  const a = i32x4.shr_u(first, bit);
  const b = i32x4.shr_u(second, bit);
  const colors = i8x16.shuffle(a, b, 0, 4, 8, 12, 16, 20, 24, 28, 0, 4, 8, 12, 16, 20, 24, 28);
  const c = i32x4.shr_u(first, 24);
  const d = i32x4.shr_u(second, 24);
  const opacities = i8x16.shuffle(c, d, 0, 4, 8, 12, 16, 20, 24, 28, 0, 4, 8, 12, 16, 20, 24, 28);
  return i64x2.shuffle(colors, opacities, 0, 2);
}

function storeLaid(at: usize, colors: v128, opacities: v128): void {
  const open = i16x8.sub(i16x8.splat(255), opacities);
  const seen = i16x8.add(i16x8.mul(v128.load_ext<u8>(at), open), i16x8.splat(128));
  const others = i16x8.shr_u(i16x8.add(seen, i16x8.shr_u(seen, 8)), 8);
  const pixels = i16x8.add(others, colors);
  v128.store64_lane(at, i8x16.narrow_i16x8_u(pixels, pixels), 0);
}

// ---- Blur ----------------------------------------------------------------------------------------

/**
 * The mean of a plane with itself, moved apart by a number of pixels that grows from the centre on; and,
 * when `isTwice`, of that with itself, moved apart by half as much.
 */
export function averageMoved(
  from: usize,
  fromStride: i32,
  to: usize,
  toStride: i32,
  width: i32,
  height: i32,
  moveX: f64,
  moveY: f64,
  growth: f64,
  centerX: f64,
  centerY: f64,
  isTwice: bool,
): void {
  // So many pixels are moved alike: half a pixel too far at most, but in the strongest zooms.
  const block = max(32, min(1024, <i32>(2 / max(0.001, abs(growth))) & ~31));
  // In parts of 65536, because whole numbers are several times as fast.
  const start = <i32>nearest(65536 * (moveX + growth * (block / 2 - centerX)));
  const step = <i32>nearest(65536 * block * growth);
  const last = height - 1;
  for (let y = 0; y < height; y++) {
    const apartY = moveY + growth * (<f64>y - centerY);
    const wideY = <i32>nearest(apartY);
    const narrowY = isTwice ? <i32>nearest(apartY / 2) : 0;
    const below = y + (wideY >> 1) + (narrowY >> 1);
    const a = from + max(0, min(last, below)) * fromStride;
    const b = from + max(0, min(last, below - wideY)) * fromStride;
    const c = from + max(0, min(last, below - narrowY)) * fromStride;
    const d = from + max(0, min(last, below - wideY - narrowY)) * fromStride;
    const row = to + y * toStride;
    let apart = start;
    for (let x = 0; x < width; x += block) {
      const wide = (apart + 32768) >> 16;
      const narrow = isTwice ? (apart + 65536) >> 17 : 0;
      const right = (wide >> 1) + (narrow >> 1);
      const left = right - wide - narrow;
      const end = min(width, x + block);
      const farthest = max(left, right);
      let at = x;
      while (at < end) {
        const inside = (width - farthest - at) & ~15;
        if (at + min(left, right) >= 0 && inside > 0) {
          const place = at + right;
          const count = min(end - at, inside);
          averageInside(
            row + at,
            count,
            a + place,
            b + place - wide,
            c + place - narrow,
            d + at + left,
          );
          at += count;
          continue;
        }
        // Beyond the edges lie the pixels of the edges.
        const most = max(at, width - 16);
        const first = max(0, min(most, at + right));
        const second = max(0, min(most, at + right - wide));
        const third = max(0, min(most, at + right - narrow));
        const fourth = max(0, min(most, at + left));
        storeMean(row + at, a + first, b + second, c + third, d + fourth);
        at += 16;
      }
      apart += step;
    }
  }
}

function averageInside(to: usize, count: i32, a: usize, b: usize, c: usize, d: usize): void {
  for (const end = to + count; to < end; to += 32) {
    storeMean(to, a, b, c, d);
    storeMean(to + 16, a + 16, b + 16, c + 16, d + 16);
    a += 32;
    b += 32;
    c += 32;
    d += 32;
  }
}

/** Rounds up first and then down, or pictures would become brighter. */
function storeMean(to: usize, a: usize, b: usize, c: usize, d: usize): void {
  const first = i8x16.avgr_u(v128.load(a), v128.load(b));
  const second = i8x16.avgr_u(v128.load(c), v128.load(d));
  const excess = v128.and(v128.xor(first, second), i8x16.splat(1));
  v128.store(to, i8x16.sub(i8x16.avgr_u(first, second), excess));
}
