/*
 * Checks that thinning keeps what a viewer would notice. A made-up track is thinned to the limit,
 * then each recorded sample is compared with the straight line between the two kept samples around
 * it.
 */
import { expect, test } from 'vitest';
import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { maxCursorSamples } from './cursorSamples';
import { thinOutMoves } from './thinOutMoves';

/** Rests, and now and then a curved way to another place. */
function recordPointer(hours: number): CursorTelemetrySample[] {
  return Array.from({ length: hours * maxCursorSamples }, (_, index) => {
    // Out of every 90 samples, 40 move and 50 rest: index 110 gives 1 + 20/40 = 1.5, and 130 to
    // 179 all give 2.
    const moved = Math.floor(index / 90) + Math.min(1, (index % 90) / 40);
    return {
      timeMs: index * 33,
      cx: 0.5 + 0.5 * Math.sin(moved),
      cy: 0.5 + 0.5 * Math.cos(1.7 * moved),
      interactionType: index % 500 === 7 ? 'click' : 'move',
      cursorType: index % 3000 < 1000 ? 'text' : 'arrow',
    };
  });
}

test('two hours of pointer lose none of their clicks, shapes and ways', () => {
  const recorded = recordPointer(2);
  const left = thinOutMoves(recorded, maxCursorSamples);
  expect(left.length).toBeLessThanOrEqual(maxCursorSamples);
  const clicksOf = (samples: CursorTelemetrySample[]) =>
    samples.filter(({ interactionType }) => interactionType === 'click');
  expect(clicksOf(left)).toEqual(clicksOf(recorded));

  let at = 0;
  let farthest = 0;
  // The last sample is left out because it has no successor; thinning keeps it, so left[at + 1]
  // exists for all the others.
  for (const { timeMs, cx, cy, cursorType } of recorded.slice(0, -1)) {
    while (left[at + 1]!.timeMs <= timeMs) at += 1;
    const [before, after] = [left[at]!, left[at + 1]!];
    const part = (timeMs - before.timeMs) / (after.timeMs - before.timeMs);
    const x = before.cx + (after.cx - before.cx) * part;
    const y = before.cy + (after.cy - before.cy) * part;
    farthest = Math.max(farthest, Math.hypot(cx - x, cy - y));
    if (before.cursorType !== cursorType) throw new Error(`Another shape at ${timeMs} ms`);
  }
  // In a picture 1920 pixels wide, the way may be off by less than one pixel.
  expect(farthest * 1920).toBeLessThan(1);
});
