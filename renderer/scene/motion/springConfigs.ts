/*
 * Turns a smoothing amount into the stiffness, damping and mass that the spring stepper needs. The
 * amount is clamped first, zero picks one shared stiff spring, and anything above it is computed
 * by formula. The user's multipliers come last, so they scale whichever spring was chosen.
 */
import type { SpringConfig } from './spring';

/** The user's multipliers for one family of springs. */
export interface SpringTuning {
  stiffnessMultiplier?: number;
  dampingMultiplier?: number;
  massMultiplier?: number;
}

/**
 * Still a spring and not a jump: its damping ratio is about 1.58, so untuned it closes in quickly
 * without overshooting.
 */
const INSTANT: SpringConfig = {
  stiffness: 1000,
  damping: 100,
  mass: 1,
  restDelta: 0.0001,
  restSpeed: 0.001,
};

export function clampSpringMultiplier(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return 1;
  return Math.min(3, Math.max(0.25, value));
}

/**
 * The rest thresholds are carried over unscaled.
 */
function applySpringTuning(config: SpringConfig, tuning?: SpringTuning): SpringConfig {
  return {
    ...config,
    stiffness: config.stiffness * clampSpringMultiplier(tuning?.stiffnessMultiplier),
    damping: config.damping * clampSpringMultiplier(tuning?.dampingMultiplier),
    mass: config.mass * clampSpringMultiplier(tuning?.massMultiplier),
  };
}

/**
 * The smoothing changes only how slow the camera is: its damping ratio is always 1.05, so it never
 * swings past a zoom.
 */
export function cameraSpringConfig(smoothing = 0.5, tuning?: SpringTuning): SpringConfig {
  // Runs from 0 to 2. Stiffness times mass stays 100, so the damping ratio is 21 / (2 * 10) = 1.05
  // before tuning.
  const slowness = 2 * Math.min(1, Math.max(0, smoothing));
  // Must come before the division by `slowness`.
  if (slowness === 0) return applySpringTuning(INSTANT, tuning);
  return applySpringTuning(
    {
      stiffness: 100 / slowness,
      damping: 21,
      mass: slowness,
      restDelta: 0.0005,
      restSpeed: 0.015,
    },
    tuning,
  );
}

export function cursorSpringConfig(smoothing: number, tuning?: SpringTuning): SpringConfig {
  const amount = Math.min(2, Math.max(0, smoothing));
  if (amount === 0) return applySpringTuning(INSTANT, tuning);
  return applySpringTuning(amount <= 0.5 ? lightCursor(amount / 0.5) : heavyCursor(amount), tuning);
}

function lightCursor(part: number): SpringConfig {
  return {
    stiffness: 1.12 * (760 - 420 * part),
    damping: 34 + 24 * part,
    mass: 0.85 + 0.55 * part,
    restDelta: 0.0002,
    restSpeed: 0.01,
  };
}

function heavyCursor(amount: number): SpringConfig {
  // Maps amounts from 0.5 to 2 onto 0 to 1; an amount of 1.25 gives 0.5.
  const part = (amount - 0.5) / 1.5;
  return {
    stiffness: 1.12 * (340 - 180 * part),
    damping: 58 + 22 * part,
    mass: 1.35 + 0.45 * part,
    restDelta: 0.0002,
    restSpeed: 0.01,
  };
}
