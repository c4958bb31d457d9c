import type { CursorTelemetrySample } from '../../../bridge/records/recording';

/** A third of a pixel of a usual screen. */
const finestTolerance = 0.0002;
/** Farther apart than any two points of a picture. */
const coarsestTolerance = 2;

/** How far the pointer is from where it would be, had it gone straight from one to the other. */
function distanceFromWay(
  before: CursorTelemetrySample,
  { timeMs, cx, cy }: CursorTelemetrySample,
  after: CursorTelemetrySample,
): number {
  const span = after.timeMs - before.timeMs;
  const part = span > 0 ? (timeMs - before.timeMs) / span : 0;
  const x = cx - before.cx - (after.cx - before.cx) * part;
  const y = cy - before.cy - (after.cy - before.cy) * part;
  return Math.sqrt(x * x + y * y);
}

function dropMoves(
  samples: readonly CursorTelemetrySample[],
  tolerance: number,
): CursorTelemetrySample[] {
  let isLastDropped = false;
  let before = samples[0]!;
  return samples.filter((sample, index) => {
    const after = samples[index + 1];
    const isPlainMove =
      index > 0 &&
      after !== undefined &&
      sample.interactionType === 'move' &&
      sample.cursorType === before.cursorType;
    const distance = isPlainMove ? distanceFromWay(before, sample, after) : Number.NaN;
    // Never two in a row, or small distances would add up to a large one.
    isLastDropped = distance === 0 || (distance <= tolerance && !isLastDropped);
    if (!isLastDropped) before = sample;
    return !isLastDropped;
  });
}

/**
 * At most so many samples of the same way: those that say least go first, all over the recording.
 * Clicks, and the moments at which the pointer takes another shape, stay.
 */
export function thinOutMoves(
  samples: CursorTelemetrySample[],
  limit: number,
): CursorTelemetrySample[] {
  let left = samples;
  let tolerance = 0;
  while (left.length > limit && tolerance <= coarsestTolerance) {
    const thinned = dropMoves(left, tolerance);
    const isWorthRepeating = thinned.length < left.length * 0.95;
    if (!isWorthRepeating) tolerance = tolerance === 0 ? finestTolerance : tolerance * 2;
    left = thinned;
  }
  return left;
}
