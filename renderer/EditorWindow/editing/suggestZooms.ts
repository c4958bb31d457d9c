import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { type Film, listFilledSpans, placeToTimelineMs } from '../../mediaTiming/film';
import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import type { Span, ZoomFocus } from '../../project/types';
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

function groupInteractions(interactions: readonly CursorInteraction[]): CursorInteraction[][] {
  const groups: CursorInteraction[][] = [];
  for (const interaction of interactions.toSorted((a, b) => a.centerTimeMs - b.centerTimeMs)) {
    const group = groups.at(-1);
    const latest = group?.at(-1);
    const isNear =
      latest && interaction.centerTimeMs - latest.centerTimeMs <= ZOOM_SUGGESTION_MERGE_GAP_MS;
    if (group && isNear) {
      group.push(interaction);
    } else {
      groups.push([interaction]);
    }
  }
  return groups;
}

/** The clicks where the film shows them, in timeline time: what was cut out is left out. */
function placeOnTimeline(clicks: readonly CursorInteraction[], film: Film): CursorInteraction[] {
  return film.stretches.flatMap((stretch) =>
    clicks
      .filter(({ centerTimeMs: ms }) => stretch.startMs <= ms && ms <= stretch.endMs)
      .map((click) => ({
        ...click,
        centerTimeMs: placeToTimelineMs({ stretch, sourceMs: click.centerTimeMs }),
      })),
  );
}

/**
 * Proposes zooms around clusters of clicks. The clusters are those of the timeline: clips may bring
 * clicks together, take them apart and play them faster than they were recorded.
 */
export function suggestZooms({
  cursorTelemetry,
  film,
  zoomRegions = [],
}: {
  cursorTelemetry: readonly CursorTelemetrySample[];
  film: Film;
  /** No suggestion overlaps one of them. */
  zoomRegions?: readonly Span[];
}): ZoomSuggestionResult {
  if (film.stretches.length === 0) return none('no-slots');
  const samples = prepareCursorTelemetry(cursorTelemetry, film.recordingMs);
  const [first] = samples;
  if (!first || (samples.length === 1 && !isClickSample(first))) return none('no-telemetry');
  // Only clicks count: a pointer that rests is too weak a sign, and zooming to it is more often
  // surprising than helpful.
  const clicks = detectCursorInteractions(samples).filter(({ source }) => source === 'explicit');
  const shown = placeOnTimeline(clicks, film);
  if (shown.length === 0) return none('no-interactions');

  const filled = listFilledSpans(film);
  const taken = zoomRegions.map(({ startMs, endMs }) => ({ start: startMs, end: endMs }));
  const suggestions: ZoomSuggestion[] = [];
  for (const group of groupInteractions(shown)) {
    const startMs = group[0]!.centerTimeMs;
    const endMs = group.at(-1)!.centerTimeMs;
    const start = Math.max(
      startMs - ZOOM_SUGGESTION_PAD_MS,
      ...filled.filter((span) => span.startMs <= startMs).map((span) => span.startMs),
    );
    const end = Math.min(
      endMs + ZOOM_SUGGESTION_PAD_MS,
      ...filled.filter((span) => span.endMs >= endMs).map((span) => span.endMs),
    );
    const isFree = !taken.some((span) => span.start < end && start < span.end);
    if (end <= start || !isFree) continue;
    const strongest = group.reduce((best, next) => (next.strength > best.strength ? next : best));
    const suggestion = { start: Math.round(start), end: Math.round(end), focus: strongest.focus };
    suggestions.push(suggestion);
    taken.push(suggestion);
  }
  return suggestions.length > 0 ? { status: 'ok', suggestions } : none('no-slots');
}
