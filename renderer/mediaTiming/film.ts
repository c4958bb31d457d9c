import { clamp } from '../project/clamp';
import type { ClipRegion, Region, Span, SpeedRegion, TrimRegion } from '../project/types';
import {
  deriveClipsFromTrimRegions,
  getClipSourceEndMs,
  getClipSourceStartMs,
  getClipSpeed,
  sortByStartMs,
} from './clips';
import type { InSource, OutputMs, SourceMs, TimelineMs } from './clocks';

/** A part of the recording that the film plays at one speed; `startMs` and `endMs` are source time. */
export interface FilmStretch extends Span {
  speed: number;
  timelineStartMs: TimelineMs;
  outputStartMs: OutputMs;
  /** The clip that shows the stretch. */
  clip: ClipRegion;
  /** Counts the joints of the film so far: within a run the recording plays on without a break. */
  run: number;
  /**
   * Counts how often the film has gone back in the recording. Within a passage source time only grows,
   * so that each moment of the recording has one place there.
   */
  passage: number;
}

/**
 * What is seen and heard of the recording, in playing order: the clips of the timeline from left to
 * right, without the gaps between them. Everything that plays or exports an edit walks this list.
 */
export interface Film {
  /** As long as the editor takes the recording to be; infinite while that isn't known. */
  recordingMs: number;
  stretches: readonly FilmStretch[];
}

/** The parts of an edit that a film is made of. */
export interface FilmEdit {
  clipRegions: readonly ClipRegion[];
  /** Used only when the edit has no clips. */
  trimRegions: readonly TrimRegion[];
  speedRegions: readonly SpeedRegion[];
}

export function deriveFilm(
  { clipRegions = [], trimRegions = [], speedRegions = [] }: Partial<FilmEdit>,
  recordingMs = Number.POSITIVE_INFINITY,
): Film {
  const clips =
    clipRegions.length > 0
      ? sortByStartMs(clipRegions)
      : deriveClipsFromTrimRegions(trimRegions, recordingMs);
  const stretches: FilmStretch[] = [];
  let outputStartMs = 0;
  let timelineMs = Number.NEGATIVE_INFINITY;
  for (const clip of clips) {
    const previous = stretches.at(-1);
    const shown = findShownSource(clip, timelineMs, previous);
    timelineMs = Math.max(timelineMs, clip.endMs);
    const isBack = previous !== undefined && shown.startMs < previous.endMs;
    const isJoint = previous !== undefined && !isContinued(previous, shown.startMs);
    const run = (previous?.run ?? 0) + Number(isJoint);
    const passage = (previous?.passage ?? 0) + Number(isBack);
    shown.endMs = Math.min(shown.endMs, recordingMs);
    for (const { startMs, endMs, speed } of splitBySpeed(shown, clip, speedRegions)) {
      const timelineStartMs =
        clip.startMs + (startMs - getClipSourceStartMs(clip)) / getClipSpeed(clip);
      const place = { timelineStartMs, outputStartMs };
      stretches.push({ startMs, endMs, speed, ...place, clip, run, passage });
      outputStartMs += (endMs - startMs) / speed;
    }
  }
  return { recordingMs, stretches };
}

/**
 * A clip's times are whole milliseconds of the timeline. In a clip that plays fast, one of them is
 * many milliseconds of the recording, so neighbours count as continuous when they differ by no more
 * than that.
 */
function isContinued({ endMs, clip }: FilmStretch, startMs: SourceMs): boolean {
  return Math.abs(startMs - endMs) <= 1 + getClipSpeed(clip) / 2;
}

/**
 * What the film shows of a clip, without the part that an earlier clip covers and without the
 * overlap that rounding can cause.
 */
function findShownSource(clip: ClipRegion, coveredMs: TimelineMs, previous?: FilmStretch): Span {
  const hiddenMs = Math.max(0, coveredMs - clip.startMs);
  const startMs = getClipSourceStartMs(clip) + hiddenMs * getClipSpeed(clip);
  const endMs = getClipSourceEndMs(clip);
  return previous && isContinued(previous, startMs)
    ? { startMs: Math.max(startMs, previous.endMs), endMs }
    : { startMs, endMs };
}

