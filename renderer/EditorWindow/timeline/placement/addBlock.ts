import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { clamp } from '../../../project/clamp';
import type { Span } from '../../../project/types';
import type { PlacementRoom } from './resolveDragSpan';

const NEW_BLOCK_MS = 1000;
const NEW_CAPTION_MS = 1500;

const contains = ({ start, end }: TimelineSpan, ms: number) => start <= ms && ms < end;

const findNextStart = (blocks: readonly { span: TimelineSpan }[], ms: number) =>
  Math.min(
    Number.POSITIVE_INFINITY,
    ...blocks.map(({ span }) => span.start).filter((start) => start > ms),
  );

/** The clip under a time; the whole timeline while there are no clips. */
function findGround({ items, totalMs }: PlacementRoom, ms: number): TimelineSpan | undefined {
  if (items.clips.length === 0) return { start: 0, end: totalMs };
  return items.clips.find(({ span }) => contains(span, ms))?.span;
}

/** Where a zoom that is added at a time would lie; null when it doesn't fit there. */
export function findZoomSpan(room: PlacementRoom, timeMs: number): TimelineSpan | null {
  const start = clamp(timeMs, 0, room.totalMs);
  const end = start + Math.min(NEW_BLOCK_MS, room.totalMs);
  const { zooms } = room.items;
  const ground = findGround(room, start);
  const fits =
    end > start &&
    ground !== undefined &&
    end <= ground.end &&
    end <= findNextStart(zooms, start) &&
    !zooms.some(({ span }) => contains(span, start));
  return fits ? { start, end } : null;
}

export const isOverCaption = ({ items }: PlacementRoom, ms: number) =>
  items.captions.some(({ span }) => contains(span, ms));

/** A caption is shortened to fit; null where there is one already, or nothing to be captioned. */
export function findCaptionSpan(room: PlacementRoom, timeMs: number): TimelineSpan | null {
  const start = clamp(timeMs, 0, room.totalMs);
  const nextStart = findNextStart(room.items.captions, start);
  const end = Math.min(start + NEW_CAPTION_MS, room.totalMs, nextStart);
  const isFree =
    end > start && findGround(room, start) !== undefined && !isOverCaption(room, start);
  return isFree ? { start, end } : null;
}

/**
 * Behind the film's end nobody would see an annotation, and in a gap neither, so it is moved back to fit.
 * `filled` are the parts of the timeline on which clips lie.
 */
export function findAnnotationSpan(filled: readonly Span[], timeMs: number): TimelineSpan | null {
  const ground = filled.find(({ endMs }) => timeMs < endMs) ?? filled.at(-1);
  if (!ground) return null;
  const length = Math.min(NEW_BLOCK_MS, ground.endMs - ground.startMs);
  const start = clamp(timeMs, ground.startMs, ground.endMs - length);
  return { start, end: start + length };
}
