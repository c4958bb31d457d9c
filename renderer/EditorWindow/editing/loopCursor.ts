import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { type Film, listPassages } from '../../mediaTiming/film';
import { clamp } from '../../project/clamp';
import type { ZoomFocus } from '../../project/types';
import { interpolateCursorPosition } from '../../scene/cursor/interpolateCursorPosition';
import { cursorTypeAt, isClickSample } from '../../scene/cursor/telemetryIndex';

const LONGEST_RETURN_MS = 670;
const LONGEST_HOLD_MS = 120;
const GLIDE_STEPS = 20;

function easeOutQuint(t: number): number {
  return 1 - (1 - t) ** 5;
}

/** The time of the last sample at which the pointer still moved. */
function findLastMove(samples: readonly CursorTelemetrySample[]): number {
  for (let i = samples.length - 1; i > 0; i--) {
    const sample = samples[i]!;
    const before = samples[i - 1]!;
    if (Math.hypot(sample.cx - before.cx, sample.cy - before.cy) > 0.0015) return sample.timeMs;
  }
  return samples.at(-1)!.timeMs;
}

/**
 * Lets the drawn cursor end where it started, so that a video that plays in a loop has no jump: the
 * recorded motion is pressed together a little to make room for a glide back and a short rest.
 */
export function loopCursorTelemetry(
  samples: readonly CursorTelemetrySample[],
  toMs: number,
  fromMs = 0,
  /** Where the video starts, if that isn't at `fromMs`. */
  home: ZoomFocus | null = null,
): readonly CursorTelemetrySample[] {
  const endMs = Math.max(0, Math.round(toMs));
  const startMs = clamp(Math.round(fromMs), 0, endMs);
  if (endMs <= startMs) return samples;
  const inRange = samples.filter(({ timeMs }) => startMs <= timeMs && timeMs <= endMs);
  const first = inRange[0];
  if (!first) return samples;
  const availableMs = endMs - first.timeMs;
  if (availableMs <= 1) return inRange;

  const returnMs = Math.min(LONGEST_RETURN_MS, availableMs);
  const holdMs = Math.min(LONGEST_HOLD_MS, Math.max(0, returnMs - 1));
  const glideMs = Math.max(1, returnMs - holdMs);
  const returnStartMs = endMs - returnMs;
  const restType =
    inRange.find((sample) => sample.cursorType && !isClickSample(sample))?.cursorType ??
    first.cursorType ??
    'arrow';

  const looped: CursorTelemetrySample[] = [
    { timeMs: startMs, cx: first.cx, cy: first.cy, cursorType: restType },
  ];
  const motionMs = Math.max(1, findLastMove(inRange) - first.timeMs);
  for (const sample of inRange) {
    const progress = clamp((sample.timeMs - first.timeMs) / motionMs, 0, 1);
    const timeMs = Math.round(startMs + Math.max(1, returnStartMs - startMs) * progress);
    const previous = looped.at(-1)!;
    if (timeMs > previous.timeMs) {
      looped.push({ ...sample, timeMs });
      continue;
    }
    // Several samples can get the same time. A click among them must still be seen.
    const click = isClickSample(previous) && !isClickSample(sample) ? previous : sample;
    looped[looped.length - 1] = {
      ...sample,
      timeMs: previous.timeMs,
      interactionType: click.interactionType,
    };
  }

  const goal = home ?? first;
  const last = interpolateCursorPosition(looped, returnStartMs);
  const glideFrom = last ?? first;
  const glideType = last ? cursorTypeAt([...looped], returnStartMs) : restType;
  for (let step = 0; step <= GLIDE_STEPS; step++) {
    const part = easeOutQuint(step / GLIDE_STEPS);
    looped.push({
      timeMs: Math.round(returnStartMs + (glideMs * step) / GLIDE_STEPS),
      cx: glideFrom.cx + (goal.cx - glideFrom.cx) * part,
      cy: glideFrom.cy + (goal.cy - glideFrom.cy) * part,
      ...(step > 0 ? { interactionType: 'move' } : {}),
      ...(step === 0 ? { cursorType: glideType } : {}),
      ...(step === GLIDE_STEPS ? { cursorType: restType } : {}),
    });
  }
  const holdSteps = holdMs > 0 ? Math.max(2, Math.round((holdMs / LONGEST_RETURN_MS) * 20)) : 0;
  for (let step = 1; step <= holdSteps; step++) {
    looped.push({
      timeMs: Math.round(returnStartMs + glideMs + (holdMs * step) / holdSteps),
      cx: goal.cx,
      cy: goal.cy,
      interactionType: 'move',
      cursorType: restType,
    });
  }
  return looped;
}

/** The same for a film. Where clips were put in another order, only the last passage is changed. */
export function loopCursorOfFilm(
  samples: readonly CursorTelemetrySample[],
  film: Film,
): readonly CursorTelemetrySample[] {
  const [passage, ...earlier] = listPassages(film).reverse();
  const startMs = passage?.[0]?.startMs;
  const endMs = passage?.at(-1)?.endMs;
  if (startMs === undefined || endMs === undefined || !Number.isFinite(endMs)) return samples;
  if (earlier.length === 0) return loopCursorTelemetry(samples, endMs, startMs);
  const home = interpolateCursorPosition(samples, film.stretches[0]!.startMs);
  return [
    ...samples.filter(({ timeMs }) => timeMs < startMs),
    ...loopCursorTelemetry(samples, endMs, startMs, home),
    ...samples.filter(({ timeMs }) => timeMs > endMs),
  ];
}
