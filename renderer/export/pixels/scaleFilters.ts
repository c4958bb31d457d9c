/** Each new pixel is made of so many old ones, as the routines have it. */
const TAPS = 8;
/** A filter is a number of 32 bits and its weights, in units of 16 bits. */
export const FILTER_LENGTH = 2 + TAPS;
/** The smallest scale for which so many pixels are enough. */
export const SMALLEST_SCALE = 0.5;

/** Where new pixels lie among the old ones, along one side of a plane. */
export interface Scaling {
  /** New pixels for one old one. */
  scale: number;
  /** Where the first old pixel begins, in new ones. */
  offset: number;
  oldLength: number;
  /** The first new pixel that is wanted, and how many. */
  start: number;
  length: number;
  isMirrored?: boolean;
}

/** The routines work on sixteen pixels at a time. */
export const countFilters = (length: number) => 16 * Math.ceil(length / 16);

/** A cubic curve through the pixels, which is sharper than straight lines between them. */
function weigh(distance: number): number {
  const x = Math.abs(distance);
  if (x < 1) return 1 + x * x * (1.5 * x - 2.5);
  return x < 2 ? 2 + x * (x * (2.5 - 0.5 * x) - 4) : 0;
}

/** The curve reaches over two pixels of the larger picture on both sides. */
const findReach = (scale: number) => Math.max(1, 1 / scale);

/** How many of a filter's weights are above 0. */
export const countTaps = (scale: number) => Math.min(TAPS, 2 * Math.ceil(2 * findReach(scale)));

const weights = new Float64Array(TAPS);

/**
 * Writes the filters for one side; `unit` is what the weights of each add up to. Shrunk pictures take
 * all their pixels into account, or thin lines would come and go.
 */
export function writeScaleFilters(table: Int16Array, scaling: Scaling, unit: number): void {
  const { scale, offset, oldLength, start, length, isMirrored } = scaling;
  const reach = findReach(scale);
  const steps = reach === 1 ? listSteps(unit) : null;
  const lastBegin = oldLength - countTaps(scale);
  const count = countFilters(length);
  const numbers = new Int32Array(table.buffer, table.byteOffset, table.length / 2);
  for (let index = 0; index < count; index++) {
    const place = (start + Math.min(index, length - 1) + 0.5 - offset) / scale;
    // Between a picture's edge and the middle of its first pixel, there is only that one to take.
    const center = Math.max(
      0,
      Math.min(oldLength - 1, (isMirrored ? oldLength - place : place) - 0.5),
    );
    const first = Math.floor(center - 2 * reach) + 1;
    if (steps && first >= 0 && first <= lastBegin) {
      const step = 2 * Math.round(STEPS * (center - 1 - first));
      const at = (FILTER_LENGTH / 2) * index;
      numbers[at] = first;
      numbers[at + 1] = steps[step]!;
      numbers[at + 2] = steps[step + 1]!;
      numbers[at + 3] = 0;
      numbers[at + 4] = 0;
      continue;
    }
    const begin = Math.max(0, Math.min(lastBegin, first));
    let sum = 0;
    weights.fill(0);
    for (let tap = 0; tap < TAPS; tap++) {
      const weight = weigh((first + tap - center) / reach);
      // Beyond an edge, the pixel at the edge is used again.
      const pixel = Math.max(0, Math.min(oldLength - 1, first + tap));
      weights[Math.max(0, Math.min(TAPS - 1, pixel - begin))]! += weight;
      sum += weight;
    }
    writeFilter(table, index * FILTER_LENGTH, begin, unit / sum, unit);
  }
}

/** Enlarged pictures need the same few weights again and again, as finely as it can be seen. */
const STEPS = 256;
const knownSteps = new Map<number, Int32Array>();

/** The weights of four pixels, as two numbers, for every place between the second and the third. */
function listSteps(unit: number): Int32Array {
  const known = knownSteps.get(unit);
  if (known) return known;
  const steps = new Int32Array(2 * (STEPS + 1));
  const filter = new Int16Array(FILTER_LENGTH);
  for (let step = 0; step <= STEPS; step++) {
    weights.fill(0);
    for (let tap = 0; tap < 4; tap++) weights[tap] = weigh(tap - 1 - step / STEPS);
    writeFilter(filter, 0, 0, unit, unit);
    steps.set(new Int32Array(filter.buffer, 4, 2), 2 * step);
  }
  knownSteps.set(unit, steps);
  return steps;
}

function writeFilter(
  table: Int16Array,
  at: number,
  begin: number,
  factor: number,
  unit: number,
): void {
  table[at] = begin;
  table[at + 1] = begin >> 16;
  let rest = unit;
  let largest = 0;
  for (let tap = 0; tap < TAPS; tap++) {
    const part = Math.round(weights[tap]! * factor);
    rest -= part;
    if (weights[tap]! > weights[largest]!) largest = tap;
    table[at + 2 + tap] = Math.min(32_767, part);
  }
  // Rounded, they must still add up: a picture would become darker or brighter.
  if (rest) table[at + 2 + largest] = Math.min(32_767, table[at + 2 + largest]! + rest);
}
