import type { CursorTelemetrySample, CursorType } from '../../../bridge/records/recording';
import { clamp } from '../../project/clamp';
import type { ZoomFocus } from '../../project/types';
import { isClickSample } from '../../scene/cursor/telemetryIndex';

type CursorInteractionKind =
  | 'double-click-like'
  | 'text-selection'
  | 'dropdown-open'
  | 'text-field-click'
  | 'click-like'
  | 'text-focus-like'
  | 'dwell';

/** A moment that is worth zooming to. */
export interface CursorInteraction {
  centerTimeMs: number;
  focus: ZoomFocus;
  /** Larger is more important. */
  strength: number;
  kind: CursorInteractionKind;
  /** From a click, or guessed from the pointer resting. */
  source: 'explicit' | 'heuristic';
}

type Samples = readonly CursorTelemetrySample[];
type ClickKind = Exclude<CursorInteractionKind, 'text-focus-like' | 'dwell'>;

const CLICK_STRENGTHS: Readonly<Record<ClickKind, number>> = {
  'double-click-like': 1500,
  'text-selection': 1300,
  'dropdown-open': 1200,
  'text-field-click': 1100,
  'click-like': 900,
};

/** Distances are fractions of the frame. */
const STILL_DISTANCE = 0.02;
const MOVED_DISTANCE = 0.03;
const DRAG_DISTANCE = 0.015;
/** How much more sideways than up or down a movement along a line of text is. */
const ALONG_TEXT = 1.8;

const distance = (a: ZoomFocus, b: ZoomFocus) => Math.hypot(a.cx - b.cx, a.cy - b.cy);

function isAlongText(from: ZoomFocus, to: ZoomFocus): boolean {
  return Math.abs(to.cx - from.cx) > ALONG_TEXT * Math.abs(to.cy - from.cy);
}

/** The index of the first sample at or after a time. */
function firstIndexAt(samples: Samples, timeMs: number): number {
  let low = 0;
  let high = samples.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (samples[middle]!.timeMs < timeMs) low = middle + 1;
    else high = middle;
  }
  return low;
}

function samplesWithin(
  samples: Samples,
  afterMs: number,
  untilMs: number,
): CursorTelemetrySample[] {
  const found: CursorTelemetrySample[] = [];
  for (let i = firstIndexAt(samples, afterMs); i < samples.length; i++) {
    const sample = samples[i]!;
    if (sample.timeMs > untilMs) break;
    if (sample.timeMs > afterMs) found.push(sample);
  }
  return found;
}

/** What a click was for, told by how the pointer went on. The samples are prepared. */
export function classifyClickInteraction(
  samples: Samples,
  click: CursorTelemetrySample,
): ClickKind {
  if (click.interactionType === 'double-click') return 'double-click-like';
  const release = samplesWithin(samples, click.timeMs, click.timeMs + 3000).find(
    (sample) => sample.interactionType === 'mouseup' && sample.timeMs < click.timeMs + 3000,
  );
  if (
    release &&
    release.timeMs - click.timeMs >= 200 &&
    Math.abs(release.cx - click.cx) > MOVED_DISTANCE &&
    isAlongText(click, release)
  ) {
    return 'text-selection';
  }

  const moves = samplesWithin(samples, click.timeMs + 100, click.timeMs + 2000).filter(
    ({ interactionType }) => interactionType === undefined || interactionType === 'move',
  );
  if (moves.length < 3) return 'text-field-click';
  let furthest = 0;
  let sideways = 0;
  let upAndDown = 0;
  for (const move of moves) {
    furthest = Math.max(furthest, distance(click, move));
    sideways += Math.abs(move.cx - click.cx);
    upAndDown += Math.abs(move.cy - click.cy);
  }
  if (furthest < STILL_DISTANCE) return 'text-field-click';
  if (moves.at(-1)!.cy - click.cy > MOVED_DISTANCE && upAndDown > 1.5 * sideways) {
    return 'dropdown-open';
  }
  return sideways > MOVED_DISTANCE && sideways > ALONG_TEXT * upAndDown
    ? 'text-selection'
    : 'click-like';
}

function detectClicks(samples: Samples): CursorInteraction[] {
  return samples.filter(isClickSample).map((click) => {
    const kind = classifyClickInteraction(samples, click);
    return {
      centerTimeMs: Math.round(click.timeMs),
      focus: { cx: click.cx, cy: click.cy },
      strength: CLICK_STRENGTHS[kind],
      kind,
      source: 'explicit',
    };
  });
}

function toRest(run: Samples): CursorInteraction | null {
  const first = run[0];
  const last = run.at(-1);
  if (!first || !last || run.length < 2) return null;
  const durationMs = last.timeMs - first.timeMs;
  if (durationMs < 450 || durationMs > 2600) return null;
  return {
    centerTimeMs: Math.round((first.timeMs + last.timeMs) / 2),
    focus: {
      cx: run.reduce((sum, sample) => sum + sample.cx, 0) / run.length,
      cy: run.reduce((sum, sample) => sum + sample.cy, 0) / run.length,
    },
    strength: durationMs,
    kind: durationMs >= 1100 ? 'text-focus-like' : durationMs <= 800 ? 'click-like' : 'dwell',
    source: 'heuristic',
  };
}