/** A clip's speed applies only where no speed region sets another one. */
function splitBySpeed(
  shown: Span,
  clip: ClipRegion,
  speedRegions: readonly SpeedRegion[],
): Pick<FilmStretch, 'startMs' | 'endMs' | 'speed'>[] {
  const speeds = speedRegions.filter(
    ({ startMs, endMs }) => startMs < shown.endMs && shown.startMs < endMs,
  );
  if (speeds.length === 0) {
    return shown.endMs > shown.startMs ? [{ ...shown, speed: getClipSpeed(clip) }] : [];
  }
  const parts: Pick<FilmStretch, 'startMs' | 'endMs' | 'speed'>[] = [];
  let cursor = shown.startMs;
  const play = (untilMs: number, speed: number) => {
    const endMs = Math.min(untilMs, shown.endMs);
    if (endMs <= cursor) return;
    parts.push({ startMs: cursor, endMs, speed });
    cursor = endMs;
  };
  for (const { startMs, endMs, speed } of sortByStartMs(speeds)) {
    play(startMs, 1);
    play(endMs, speed);
  }
  play(shown.endMs, 1);
  return parts;
}

/**
 * Fits the film to the recording's length as it was measured anew. A stretch that reached to the
 * end still does: the editor's media element and the decoder may disagree by some milliseconds.
 */
export function fitFilm({ recordingMs, stretches }: Film, measuredMs: number): Film {
  let outputStartMs = 0;
  const fitted = stretches.flatMap((stretch) => {
    const endMs = stretch.endMs >= recordingMs ? measuredMs : Math.min(stretch.endMs, measuredMs);
    if (endMs <= stretch.startMs) return [];
    const moved = { ...stretch, endMs, outputStartMs };
    outputStartMs = getOutputEndMs(moved);
    return [moved];
  });
  return { recordingMs: measuredMs, stretches: fitted };
}

function getOutputEndMs({ startMs, endMs, speed, outputStartMs }: FilmStretch): OutputMs {
  return outputStartMs + (endMs - startMs) / speed;
}

export function getFilmDurationMs({ stretches }: Film): OutputMs {
  const last = stretches.at(-1);
  return last ? getOutputEndMs(last) : 0;
}

const getTimelineEndMs = ({ startMs, endMs, timelineStartMs, clip }: FilmStretch): TimelineMs =>
  timelineStartMs + (endMs - startMs) / getClipSpeed(clip);

/** The position of the first item for which this is true; true for all that follow it. */
export function findFirst<Item>(
  items: readonly Item[],
  isReached: (item: Item) => boolean,
): number {
  let low = 0;
  let high = items.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (isReached(items[middle]!)) high = middle;
    else low = middle + 1;
  }
  return low;
}

/** A moment of the film as the preview plays it. */
export interface FilmPlace {
  stretch: FilmStretch;
  sourceMs: SourceMs;
}

/**
 * What the film shows at a time of the timeline. In a gap that is the clip behind it, and after the
 * end the last moment.
 */
export function findPlaceOnTimeline({ stretches }: Film, timelineMs: TimelineMs): FilmPlace | null {
  const index = findFirst(stretches, (stretch) => getTimelineEndMs(stretch) > timelineMs);
  const stretch = stretches[index] ?? stretches.at(-1);
  if (!stretch) return null;
  const { startMs, endMs, timelineStartMs, clip } = stretch;
  const sourceMs = startMs + (timelineMs - timelineStartMs) * getClipSpeed(clip);
  return { stretch, sourceMs: clamp(Math.round(sourceMs), startMs, endMs) };
}

/**
 * The same for a way back: in a gap that is the last moment of the clip in front of it, or the way would
 * end at the gap.
 */
export function findPlaceBackwards(film: Film, timelineMs: TimelineMs): FilmPlace | null {
  const place = findPlaceOnTimeline(film, timelineMs);
  if (!place || timelineMs >= place.stretch.timelineStartMs) return place;
  const stretch = film.stretches[film.stretches.indexOf(place.stretch) - 1];
  if (!stretch) return place;
  return { stretch, sourceMs: Math.max(stretch.startMs, stretch.endMs - 1) };
}

/** A media element rounds the position that it is given. */
const POSITION_TOLERANCE_MS = 1;

/**
 * Where the film shows a moment of the recording: of several places the one in the clip that played
 * before, or nearest to it. For what was cut out the film stays where it was on the timeline.
 */
export function findPlaceOfSource(
  film: Film,
  sourceMs: SourceMs,
  played: FilmStretch | null = null,
): FilmPlace | null {
  const { stretches } = film;
  const isShownIn = (stretch: FilmStretch) =>
    stretch.startMs - POSITION_TOLERANCE_MS <= sourceMs &&
    (sourceMs < stretch.endMs || (sourceMs === stretch.endMs && stretch === stretches.at(-1)));
  const shown = stretches.filter(isShownIn).map((stretch) => ({ stretch, sourceMs }));
  // Before a film is played, it is taken to lie where it was recorded.
  const playedMs = played ? placeToTimelineMs({ stretch: played, sourceMs }) : Number(sourceMs);
  const getDistance = (place: FilmPlace) => Math.abs(placeToTimelineMs(place) - playedMs);
  return (
    shown.find(({ stretch }) => stretch.clip.id === played?.clip.id) ??
    shown.toSorted((a, b) => getDistance(a) - getDistance(b))[0] ??
    findPlaceOnTimeline(film, playedMs)
  );
}

