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

/** Beside hours there is none. */
const hasRoomForDecimals = (timeMs: number) => timeMs < 3_600_000;

/** As fine as the times of the ruler lie apart. */
export function formatRulerLabel(timeMs: number, intervalMs: number): string {
  const isWhole = intervalMs >= 1000 || !hasRoomForDecimals(timeMs);
  return formatClock(timeMs, isWhole ? 0 : intervalMs < 250 ? 2 : 1);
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
  const labels: RulerMarks['labels'] = [];
  for (const timeMs of [...times].sort((a, b) => a - b)) {
    const text = formatRulerLabel(timeMs, intervalMs);
    if (text !== labels.at(-1)?.text) labels.push({ timeMs, text });
    // The end of a film of 8.9 s, which has a label "0:08" already.
    else if (hasRoomForDecimals(timeMs)) labels.push({ timeMs, text: formatClock(timeMs, 1) });
  }
  const labelled = new Set(labels.map(({ timeMs }) => timeMs));
  return {
    labels,
    minorTicks: multiples(intervalMs / 5, fromMs, toMs).filter(
      (timeMs) => !labelled.has(Math.round(timeMs)),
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
