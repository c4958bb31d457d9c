/**
 * Every smoothed motion of the scene is a damped spring that chases a target. It is advanced by its
 * exact solution, so the motion is the same at any frame rate. Step it by the time of the content,
 * never by the clock on the wall: an export runs slower or faster than real time.
 */

export interface SpringConfig {
  stiffness: number;
  damping: number;
  mass: number;
  /** Nearer than this to the target, the spring may rest. */
  restDelta?: number;
  /** Slower than this, in units per second, the spring may rest. */
  restSpeed?: number;
}

interface SpringState {
  value: number;
  /** Units per second. */
  velocity: number;
  /** False until the first step, which lands on the target at once. */
  initialized: boolean;
}

const DEFAULT_REST_DELTA = 0.0005;
const DEFAULT_REST_SPEED = 0.02;
const FALLBACK_STEP_MS = 1000 / 60;
/** A longer gap is a stall, not a motion to catch up with. */
const LONGEST_STEP_MS = 80;
const VELOCITY_PROBE_SECONDS = 0.0001;

/** What is left of a way then can't be seen: 0.01 % of it. */
const SETTLED = 0.0001;

/** How long a spring takes to forget where it was, wherever its target goes meanwhile. */
export function settlingMs({ stiffness, damping, mass }: SpringConfig): number {
  const frequency = Math.sqrt(stiffness / mass);
  const dampingRatio = damping / (2 * Math.sqrt(stiffness * mass));
  const overdamping = Math.sqrt(Math.max(0, dampingRatio * dampingRatio - 1));
  const decay = frequency * (dampingRatio - overdamping);
  return (1000 * -Math.log(SETTLED)) / decay;
}

export function createSpringState(value = 0): SpringState {
  return { value, velocity: 0, initialized: false };
}

/** The next step lands on its target instead of gliding there. */
export function resetSpringState(state: SpringState, value?: number): void {
  if (typeof value === 'number') state.value = value;
  state.velocity = 0;
  state.initialized = false;
}

/** Puts the spring to rest on a value, from which the next step glides away. */
export function landSpring(state: SpringState, target: number): number {
  state.value = target;
  state.velocity = 0;
  state.initialized = true;
  return target;
}

export function clampFrameDeltaMs(stepMs: number, fallbackMs = FALLBACK_STEP_MS): number {
  if (!Number.isFinite(stepMs) || stepMs <= 0) return fallbackMs;
  return Math.min(LONGEST_STEP_MS, Math.max(1, stepMs));
}

export function stepSpring(
  state: SpringState,
  target: number,
  stepMs: number,
  config: SpringConfig,
): number {
  if (!state.initialized || !Number.isFinite(state.value)) return landSpring(state, target);

  const restDelta = config.restDelta ?? DEFAULT_REST_DELTA;
  const restSpeed = config.restSpeed ?? DEFAULT_REST_SPEED;
  const start = state.value;
  if (Math.abs(target - start) <= restDelta && Math.abs(state.velocity) <= restSpeed) {
    return landSpring(state, target);
  }

  const frequency = Math.sqrt(config.stiffness / config.mass);
  const dampingRatio = config.damping / (2 * Math.sqrt(config.stiffness * config.mass));
  const distance = target - start;
  const seconds = clampFrameDeltaMs(stepMs) / 1000;
  const speed = -state.velocity;
  const value = dampedSpringPosition(seconds, target, distance, speed, dampingRatio, frequency);

  // A spring that doesn't oscillate never passes its target; rounding must not make it do so.
  const hasPassedTarget = start <= target ? value > target : value < target;
  if (dampingRatio >= 1 && hasPassedTarget) return landSpring(state, target);

  const shortlyAfter = dampedSpringPosition(
    seconds + VELOCITY_PROBE_SECONDS,
    target,
    distance,
    speed,
    dampingRatio,
    frequency,
  );
  const velocity = (shortlyAfter - value) / VELOCITY_PROBE_SECONDS;
  if (Math.abs(velocity) <= restSpeed && Math.abs(target - value) <= restDelta) {
    return landSpring(state, target);
  }
  state.value = value;
  state.velocity = velocity;
  return value;
}

/**
 * Where the spring is after `seconds`. `distance` is the way to the target at the start, `speed` the
 * negated velocity there.
 */
function dampedSpringPosition(
  seconds: number,
  target: number,
  distance: number,
  speed: number,
  dampingRatio: number,
  frequency: number,
): number {
  const decay = dampingRatio * frequency;
  if (dampingRatio < 1) {
    const damped = frequency * Math.sqrt(1 - dampingRatio * dampingRatio);
    const swing =
      ((speed + decay * distance) / damped) * Math.sin(damped * seconds) +
      distance * Math.cos(damped * seconds);
    return target - Math.exp(-decay * seconds) * swing;
  }
  if (dampingRatio === 1) {
    return (
      target -
      Math.exp(-frequency * seconds) * (distance + (speed + frequency * distance) * seconds)
    );
  }
  const damped = frequency * Math.sqrt(dampingRatio * dampingRatio - 1);
  // sinh and cosh overflow beyond about 710.
  const angle = Math.min(damped * seconds, 300);
  const swing =
    (speed + decay * distance) * Math.sinh(angle) + damped * distance * Math.cosh(angle);
  return target - (Math.exp(-decay * seconds) * swing) / damped;
}