export function placeToTimelineMs({ stretch, sourceMs }: FilmPlace): TimelineMs {
  const { startMs, endMs, timelineStartMs, clip } = stretch;
  const playedMs = clamp(sourceMs, startMs, endMs) - startMs;
  return Math.round(timelineStartMs + playedMs / getClipSpeed(clip));
}

/** The stretch to which the film jumps after the run of this one. */
export function findNextJoint({ stretches }: Film, played: FilmStretch | null): FilmStretch | null {
  return (played && stretches[findFirst(stretches, ({ run }) => run > played.run)]) ?? null;
}

/** For how long the film plays on from there until it jumps or ends. */
export function getRestOfRunMs(film: Film, { stretch, sourceMs }: FilmPlace): OutputMs {
  const endMs = findNextJoint(film, stretch)?.outputStartMs ?? getFilmDurationMs(film);
  return endMs - stretch.outputStartMs - (sourceMs - stretch.startMs) / stretch.speed;
}

/** When the film shows what lies at a time of the timeline; in a gap, when it comes to the gap. */
export function timelineMsToOutputMs({ stretches }: Film, timelineMs: TimelineMs): OutputMs {
  const next = findFirst(stretches, (stretch) => stretch.timelineStartMs > timelineMs);
  const stretch = stretches[next - 1];
  if (!stretch) return 0;
  const { timelineStartMs, outputStartMs, speed, clip } = stretch;
  const passedMs = Math.min(timelineMs, getTimelineEndMs(stretch)) - timelineStartMs;
  return Math.round(outputStartMs + (passedMs * getClipSpeed(clip)) / speed);
}

/** When the film comes to a span of the timeline and when it leaves it, with the gaps closed. */
export function timelineSpanToOutput(film: Film, { startMs, endMs }: Span): Span {
  return {
    startMs: timelineMsToOutputMs(film, startMs),
    endMs: timelineMsToOutputMs(film, endMs),
  };
}

/** Where on the timeline a sound is over that begins there and plays on across the gaps. */
export function findEndOfSound(film: Film, startMs: TimelineMs, lengthMs: number): TimelineMs {
  const { stretches } = film;
  const endMs = timelineMsToOutputMs(film, startMs) + lengthMs;
  const stretch =
    stretches[findFirst(stretches, (each) => getOutputEndMs(each) >= endMs)] ?? stretches.at(-1);
  if (!stretch) return startMs + lengthMs;
  const { timelineStartMs, outputStartMs, speed, clip } = stretch;
  return Math.round(timelineStartMs + ((endMs - outputStartMs) * speed) / getClipSpeed(clip));
}

/** The parts of the timeline on which clips lie, without a gap within. */
export function listFilledSpans({ stretches }: Film): Span[] {
  const spans: Span[] = [];
  for (const stretch of stretches) {
    const [startMs, endMs] = [stretch.timelineStartMs, getTimelineEndMs(stretch)];
    const last = spans.at(-1);
    if (last && startMs - last.endMs < 1) last.endMs = Math.max(last.endMs, endMs);
    else spans.push({ startMs, endMs });
  }
  return spans;
}

/** The passages of a film, each as its stretches. */
export function listPassages({ stretches }: Film): FilmStretch[][] {
  const passages: FilmStretch[][] = [];
  for (const stretch of stretches) {
    if (stretch.passage === passages.length) passages.push([]);
    passages[stretch.passage]!.push(stretch);
  }
  return passages;
}

/** When a passage shows a moment of the recording; for what was cut out, when it comes to the joint. */
export function passageToOutputMs(passage: readonly FilmStretch[], sourceMs: SourceMs): OutputMs {
  const next = findFirst(passage, (stretch) => stretch.startMs > sourceMs);
  const { startMs, endMs, speed, outputStartMs } = passage[Math.max(0, next - 1)]!;
  return Math.round(outputStartMs + (clamp(sourceMs, startMs, endMs) - startMs) / speed);
}

/** What a passage plays of a span of the recording, in source time. */
export function findPlayedSpans(passage: readonly FilmStretch[], span: Span): Span[] {
  const played: Span[] = [];
  const first = findFirst(passage, ({ endMs }) => endMs > span.startMs);
  for (let index = first; index < passage.length; index++) {
    const startMs = Math.max(passage[index]!.startMs, span.startMs);
    const endMs = Math.min(passage[index]!.endMs, span.endMs);
    if (startMs >= endMs) break;
    played.push({ startMs, endMs });
  }
  return played;
}

