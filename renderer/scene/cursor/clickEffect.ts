/*
 * Works out the rings that spread from the cursor after a click and draws them. `clickRings` is
 * pure: it turns the time left into radii, strokes and opacities for one moment. `drawClickRings`
 * then replaces what the graphics held with those rings, so both are called anew for each moment
 * of the effect.
 */
import { assertNever } from '../../assertNever';
import type { ClickEffect } from '../../project/cursorDefaults';
import { normalizeHexColor } from '../../project/cursorDefaults';

/** A ring, or a disc when it has no stroke. */
export interface ClickRing {
  radius: number;
  strokeWidth?: number;
  alpha: number;
}

/** What needs to be known of vector graphics. */
export interface RingGraphics {
  clear(): unknown;
  circle(x: number, y: number, radius: number): unknown;
  fill(style: { color: string; alpha: number }): unknown;
  stroke(style: { color: string; alpha: number; width: number }): unknown;
}

/**
 * The rings of a click effect. `size` is the cursor's height, `remaining` runs from 1 down to 0 while
 * the effect lasts.
 */
export function clickRings(
  effect: ClickEffect,
  size: number,
  remaining: number,
  scale: number,
  opacity: number,
): ClickRing[] {
  if (remaining <= 0) return [];
  const progress = 1 - remaining;
  const alpha = remaining * opacity;
  // A small cursor still gets a visible ring: with size 30 and scale 1 the radius is 16.5, with
  // size 20 it is 12 instead of 11.
  const radius = Math.max(12, 0.55 * size * scale);
  const stroke = Math.max(2, 0.08 * size);

  switch (effect) {
    case 'none':
      return [];
    case 'ripple': {
      // The cube makes the ring shoot out and then slow down: at half time `fading` is 0.125, so
      // 87.5 % of the way is done and the opacity is down to 0.075.
      const fading = remaining ** 3;
      return [
        {
          radius: Math.max(0.5, (1 - fading) * size * 1.95 * scale),
          strokeWidth: Math.max(1, 2 * fading),
          alpha: Math.min(1, Math.max(0, 0.6 * fading * opacity)),
        },
      ];
    }
    case 'spotlight': {
      // With size 30 and scale 1, the outer ring grows from 16.5 to 31.5 at half time, and the
      // inner one follows at 0.76 of that, about 23.9.
      const outer = radius + progress * size * scale;
      return [
        { radius: outer, strokeWidth: Math.max(1.25, 0.68 * stroke), alpha: 0.28 * alpha },
        {
          radius: Math.max(0.72 * radius, 0.76 * outer),
          strokeWidth: Math.max(1.5, 0.75 * stroke),
          alpha: 0.5 * alpha,
        },
      ];
    }
    case 'echo': {
      // The two rings grow, while the small disc in the middle depends on `radius` alone and only
      // fades.
      const outer = radius + progress * size * 1.22 * scale;
      return [
        { radius: outer, strokeWidth: stroke, alpha: 0.72 * alpha },
        {
          radius: Math.max(0.58 * radius, 0.62 * outer),
          strokeWidth: Math.max(1.4, 0.72 * stroke),
          alpha: 0.42 * alpha,
        },
        { radius: Math.max(3, 0.18 * radius), alpha: 0.14 * alpha },
      ];
    }
    default:
      return assertNever(effect);
  }
}

export function drawClickRings(
  graphics: RingGraphics,
  x: number,
  y: number,
  rings: readonly ClickRing[],
  color: string,
): void {
  // Also with an empty list, so the last rings vanish when the effect is over.
  graphics.clear();
  const ink = normalizeHexColor(color);
  for (const { radius, strokeWidth, alpha } of rings) {
    // The fill or stroke belongs to the circle just added, so each ring is finished before the
    // next begins.
    graphics.circle(x, y, radius);
    if (strokeWidth === undefined) graphics.fill({ color: ink, alpha });
    else graphics.stroke({ color: ink, alpha, width: strokeWidth });
  }
}
