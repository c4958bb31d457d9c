import { clampFrameDeltaMs, type SpringConfig } from '../motion/spring';
import { cursorSpringConfig, type SpringTuning } from '../motion/springConfigs';

/** The cursor leans into quick movements. */

const maxCursorSwayAngle = Math.PI / 18;
const SWAY_GAIN = 3;
const FULL_SWAY_PX_PER_SECOND = 1400;
/** Moving up or down tilts less than moving sideways. */
const VERTICAL_SHARE = 0.65;

/** The slider of the settings runs from 0 to 1, the setting from 0 to 2. */
export function swayToSliderValue(sway: number): number {
  return sway / 2;
}

/** The angle to lean to, in radians, clockwise when moving right or down. */
export function cursorSwayTarget(dx: number, dy: number, stepMs: number, sway: number): number {
  const distance = Math.hypot(dx, dy);
  if (!(sway > 0) || !Number.isFinite(distance) || distance < 0.01) return 0;
  const speed = distance / (clampFrameDeltaMs(stepMs) / 1000);
  const direction = Math.min(1, Math.max(-1, (dx + VERTICAL_SHARE * dy) / distance));
  return (
    direction * Math.min(1, speed / FULL_SWAY_PX_PER_SECOND) * maxCursorSwayAngle * sway * SWAY_GAIN
  );
}

export function swaySpringConfig(smoothing: number, tuning?: SpringTuning): SpringConfig {
  const amount = Math.min(2, Math.max(0.15, 0.7 * smoothing + 0.18));
  const base = cursorSpringConfig(amount, tuning);
  return {
    stiffness: base.stiffness,
    damping: 0.9 * base.damping,
    mass: Math.max(0.55, 0.8 * base.mass),
    restDelta: 0.0005,
    restSpeed: 0.02,
  };
}