function detectRests(samples: Samples): CursorInteraction[] {
  const rests: CursorInteraction[] = [];
  let runStart = 0;
  for (let i = 1; i <= samples.length; i++) {
    const isRunOver =
      i === samples.length || distance(samples[i - 1]!, samples[i]!) > STILL_DISTANCE;
    if (!isRunOver) continue;
    const rest = toRest(samples.slice(runStart, i));
    if (rest) rests.push(rest);
    runStart = i;
  }
  return rests;
}

/** Two short rests at the same place in quick succession look like a double click. */
function detectDoubleClicks(rests: readonly CursorInteraction[]): CursorInteraction[] {
  const sorted = [...rests].sort((a, b) => a.centerTimeMs - b.centerTimeMs);
  return sorted.slice(1).flatMap((second, index): CursorInteraction[] => {
    const first = sorted[index]!;
    const isDoubleClick =
      first.strength <= 900 &&
      second.strength <= 900 &&
      second.centerTimeMs - first.centerTimeMs <= 450 &&
      distance(first.focus, second.focus) <= 0.035;
    if (!isDoubleClick) return [];
    return [
      {
        centerTimeMs: Math.round((first.centerTimeMs + second.centerTimeMs) / 2),
        focus: {
          cx: (first.focus.cx + second.focus.cx) / 2,
          cy: (first.focus.cy + second.focus.cy) / 2,
        },
        strength: first.strength + second.strength + 500,
        kind: 'double-click-like',
        source: 'heuristic',
      },
    ];
  });
}

/** Clicks first, then rests, then what looks like double clicks. The samples are prepared. */
export function detectCursorInteractions(samples: Samples): CursorInteraction[] {
  const rests = detectRests(samples);
  return [...detectClicks(samples), ...rests, ...detectDoubleClicks(rests)];
}

/** Sets the shape where the recording holds none; both ends count. Changes the samples in place. */
function fillCursorType(
  samples: CursorTelemetrySample[],
  fromMs: number,
  toMs: number,
  cursorType: CursorType,
): void {
  for (let i = firstIndexAt(samples, fromMs); i < samples.length; i++) {
    const sample = samples[i]!;
    if (sample.timeMs > toMs) break;
    sample.cursorType ??= cursorType;
  }
}

/** How long before and after an interaction the cursor is taken to be a text cursor. */
const TEXT_CURSOR_WINDOWS: Partial<Record<CursorInteractionKind, [before: number, after: number]>> =
  {
    'text-selection': [140, 1200],
    'text-field-click': [100, 900],
    'text-focus-like': [100, 900],
  };

function fillDragCursors(samples: CursorTelemetrySample[]): void {
  const drags: { press: CursorTelemetrySample; release: CursorTelemetrySample }[] = [];
  let release: CursorTelemetrySample | null = null;
  for (const sample of samples.toReversed()) {
    if (sample.interactionType === 'mouseup') release = sample;
    const isPress = sample.interactionType === 'click' || sample.interactionType === 'double-click';
    if (
      isPress &&
      release &&
      release.timeMs - sample.timeMs >= 160 &&
      distance(sample, release) > DRAG_DISTANCE
    ) {
      drags.push({ press: sample, release });
    }
  }
  // In order of time: where two overlap, the earlier one is right.
  for (const drag of drags.reverse()) {
    const cursorType = isAlongText(drag.press, drag.release) ? 'text' : 'closed-hand';
    fillCursorType(samples, drag.press.timeMs, drag.release.timeMs, cursorType);
  }
}

/** Cleans the recorded samples and guesses the cursor's shape where the recording holds none. */
export function prepareCursorTelemetry(samples: Samples, totalMs: number): CursorTelemetrySample[] {
  const prepared = samples
    .filter(
      ({ timeMs, cx, cy }) => Number.isFinite(timeMs) && Number.isFinite(cx) && Number.isFinite(cy),
    )
    .map((sample) => ({
      ...sample,
      timeMs: clamp(sample.timeMs, 0, totalMs),
      cx: clamp(sample.cx, 0, 1),
      cy: clamp(sample.cy, 0, 1),
    }))
    .sort((a, b) => a.timeMs - b.timeMs);
  if (prepared.every(({ cursorType }) => cursorType !== undefined)) return prepared;
  for (const { kind, centerTimeMs } of detectCursorInteractions(prepared)) {
    const window = TEXT_CURSOR_WINDOWS[kind];
    if (window)
      fillCursorType(prepared, centerTimeMs - window[0], centerTimeMs + window[1], 'text');
  }
  fillDragCursors(prepared);
  return prepared;
}