/** From the first start to the last end. */
export const spanOf = (spans: readonly Span[]): Span => ({
  startMs: Math.min(...spans.map(({ startMs }) => startMs)),
  endMs: Math.max(...spans.map(({ endMs }) => endMs)),
});

const sumLengths = (spans: readonly Span[]) =>
  spans.reduce((sum, { startMs, endMs }) => sum + endMs - startMs, 0);

/** What the film plays around some spans where it plays most of them, in whole milliseconds. */
export function findMostPlayed(film: Film, spans: readonly Span[]): Span[] {
  let most: Span[] = [];
  let mostMs = 0;
  for (const passage of listPassages(film)) {
    const parts: Span[] = [];
    for (const played of findPlayedSpans(passage, spanOf(spans))) {
      const startMs = Math.ceil(played.startMs);
      const endMs = Math.floor(played.endMs);
      const last = parts.at(-1);
      if (last && startMs - last.endMs <= 1) last.endMs = Math.max(last.endMs, endMs);
      else if (endMs > startMs) parts.push({ startMs, endMs });
    }
    const playedMs = sumLengths(spans.flatMap((span) => findPlayedSpans(passage, span)));
    if (parts.length > 0 && playedMs > mostMs) [most, mostMs] = [parts, playedMs];
  }
  return most;
}

/**
 * Where on the timeline the spans of the recording are shown: each where most of it is, if clips have
 * taken it apart. What no clip shows is left out.
 */
export function mapSpansToTimeline<Kind extends Span>(film: Film, spans: readonly Kind[]): Kind[] {
  const passages = listPassages(film);
  return spans.flatMap((span) => {
    let shown: Span = { startMs: 0, endMs: 0 };
    for (const passage of passages) {
      const first = findFirst(passage, ({ endMs }) => endMs > span.startMs);
      const last = findFirst(passage, ({ startMs }) => startMs >= span.endMs) - 1;
      if (first > last) continue;
      const startMs = placeToTimelineMs({ stretch: passage[first]!, sourceMs: span.startMs });
      const endMs = placeToTimelineMs({ stretch: passage[last]!, sourceMs: span.endMs });
      if (endMs - startMs > shown.endMs - shown.startMs) shown = { startMs, endMs };
    }
    return shown.endMs > 0 ? [{ ...span, ...shown }] : [];
  });
}

/** Lists for the renderers, one for each passage of the film. Their times are source time. */
export type ByPassage<Kind> = readonly (readonly Kind[])[];

/**
 * Regions of the timeline in source time, each in the passages that lie under it; one where no clip
 * lies is never shown. A region that goes on in the next passage reaches `heldMs` beyond the joint, on
 * both sides: a zoom would otherwise end and begin there.
 */
export function mapRegionsToFilm<Kind extends Region>(
  regions: readonly Kind[],
  film: Film,
  heldMs = 0,
): ByPassage<InSource<Kind>> {
  const { stretches } = film;
  const mapped: Kind[][] = Array.from({ length: 1 + (stretches.at(-1)?.passage ?? 0) }, () => []);
  for (const region of regions) {
    const pieces = findPieces(stretches, region);
    for (const [index, { passage, startMs, endMs }] of pieces.entries()) {
      mapped[passage]!.push({
        ...region,
        startMs: startMs - (index > 0 ? heldMs : 0),
        endMs: endMs + (index < pieces.length - 1 ? heldMs : 0),
      });
    }
  }
  return mapped as unknown as ByPassage<InSource<Kind>>;
}

function findPieces(stretches: readonly FilmStretch[], region: Span) {
  const pieces: (Span & { passage: number })[] = [];
  const first = findFirst(stretches, (stretch) => getTimelineEndMs(stretch) > region.startMs);
  for (let index = first; index < stretches.length; index++) {
    const stretch = stretches[index]!;
    const { timelineStartMs, passage, clip } = stretch;
    if (timelineStartMs >= region.endMs) break;
    const toSourceMs = (timelineMs: TimelineMs) =>
      Math.round(stretch.startMs + (timelineMs - timelineStartMs) * getClipSpeed(clip));
    const startMs = toSourceMs(Math.max(timelineStartMs, region.startMs));
    const endMs = toSourceMs(Math.min(getTimelineEndMs(stretch), region.endMs));
    const piece = pieces.at(-1);
    if (piece?.passage === passage) piece.endMs = endMs;
    else pieces.push({ passage, startMs, endMs });
  }
  return pieces;
}
