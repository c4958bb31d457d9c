import type { CaptionCue, Span } from '../../project/types';
import { breakingBlank } from '../lineBreaks';
import { sortCuesByStart } from './captionTimeline';
import type { FilmCaption } from './filmCaptions';

interface WordOfCue {
  cueId: string;
  /** Its place among the cue's words, by which an edit finds it again. */
  cueWordIndex: number;
  text: string;
  /** A line must start with it. */
  forcedBreakBefore: boolean;
  /** A blank goes before it when it doesn't start a line. */
  leadingSpace: boolean;
  /** Its time in the recording, where that isn't the film's. */
  source?: Span | undefined;
}

/** Words that were only typed have no times of their own. */
type CueWord = WordOfCue & Partial<Span>;

export interface CaptionLayoutWord extends WordOfCue, Span {
  /** Its place among the words of all cues. */
  index: number;
  hasRealTiming: boolean;
  /** The word that this is a part of, where it is too wide for a line. */
  whole?: CaptionLayoutWord;
}

function captionWordsForCue(cue: FilmCaption): CueWord[] {
  const timed = (cue.words ?? [])
    .filter((word) => word.text)
    .map((word, index) => ({
      cueId: cue.id,
      cueWordIndex: word.cueWordIndex ?? index,
      text: word.text.trim(),
      forcedBreakBefore: word.startsLine ?? false,
      leadingSpace: word.leadingSpace ?? false,
      startMs: word.startMs,
      endMs: word.endMs,
      source: word.source,
    }))
    .filter((word) => word.text);
  return timed.length > 0 ? timed : splitTypedText(cue);
}

function splitTypedText(cue: CaptionCue): CueWord[] {
  const lines = cue.text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean);
  return lines
    .flatMap((line, lineIndex) =>
      line.split(breakingBlank).map((text, wordIndex) => ({
        cueId: cue.id,
        text,
        forcedBreakBefore: lineIndex > 0 && wordIndex === 0,
        leadingSpace: true,
      })),
    )
    .map((word, cueWordIndex) => ({ ...word, cueWordIndex }));
}

/** The words of all cues in the order in which they are spoken, each with a time. */
export function flattenCaptionWords(cues: readonly FilmCaption[]): CaptionLayoutWord[] {
  const words: CaptionLayoutWord[] = [];
  for (const cue of sortCuesByStart(cues)) {
    const cueWords = captionWordsForCue(cue);
    const hasRealTiming = cueWords.every(hasTime);
    for (const [position, word] of cueWords.entries()) {
      const isFirstOfCue = position === 0;
      const timeOf = (span: Span) => shareOfCue(span, position, cueWords.length);
      words.push({
        ...word,
        ...(hasRealTiming && hasTime(word)
          ? { startMs: word.startMs, endMs: word.endMs }
          : { ...timeOf(cue), source: cue.source && timeOf(cue.source) }),
        index: words.length,
        hasRealTiming,
        leadingSpace: !isFirstOfCue && word.leadingSpace,
        forcedBreakBefore: word.forcedBreakBefore || (isFirstOfCue && words.length > 0),
      });
    }
  }
  return words;
}

function hasTime(word: Partial<Span>): word is Span {
  const { startMs, endMs } = word;
  return Number.isFinite(startMs) && Number.isFinite(endMs) && endMs! > startMs!;
}

function shareOfCue(cue: Span, position: number, count: number): Span {
  const share = Math.max(1, cue.endMs - cue.startMs) / count;
  const startMs = cue.startMs + position * share;
  const endMs = position === count - 1 ? cue.endMs : startMs + share;
  return { startMs, endMs: Math.max(startMs + 1, endMs) };
}
