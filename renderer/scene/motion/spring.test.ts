/*
 * Steps springs by hand and checks how they land, glide, overshoot and come to rest, then checks
 * the numbers that smoothing and multipliers turn into. Each motion test first spends one step on
 * landing, since a fresh state takes any target at once, and only then moves the target. The
 * expected path lengths hold for frames of 1/60 s and for the present constants, so retuning a
 * spring changes them.
 */
import { describe, expect, test } from 'vitest';
import { createSpringState, resetSpringState, type SpringConfig, stepSpring } from './spring';
import { cameraSpringConfig, clampSpringMultiplier, cursorSpringConfig } from './springConfigs';

const FRAME_MS = 1000 / 60;

/**
 * Returns the value after each frame, without the landing step. The loop can wait for exact
 * equality because a spring at rest is set to the target itself; the limit of 500 ends a motion
 * that never rests.
 */
function settle(config: SpringConfig, from: number, to: number) {
  const state = createSpringState(from);
  stepSpring(state, from, FRAME_MS, config);
  const path: number[] = [];
  while (path.length < 500 && state.value !== to)
    path.push(stepSpring(state, to, FRAME_MS, config));
  return path;
}

test('a new or reset spring lands on its target, then glides', () => {
  const state = createSpringState(5);
  const config = cameraSpringConfig();
  expect(stepSpring(state, 8, FRAME_MS, config)).toBe(8);
  expect(stepSpring(state, 9, FRAME_MS, config)).toBeLessThan(9);
  resetSpringState(state);
  expect(stepSpring(state, 9, FRAME_MS, config)).toBe(9);
  expect(state.velocity).toBe(0);
});

test('a spring whose value was spoilt recovers', () => {
  // The state counts as initialized, so only the check for a finite value can make this step land.
  const state = { value: Number.NaN, velocity: 3, initialized: true };
  expect(stepSpring(state, 2, FRAME_MS, cameraSpringConfig())).toBe(2);
});

test('the camera approaches its target without passing it and comes to rest', () => {
  const path = settle(cameraSpringConfig(0.5), 1, 2);
  expect(path).toHaveLength(69);
  expect(Math.max(...path)).toBe(2);
});

test('a light cursor spring overshoots a little before it rests', () => {
  // Smoothing 0.1 gives stiffness 757.12, damping 38.8 and mass 0.96, a damping ratio of about
  // 0.72. Below 1 the spring swings past its target, here by about 3.8 %.
  const path = settle(cursorSpringConfig(0.1), 0, 1);
  expect(path).toHaveLength(25);
  expect(Math.max(...path)).toBeCloseTo(1.038, 3);
});

test('the motion does not depend on the frame rate', () => {
  // One spring for each branch of the solution: damping ratios of 1.05, about 0.82 and exactly 1.
  for (const config of [
    cameraSpringConfig(0.5),
    cursorSpringConfig(0.2),
    { stiffness: 100, damping: 20, mass: 1 },
  ]) {
    const fine = createSpringState();
    const coarse = createSpringState();
    stepSpring(fine, 0, 10, config);
    stepSpring(coarse, 0, 10, config);
    // Both springs cover 60 ms, as 12 steps of 5 and as 2 of 30. Each step lies between 1 and 80
    // ms, so none is clamped.
    for (let step = 0; step < 12; step++) stepSpring(fine, 1, 5, config);
    for (let step = 0; step < 2; step++) stepSpring(coarse, 1, 30, config);
    expect(fine.value).toBeCloseTo(coarse.value, 2);
    // Two springs that never left 0 would agree as well.
    expect(fine.value).toBeGreaterThan(0.1);
  }
});

test.each([
  ['no time', 0, FRAME_MS],
  ['time running backwards', -5, FRAME_MS],
  ['a stall', 500, 80],
  ['a very short step', 0.2, 1],
])('%s is stepped like a sensible frame', (_name, given, counted) => {
  const config = cameraSpringConfig();
  const [a, b] = [createSpringState(), createSpringState()];
  // Without this landing the next step would return the target whatever its length, and the
  // comparison would prove nothing.
  for (const state of [a, b]) stepSpring(state, 0, FRAME_MS, config);
  expect(stepSpring(a, 1, given, config)).toBe(stepSpring(b, 1, counted, config));
});

describe('spring settings', () => {
  test('multipliers are kept in range and anything else counts as 1', () => {
    expect([10, 0.1, Number.NaN, 'fast', undefined].map(clampSpringMultiplier)).toEqual([
      3, 0.25, 1, 1, 1,
    ]);
  });

  test('smoothing is clamped, and none at all gives the stiff spring', () => {
    expect(cameraSpringConfig(-1)).toEqual(cameraSpringConfig(0));
    expect(cameraSpringConfig(0)).toMatchObject({ stiffness: 1000, damping: 100, mass: 1 });
    expect(cursorSpringConfig(5)).toEqual(cursorSpringConfig(2));
    expect(cursorSpringConfig(0)).toMatchObject({ stiffness: 1000, restSpeed: 0.001 });
  });

  test('more smoothing is softer and heavier', () => {
    expect(cursorSpringConfig(0.25)).toMatchObject({ damping: 46, mass: 1.125 });
    // 0.67 lies 0.17 / 1.5 = 0.1133 of the way along the heavy range, so stiffness is 1.12 * (340
    // - 20.4) = 357.952 before doubling.
    const heavy = cursorSpringConfig(0.67, { stiffnessMultiplier: 2 });
    expect(heavy.stiffness).toBeCloseTo(2 * 357.952, 3);
    expect(heavy.damping).toBeCloseTo(60.49, 2);
  });
});
