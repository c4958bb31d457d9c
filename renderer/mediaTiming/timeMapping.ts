import type { ClipRegion, Span } from '../project/types';
import { getClipSourceEndMs, getClipSourceStartMs, getClipSpeed, sortByStartMs } from './clips';
import type { SourceMs, TimelineMs } from './clocks';

// An edit has three clocks: the timeline, the recording (source) and what an export writes (output).
// Only the functions of this file and of the film's convert between them.

/** Not rounded, also beyond the ends of the clip. */
export const toClipSourceMs = (clip: ClipRegion, timelineMs: TimelineMs): SourceMs =>
  getClipSourceStartMs(clip) + (timelineMs - clip.startMs) * getClipSpeed(clip);

export const toClipTimelineMs = (clip: ClipRegion, sourceMs: SourceMs): TimelineMs =>
  clip.startMs + (sourceMs - getClipSourceStartMs(clip)) / getClipSpeed(clip);

/** The same stretch of a clip on two clocks. */
interface ClockSpan {
  startMs: number;
  endMs: number;
  otherStartMs: number;
  otherEndMs: number;
  /** How far the other clock moves in one millisecond of this one: a fraction, not rounded. */
  times: number;
  by: number;
}

type Clock = 'timeline' | 'source';

/** In timeline order, whichever clock is asked from. */
function toClockSpans(clips: readonly ClipRegion[], from: Clock): ClockSpan[] {
  return sortByStartMs(clips).map((clip) => {
    const speed = getClipSpeed(clip);
    const sourceStartMs = getClipSourceStartMs(clip);
    const sourceEndMs = getClipSourceEndMs(clip);
    return from === 'timeline'
      ? {
          startMs: clip.startMs,
          endMs: clip.endMs,
          otherStartMs: sourceStartMs,
          otherEndMs: sourceEndMs,
          times: speed,
          by: 1,
        }
      : {
          startMs: sourceStartMs,
          endMs: sourceEndMs,
          otherStartMs: clip.startMs,
          otherEndMs: clip.endMs,
          times: 1,
          by: speed,
        };
  });
}

const contains = (span: ClockSpan, ms: number) => span.startMs <= ms && ms <= span.endMs;

function convertInside(span: ClockSpan, ms: number): number {
  return Math.round(span.otherStartMs + ((ms - span.startMs) * span.times) / span.by);
}

/**
 * The nearest edge of a clip, converted to the other clock. Of two equally near edges, the first
 * one is taken.
 */
function snapToNearestEdge(spans: readonly ClockSpan[], ms: number): number {
  let nearest = { distance: Number.POSITIVE_INFINITY, otherMs: ms };
  for (const span of spans) {
    for (const [edgeMs, otherMs] of [
      [span.startMs, span.otherStartMs],
      [span.endMs, span.otherEndMs],
    ] as const) {
      const distance = Math.abs(edgeMs - ms);
      if (distance < nearest.distance) nearest = { distance, otherMs };
    }
  }
  return Math.round(nearest.otherMs);
}

/** Spans that lie in order, with their ends for searching. */
interface SpanIndex {
  /** For each span, the one that ends last among it and those before. */
  latestEnding: readonly ClockSpan[];
  /** The position of the first span that ends at a time or later. */
  findReaching(ms: number): number;
}

/** Null when the spans don't lie in order: then each of them has to be looked at. */
function indexSpans(spans: readonly ClockSpan[]): SpanIndex | null {
  if (spans.some((span, i) => i > 0 && spans[i - 1]!.startMs > span.startMs)) return null;
  const latestEnding: ClockSpan[] = [];
  for (const span of spans) {
    const latest = latestEnding.at(-1);
    latestEnding.push(latest && latest.endMs >= span.endMs ? latest : span);
  }
  return {
    latestEnding,
    findReaching(ms) {
      let low = 0;
      let high = spans.length;
      while (low < high) {
        const middle = (low + high) >> 1;
        if (latestEnding[middle]!.endMs >= ms) high = middle;
        else low = middle + 1;
      }
      return low;
    },
  };
}

