import {
  type ByPassage,
  type Film,
  type FilmStretch,
  findPlayedSpans,
  listPassages,
  passageToOutputMs,
} from '../../mediaTiming/film';
import type { CaptionCue, CaptionWord, Span } from '../../project/types';

/** A word as the film plays it. */
interface FilmCaptionWord extends CaptionWord {
  /** Its place among all words of the cue, also those that the film leaves out. */
  cueWordIndex?: number;
  /** What is played of it, in source time. */
  source?: Span;
}

/** A caption on the film's own clock. */
export interface FilmCaption extends CaptionCue {
  words?: FilmCaptionWord[];
  /** Its time in the recording. */
  source?: Span;
}

/** What a cut leaves of the silence beside a sentence would show a typed text for a moment only. */
const SHORTEST_PLAYED_MS = 200;

/** Cuts are made by ear: what is left of less than half a word isn't heard as the word. */
function isHeard(played: readonly Span[], { startMs, endMs }: Span, enoughMs = Infinity): boolean {
  const playedMs = played.reduce((sum, span) => sum + span.endMs - span.startMs, 0);
  return playedMs > 0 && playedMs >= Math.min(enoughMs, (endMs - startMs) / 2);
}

/** By word, whether the film shows it. */
export function findShownWords(film: Film, words: readonly Span[]): boolean[] {
  const passages = listPassages(film);
  return words.map((word) =>
    passages.some((passage) => isHeard(findPlayedSpans(passage, word), word)),
  );
}

function showWords(
  passage: readonly FilmStretch[],
  words: readonly CaptionWord[],
): FilmCaptionWord[] {
  return words.flatMap((word, cueWordIndex): FilmCaptionWord[] => {
    const played = findPlayedSpans(passage, word);
    if (!isHeard(played, word)) return [];
    const source = { startMs: played[0]!.startMs, endMs: played.at(-1)!.endMs };
    const startMs = passageToOutputMs(passage, source.startMs);
    const endMs = Math.max(startMs + 1, passageToOutputMs(passage, source.endMs));
    return [{ ...word, startMs, endMs, cueWordIndex, source }];
  });
}

function showCue(passage: readonly FilmStretch[], cue: CaptionCue): FilmCaption[] {
  const { words: spoken, ...rest } = cue;
  const source = { startMs: cue.startMs, endMs: cue.endMs };
  const startMs = passageToOutputMs(passage, cue.startMs);
  const endMs = passageToOutputMs(passage, cue.endMs);
  if (endMs <= startMs) return [];
  if (!spoken?.length) {
    const isShown = isHeard(findPlayedSpans(passage, cue), cue, SHORTEST_PLAYED_MS);
    return isShown ? [{ ...rest, startMs, endMs, source }] : [];
  }
  const listWords = () => showWords(passage, spoken);
  const [played] = findPlayedSpans(passage, cue);
  if (played?.startMs === cue.startMs && played.endMs === cue.endMs) {
    // While a clip is being dragged, the thousands of words that aren't on the screen are left alone.
    let words: FilmCaptionWord[] | undefined;
    const whole = { ...rest, startMs, endMs, source };
    return [Object.defineProperty(whole, 'words', { get: () => (words ??= listWords()) })];
  }
  const words = listWords();
  return words.length > 0 ? [{ ...rest, startMs, endMs, source, words }] : [];
}

/** Cue lists and films are replaced, never changed. */
const known = new WeakMap<
  readonly CaptionCue[],
  { film: Film; captions: ByPassage<FilmCaption> }
>();

/**
 * The captions that a film shows, for the preview, the exported picture and the files beside it: without
 * the words that were cut out. A text whose words have no times of their own stays whole.
 */
export function listFilmCaptions(cues: readonly CaptionCue[], film: Film): ByPassage<FilmCaption> {
  const latest = known.get(cues);
  if (latest?.film === film) return latest.captions;
  const captions = listPassages(film).map((passage) =>
    cues.flatMap((cue) => showCue(passage, cue)),
  );
  known.set(cues, { film, captions });
  return captions;
}
