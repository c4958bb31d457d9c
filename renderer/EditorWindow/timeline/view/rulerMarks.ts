import { formatClock } from '../../../locales/formatClock';
import type { VisibleRange } from './visibleRange';
import { toPixels } from './visibleRange';

const TICK_SECONDS = [
  0.05, 0.1, 0.25, 0.5, 1, 2, 5, 10, 15, 30, 60, 120, 300, 600, 900, 1800, 3600,
];
const MOST_LABELS = 12;

/** Milliseconds between two labels. */
export function pickTickInterval(visibleMs: number): number {
  const seconds =
    TICK_SECONDS.find((interval) => visibleMs / 1000 / interval <= MOST_LABELS) ??
    TICK_SECONDS.at(-1)!;
  return Math.round(seconds * 1000);
}

/** As fine as the times of the ruler lie apart; with hours there is no room for that. */
export function formatRulerLabel(timeMs: number, intervalMs: number): string {
  const hasRoom = timeMs < 3_600_000;
  return formatClock(timeMs, !hasRoom || intervalMs >= 1000 ? 0 : intervalMs < 250 ? 2 : 1);
}

/** The multiples of an interval from one time to another. */
function multiples(intervalMs: number, fromMs: number, toMs: number): number[] {
  const times: number[] = [];
  for (let i = Math.ceil(fromMs / intervalMs); i * intervalMs <= toMs; i++) {
    times.push(i * intervalMs);
  }
  return times;
}

function shownSpan({ start, end, totalMs }: VisibleRange) {
  const lastMs = totalMs > 0 ? totalMs : end;
  return { lastMs, fromMs: Math.max(0, Math.min(start, lastMs)), toMs: Math.min(end, lastMs) };
}

interface RulerMarks {
  labels: { timeMs: number; text: string }[];
  minorTicks: number[];
}

/** Two labels that are nearer than this run into each other. */
const LABEL_ROOM_PX = 44;

export function computeRulerMarks(view: VisibleRange): RulerMarks {
  const intervalMs = pickTickInterval(view.end - view.start);
  const { lastMs, fromMs, toMs } = shownSpan(view);
  // The ends are always told; the regular times in between as far as there is room beside them.
  const ends = [Math.round(fromMs), ...(lastMs <= view.end ? [Math.round(lastMs)] : [])];
  const isFree = (timeMs: number) =>
    ends.every((end) => Math.abs(toPixels(view, end) - toPixels(view, timeMs)) >= LABEL_ROOM_PX);
  const times = new Set([...ends, ...multiples(intervalMs, fromMs, toMs).filter(isFree)]);
  const labels = [...times]
    .sort((a, b) => a - b)
    .map((timeMs) => ({ timeMs, text: formatRulerLabel(timeMs, intervalMs) }));
  const [beforeLast, last] = labels.slice(-2);
  // In whole seconds, a film of 8.9 s would have two labels "0:08".
  if (last && last.text === beforeLast?.text) last.text = formatClock(last.timeMs, 1);
  return {
    labels,
    minorTicks: multiples(intervalMs / 5, fromMs, toMs).filter(
      (timeMs) => !times.has(Math.round(timeMs)),
    ),
  };
}

/** The regular times inside the view, for lines through a row. */
export function computeGridTimes(view: VisibleRange): number[] {
  const { fromMs, toMs } = shownSpan(view);
  return multiples(pickTickInterval(view.end - view.start), fromMs, toMs).filter(
    (timeMs) => fromMs < timeMs && timeMs < toMs,
  );
}
