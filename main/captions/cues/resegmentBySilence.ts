/*
 * Turns cues into one cue for each stretch of speech that long silences leave. The time of the
 * cues is first cut into regions, then each cue hands its words or its text to the regions it
 * overlaps, which collect them in place. The filled regions become new cues, which are padded and
 * numbered last. Padding needs them in time order and without empty ones between, so the steps
 * can't be swapped.
 */
import type { CaptionCue, CaptionWord } from '../../../bridge/records/captions';
import {
  cueOfWords,
  inTimeOrder,
  joinTexts,
  numberCues,
  type SilenceSpan,
  splitAtSpaces,
} from './captionText';
import { padCaptionEdges } from './padCaptionEdges';

interface Span {
  startMs: number;
  endMs: number;
}

/**
 * Timed words gather in one field, text of cues without them in the other.
 */
interface SpeechRegion extends Span {
  words: CaptionWord[];
  text: string;
}

interface SilenceOptions {
  /** Shorter silences belong to the speech around them. */
  splitSilenceMs?: number;
  edgePadMs?: number;
  /** Shorter bits between two silences are taken for noise. */
  minSpeechMs?: number;
}

/** One text for each span, longer ones for longer spans. */
export function splitTextAcrossRegions(text: string, spans: readonly Span[]): string[] {
  const words = splitAtSpaces(text);
  // The 1 keeps the division below valid when the spans have no length.
  const totalMs = spans.reduce((sum, { startMs, endMs }) => sum + endMs - startMs, 0) || 1;
  let taken = 0;
  return spans.map(({ startMs, endMs }, index) => {
    const isLast = index === spans.length - 1;
    const share = Math.round((words.length * (endMs - startMs)) / totalMs);
    const from = taken;
    // The last span takes what rounding left over, so no word is lost. Eight words over 1000 and
    // 3000 ms: the first gets round(8 * 1000 / 4000) = 2, the last 6.
    taken = isLast ? words.length : Math.min(words.length, from + share);
    return words.slice(from, taken).join(' ');
  });
}

/** What the silences leave of the time from the first cue to the end of the last. */
function findSpeech(
  cues: readonly CaptionCue[],
  silences: readonly SilenceSpan[],
  { splitSilenceMs, minSpeechMs }: Required<Omit<SilenceOptions, 'edgePadMs'>>,
): SpeechRegion[] {
  const spanStart = cues[0]!.startMs;
  const spanEnd = Math.max(...cues.map(({ endMs }) => endMs));
  // Clipping also gives an open-ended silence a finite end. One that touches either edge counts
  // however short it is, as it has no speech on its far side.
  const kept = silences
    .map(({ startMs, endMs }) => ({
      startMs: Math.max(startMs, spanStart),
      endMs: Math.min(endMs, spanEnd),
    }))
    .filter(
      ({ startMs, endMs }) =>
        endMs > startMs &&
        (endMs - startMs >= splitSilenceMs || startMs <= spanStart || endMs >= spanEnd),
    );
  const regions: Span[] = [];
  let cursor = spanStart;
  // The cursor only moves forward, so silences must come in order; overlapping ones then act as
  // one.
  for (const silence of inTimeOrder(kept)) {
    if (silence.startMs > cursor) regions.push({ startMs: cursor, endMs: silence.startMs });
    cursor = Math.max(cursor, silence.endMs);
  }
  if (cursor < spanEnd) regions.push({ startMs: cursor, endMs: spanEnd });
  return regions
    .filter(({ startMs, endMs }) => endMs - startMs >= minSpeechMs)
    .map((region) => ({ ...region, words: [], text: '' }));
}

/**
 * Measures from the middle of the word; inside a region the distance is 0, and a tie goes to the
 * earlier one. The regions must not be empty.
 */
function nearestRegion(regions: readonly SpeechRegion[], { startMs, endMs }: Span): SpeechRegion {
  const middle = (startMs + endMs) / 2;
  const distance = (region: Span) => Math.max(region.startMs - middle, middle - region.endMs, 0);
  return regions.reduce((best, region) => (distance(region) < distance(best) ? region : best));
}

function shareOut(cue: CaptionCue, regions: readonly SpeechRegion[]): void {
  // A cue that overlaps no region lies in silence or noise and is dropped.
  const heard = regions.filter(({ startMs, endMs }) => cue.startMs < endMs && cue.endMs > startMs);
  if (heard.length === 0) return;
  if (cue.words?.length) {
    for (const word of cue.words) nearestRegion(heard, word).words.push(word);
    return;
  }
  // Only the part of a region that the cue covers counts for its share of the text.
  const covered = heard.map(({ startMs, endMs }) => ({
    startMs: Math.max(startMs, cue.startMs),
    endMs: Math.min(endMs, cue.endMs),
  }));
  for (const [index, text] of splitTextAcrossRegions(cue.text, covered).entries()) {
    const region = heard[index]!;
    region.text = joinTexts(region.text, text);
  }
}

function cueOfRegion({ startMs, endMs, text, words }: SpeechRegion): CaptionCue {
  const [first, ...others] = inTimeOrder(words);
  return first ? cueOfWords('', [first, ...others]) : { id: '', startMs, endMs, text };
}

/** Cuts cues whose words have no times: a cue for each stretch of speech between long silences. */
export function resegmentBySilence(
  cues: readonly CaptionCue[],
  silences: readonly SilenceSpan[],
  { splitSilenceMs = 1500, edgePadMs = 80, minSpeechMs = 150 }: SilenceOptions = {},
): CaptionCue[] {
  // The first cue and the latest end are read without a check further on.
  if (cues.length === 0) return [];
  const ordered = inTimeOrder(cues);
  const regions = findSpeech(ordered, silences, { splitSilenceMs, minSpeechMs });
  for (const cue of ordered) shareOut(cue, regions);
  const spoken = inTimeOrder(regions.map(cueOfRegion).filter(({ text }) => text.trim() !== ''));
  padCaptionEdges(spoken, edgePadMs);
  return numberCues(spoken);
}
