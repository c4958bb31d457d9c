/*
 * Holds the defaults of the cursor settings, and reads a stored click effect and its colour, with
 * a fallback for values that don't fit.
 */
import { isOneOf } from './oneOf';

export const DEFAULT_CURSOR_STYLE = 'tahoe';
export const DEFAULT_CURSOR_SIZE = 2.5;
export const DEFAULT_CURSOR_MOTION_BLUR = 0.6;
export const DEFAULT_CURSOR_CLICK_BOUNCE = 2;
export const DEFAULT_CURSOR_CLICK_BOUNCE_DURATION = 350;
export const DEFAULT_CURSOR_SWAY = 0.4;
export const DEFAULT_CURSOR_CLICK_EFFECT: ClickEffect = 'none';
export const DEFAULT_CURSOR_CLICK_EFFECT_COLOR = '#2563EB';
export const DEFAULT_CURSOR_CLICK_EFFECT_SCALE = 1;
export const DEFAULT_CURSOR_CLICK_EFFECT_OPACITY = 1;
export const DEFAULT_CURSOR_CLICK_EFFECT_DURATION_MS = 600;

/**
 * `ClickEffect` and the check in `normalizeClickEffect` both follow from this list, so a name
 * added here is accepted by both.
 */
export const CLICK_EFFECTS = ['none', 'spotlight', 'ripple', 'echo'] as const;
export type ClickEffect = (typeof CLICK_EFFECTS)[number];

export function normalizeClickEffect(
  value: unknown,
  fallback: ClickEffect = DEFAULT_CURSOR_CLICK_EFFECT,
): ClickEffect {
  // The name that older projects store.
  if (value === 'burst') return 'echo';
  return isOneOf(CLICK_EFFECTS, value) ? value : fallback;
}

/** Upper-case "#RRGGBB". */
export function normalizeHexColor(
  value: unknown,
  fallback = DEFAULT_CURSOR_CLICK_EFFECT_COLOR,
): string {
  // Spaces around the colour are dropped. Four or eight digits don't match, and the fallback is
  // then returned just as it was passed.
  const digits =
    typeof value === 'string'
      ? /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(value.trim())?.[1]?.toUpperCase()
      : undefined;
  if (!digits) return fallback;
  // `$&` is the matched digit, so each one is doubled: A1F becomes AA11FF.
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`;
}
