import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { deriveTrimRegionsFromClips } from '../../mediaTiming/clips';
import { deriveFilm, mapRegionsToFilm } from '../../mediaTiming/film';
import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import { createTimeMapping } from '../../mediaTiming/timeMapping';
import type { ClipRegion, ZoomFocus, ZoomRegion } from '../../project/types';
import { isClickSample } from '../../scene/cursor/telemetryIndex';
import {
  type CursorInteraction,
  detectCursorInteractions,
  prepareCursorTelemetry,
} from './cursorInteractions';

interface ZoomSuggestion extends TimelineSpan {
  focus: ZoomFocus;
}

interface ZoomSuggestionResult {
  status: 'ok' | 'no-slots' | 'no-telemetry' | 'no-interactions';
  /** Sorted by start; empty unless the status is "ok". */
  suggestions: ZoomSuggestion[];
}

/** Clicks that follow each other within this time share one zoom. */
const ZOOM_SUGGESTION_MERGE_GAP_MS = 2500;
const ZOOM_SUGGESTION_PAD_MS = 500;

const none = (status: Exclude<ZoomSuggestionResult['status'], 'ok'>): ZoomSuggestionResult => ({
  status,
  suggestions: [],
});

function groupInteractions(
  interactions: readonly CursorInteraction[],
  mergeGapMs: number,
): CursorInteraction[][] {
  const groups: CursorInteraction[][] = [];
  for (const interaction of interactions.toSorted((a, b) => a.centerTimeMs - b.centerTimeMs)) {
    const group = groups.at(-1);
    const latest = group?.at(-1);
    if (group && latest && interaction.centerTimeMs - latest.centerTimeMs <= mergeGapMs) {
      group.push(interaction);
    } else {
      groups.push([interaction]);
    }
  }
  return groups;
}

/** Proposes zooms around clusters of clicks. All times are on the recording's clock. */
export function suggestZoomSlots({
  cursorTelemetry,
  totalMs,
  reservedSpans = [],
  mergeGapMs = ZOOM_SUGGESTION_MERGE_GAP_MS,
  padMs = ZOOM_SUGGESTION_PAD_MS,
  isShown = () => true,
}: {
  cursorTelemetry: readonly CursorTelemetrySample[];
  totalMs: number;
  /** Spans that no suggestion may overlap. */
  reservedSpans?: readonly TimelineSpan[];
  mergeGapMs?: number;
  padMs?: number;
  /** Whether a moment of the recording is part of the edit. */
  isShown?: (sourceMs: number) => boolean;
}): ZoomSuggestionResult {
  if (!(totalMs > 0)) return none('no-slots');
  const samples = prepareCursorTelemetry(cursorTelemetry, totalMs);
  const [first] = samples;
  if (!first || (samples.length === 1 && !isClickSample(first))) return none('no-telemetry');
  // Only clicks count: a pointer that rests is too weak a sign, and zooming to it is more often
  // surprising than helpful.
  const interactions = detectCursorInteractions(samples).filter(
    ({ source, centerTimeMs }) => source === 'explicit' && isShown(centerTimeMs),
  );
  if (interactions.length === 0) return none('no-interactions');

  const taken = [...reservedSpans];
  const suggestions: ZoomSuggestion[] = [];
  for (const group of groupInteractions(interactions, mergeGapMs)) {
    const start = Math.max(0, group[0]!.centerTimeMs - padMs);
    const end = Math.min(totalMs, group.at(-1)!.centerTimeMs + padMs);
    const isFree = !taken.some((span) => span.start < end && start < span.end);
    if (end <= start || !isFree) continue;
    const strongest = group.reduce((best, next) => (next.strength > best.strength ? next : best));
    const suggestion = { start, end, focus: strongest.focus };
    suggestions.push(suggestion);
    taken.push(suggestion);
  }
  return suggestions.length > 0 ? { status: 'ok', suggestions } : none('no-slots');
}

/**
 * The same for an edit: clicks that were cut away don't count, and the suggestions come in timeline
 * time, where zooms live.
 */
export function suggestZoomsForTimeline({
  cursorTelemetry,
  sourceDurationMs,
  clipRegions,
  zoomRegions,
}: {
  cursorTelemetry: readonly CursorTelemetrySample[];
  sourceDurationMs: number;
  clipRegions: readonly ClipRegion[];
  zoomRegions: readonly ZoomRegion[];
}): ZoomSuggestionResult {
  const trims = deriveTrimRegionsFromClips(clipRegions, sourceDurationMs);
  const { status, suggestions } = suggestZoomSlots({
    cursorTelemetry,
    totalMs: sourceDurationMs,
    reservedSpans: mapRegionsToFilm(zoomRegions, deriveFilm({ clipRegions }, sourceDurationMs))
      .flat()
      .map((zoom) => ({ start: zoom.startMs, end: zoom.endMs })),
    isShown: (ms) => !trims.some((trim) => trim.startMs < ms && ms < trim.endMs),
  });
  const { sourceMsToTimelineMs } = createTimeMapping(clipRegions);
  const onTimeline = suggestions
    .map(({ start, end, focus }) => ({
      start: sourceMsToTimelineMs(start),
      end: sourceMsToTimelineMs(end),
      focus,
    }))
    // When the clips are in another order than recorded, such a slot has no single place on the
    // timeline.
    .filter(({ start, end }) => start < end)
    .sort((a, b) => a.start - b.start);
  if (status !== 'ok') return { status, suggestions: [] };
  return onTimeline.length > 0 ? { status, suggestions: onTimeline } : none('no-slots');
}
