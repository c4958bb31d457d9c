import { type Film, listFilledSpans, timelineMsToOutputMs } from '../../../mediaTiming/film';
import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import type { BlockSound } from './placeWaveform';

/** An added sound waits where no clip lies and plays on behind the gap. */
export function findHeardParts(
  film: Film,
  block: TimelineSpan,
): Pick<BlockSound, 'startMs' | 'heard'>[] {
  return listFilledSpans(film).flatMap((filled) => {
    const start = Math.max(block.start, filled.startMs);
    const end = Math.min(block.end, filled.endMs);
    if (start >= end) return [];
    const playedMs = timelineMsToOutputMs(film, start) - timelineMsToOutputMs(film, block.start);
    const heard = { start: start - block.start, end: end - block.start };
    return [{ startMs: playedMs - heard.start, heard }];
  });
}