/**
 * Narrows the spans to the ones around a time, so that ten thousand captions over a thousand clips
 * are mapped without looking at every clip for every caption.
 */
function createNeighbourSearch(spans: readonly ClockSpan[]): (ms: number) => readonly ClockSpan[] {
  const index = indexSpans(spans);
  if (!index) return () => spans;
  return (ms) => {
    const reaching = index.findReaching(ms);
    return [index.latestEnding[reaching - 1], spans[reaching]].filter((span) => span !== undefined);
  };
}

function createClockMapping(clips: readonly ClipRegion[], from: Clock): (ms: number) => number {
  if (clips.length === 0) return Math.round;
  const findNeighbours = createNeighbourSearch(toClockSpans(clips, from));
  return (time) => {
    const ms = Math.round(time);
    const neighbours = findNeighbours(ms);
    const span = neighbours.find((candidate) => contains(candidate, ms));
    return span ? convertInside(span, ms) : snapToNearestEdge(neighbours, ms);
  };
}

interface TimeMapping {
  timelineMsToSourceMs(timelineMs: TimelineMs): SourceMs;
  sourceMsToTimelineMs(sourceMs: SourceMs): TimelineMs;
}

/** Prepared once, for mapping many times over the same clips. */
export function createTimeMapping(clips: readonly ClipRegion[]): TimeMapping {
  return {
    timelineMsToSourceMs: createClockMapping(clips, 'timeline'),
    sourceMsToTimelineMs: createClockMapping(clips, 'source'),
  };
}

/** The source time shown at a timeline time; in a gap, that of the nearest clip edge. */
export function timelineMsToSourceMs(
  timelineMs: TimelineMs,
  clips: readonly ClipRegion[],
): SourceMs {
  return createClockMapping(clips, 'timeline')(timelineMs);
}

/** Where on the timeline a source time is shown; for removed source, the nearest clip edge. */
export function sourceMsToTimelineMs(sourceMs: SourceMs, clips: readonly ClipRegion[]): TimelineMs {
  return createClockMapping(clips, 'source')(sourceMs);
}

/**
 * The stretch of the recording that lies under one of the timeline; null where no clip lies. Over
 * clips in another order than recorded it is what the clip with most of the stretch shows.
 */
export function timelineSpanToSource(
  { startMs, endMs }: Span,
  clips: readonly ClipRegion[],
): Span | null {
  if (clips.length === 0) return { startMs: Math.round(startMs), endMs: Math.round(endMs) };
  const parts = toClockSpans(clips, 'timeline')
    .map((span) => ({
      startMs: Math.max(span.startMs, startMs),
      endMs: Math.min(span.endMs, endMs),
      span,
    }))
    .filter((part) => part.endMs > part.startMs);
  const [first] = parts;
  const last = parts.at(-1);
  if (!first || !last) return null;
  const sourceSpan = {
    startMs: convertInside(first.span, first.startMs),
    endMs: convertInside(last.span, last.endMs),
  };
  if (sourceSpan.endMs > sourceSpan.startMs) return sourceSpan;
  const most = parts.reduce((longest, part) =>
    part.endMs - part.startMs > longest.endMs - longest.startMs ? part : longest,
  );
  return {
    startMs: convertInside(most.span, most.startMs),
    endMs: convertInside(most.span, most.endMs),
  };
}

/** The length of the timeline: it reaches to the end of the recording and of the last clip. */
export function getTimelineDurationMs(
  clips: readonly ClipRegion[],
  sourceDurationMs: number,
): number {
  return clips.reduce(
    (longest, clip) => Math.max(longest, Math.round(clip.endMs)),
    Math.max(0, Math.round(sourceDurationMs)),
  );
}
