import type { WebcamGap } from './records/recording';

const isTime = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0;

function readGap(value: unknown): WebcamGap | null {
  const { startMs, endMs } = (value ?? {}) as Partial<Record<keyof WebcamGap, unknown>>;
  if (!isTime(startMs) || (endMs !== null && !isTime(endMs))) return null;
  return { startMs: Math.round(startMs), endMs: endMs && Math.round(endMs) };
}

/** The gaps that a file or a page names, without what isn't one. */
export function readWebcamGaps(value: unknown): WebcamGap[] {
  return Array.isArray(value) ? value.map(readGap).filter((gap) => gap !== null) : [];
}
