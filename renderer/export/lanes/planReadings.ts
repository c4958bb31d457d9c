import type { Span } from '../../project/types';

/** Over a longer way it is faster to start at the next key frame than to decode what nobody sees. */
const LONGEST_WAY_MS = 1000;

/** Frames whose pictures follow each other in the recording, and what has to be decoded for them. */
export interface Reading<Frame> {
  spans: Span[];
  shown: Frame[];
}

/** A decoder only goes forward: where the film goes back in the recording, another reading begins. */
export function planReadings<Frame extends { pictureMs: number }>(
  frames: readonly Frame[],
): Reading<Frame>[] {
  const readings: Reading<Frame>[] = [];
  let lastMs = Number.POSITIVE_INFINITY;
  for (const frame of frames) {
    const { pictureMs } = frame;
    if (pictureMs < lastMs) readings.push({ spans: [], shown: [] });
    const { spans, shown } = readings.at(-1)!;
    const span = spans.at(-1);
    if (span && pictureMs <= span.endMs + LONGEST_WAY_MS) span.endMs = pictureMs;
    // The picture's time is rounded, so the span begins a little later: otherwise the key frame
    // before might be read, which can be far away.
    else spans.push({ startMs: pictureMs + 0.1, endMs: pictureMs });
    shown.push(frame);
    lastMs = pictureMs;
  }
  return readings;
}
