/**
 * Evaluates a Bézier timing curve: time is its x, so the parameter u has to be solved for before y
 * can be read.
 */
const X1 = 0.16;
const X2 = 0.3;
const PRECISION = 0.000001;

const xAt = (u: number) => 3 * X1 * (1 - u) ** 2 * u + 3 * X2 * (1 - u) * u ** 2 + u ** 3;
const slopeAt = (u: number) =>
  3 * X1 * (1 - u) ** 2 + 6 * (X2 - X1) * (1 - u) * u + 3 * (1 - X2) * u ** 2;
const yAt = (u: number) => 3 * (1 - u) ** 2 * u + 3 * (1 - u) * u ** 2 + u ** 3;

/** cubic-bezier(0.16, 1, 0.3, 1): a quick start and a long, soft landing. */
export function easeZoom(x: number): number {
  const target = Math.min(1, Math.max(0, x));
  return yAt(solve(target));
}

function solve(target: number): number {
  let u = target;
  // Newton's method; a nearly flat slope ends it before the division gets out of hand.
  for (let step = 0; step < 8; step++) {
    const error = xAt(u) - target;
    const slope = slopeAt(u);
    if (Math.abs(error) < PRECISION || Math.abs(slope) < PRECISION) break;
    u -= error / slope;
  }
  u = Math.min(1, Math.max(0, u));

  // Halving closes in on what is still inexact, which works because x rises with u.
  let low = 0;
  let high = 1;
  for (let step = 0; step < 10; step++) {
    const error = xAt(u) - target;
    if (Math.abs(error) < PRECISION) break;
    if (error < 0) low = u;
    else high = u;
    u = (low + high) / 2;
  }
  return u;
}
