import type { Span } from '../../project/types';
import { breakingBlank } from '../lineBreaks';
import { sortCuesByStart } from './captionTimeline';
import type { FilmCaption } from './filmCaptions';

interface CueWord extends Span {
  cueId: string;
  /** Its place among the cue's words, by which an edit finds it again. */
  cueWordIndex: number;
  text: string;
  /** A line must start with it. */
  forcedBreakBefore: boolean;
  /** A blank goes before it when it doesn't start a line. */
  leadingSpace: boolean;
  /** False for a word that was only typed: it shares the time of its cue with the others. */
  hasRealTiming: boolean;
  /** Its time in the recording, where that isn't the film's. */
  source?: Span | undefined;
}

export interface CaptionLayoutWord extends CueWord {
  /** Its place among the words of all cues. */
  index: number;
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
      hasRealTiming: true,
      startMs: word.startMs,
      endMs: word.endMs,
      source: word.source,
    }))
    .filter((word) => word.text);
  return timed.length > 0 ? partSharedTimes(timed) : splitTypedText(cue);
}

/** An equal part of the time for each word. */
function shareTime({ startMs, endMs }: Span, place: number, count: number): Span {
  const shareMs = (endMs - startMs) / count;
  return { startMs: startMs + place * shareMs, endMs: startMs + (place + 1) * shareMs };
}

function splitTypedText({ id, text, source, ...cue }: FilmCaption): CueWord[] {
  const lines = text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean);
  return lines
    .flatMap((line, lineIndex) =>
      line.split(breakingBlank).map((word, wordIndex) => ({
        cueId: id,
        text: word,
        forcedBreakBefore: lineIndex > 0 && wordIndex === 0,
        leadingSpace: true,
        hasRealTiming: false,
      })),
    )
    .map((word, cueWordIndex, { length }) => ({
      ...word,
      ...shareTime(cue, cueWordIndex, length),
      source: source && shareTime(source, cueWordIndex, length),
      cueWordIndex,
    }));
}

interface WordGroup<Word> extends Span {
  words: Word[];
}

/**
 * Words stand in the order of the text. Those whose times overlap, as of several that were typed for one,
 * share all of it. But a single word is over when the next one begins, also where it is heard longer.
 */
export function groupWords<Word extends Span>(words: readonly Word[]): WordGroup<Word>[] {
  const groups: WordGroup<Word>[] = [];
  const isOver = ({ startMs, endMs, words: own }: WordGroup<Word>, timeMs: number) =>
    endMs <= timeMs || (own.length === 1 && startMs < timeMs);
  for (const word of words) {
    let group: WordGroup<Word> = { startMs: word.startMs, endMs: word.endMs, words: [word] };
    while (groups.length > 0 && !isOver(groups.at(-1)!, group.startMs)) {
      const last = groups.pop()!;
      group = {
        startMs: Math.min(last.startMs, group.startMs),
        endMs: Math.max(last.endMs, group.endMs),
        words: [...last.words, ...group.words],
      };
    }
    groups.push(group);
  }
  return groups;
}

/** Each part of a word gets its share of the time. */
export function timeParts({ startMs, endMs }: Span, parts: readonly string[]) {
  const { length } = parts.join('');
  let taken = 0;
  const timeAt = (letters: number) => Math.round(startMs + ((endMs - startMs) * letters) / length);
  return parts.map((text) => {
    const start = taken;
    taken += text.length;
    return { text, startMs: timeAt(start), endMs: timeAt(taken) };
  });
}

/** Words that share a time each get a part of it. */
function partSharedTimes(words: readonly CueWord[]): CueWord[] {
  return groupWords(words).flatMap(({ words: group, ...span }) => {
    const parts = timeParts(
      span,
      group.map(({ text }) => text),
    );
    return group.map((word, place) => ({ ...word, ...parts[place] }));
  });
}

/** The words of all cues in the order in which they are spoken. Each cue begins a line. */
export function flattenCaptionWords(cues: readonly FilmCaption[]): CaptionLayoutWord[] {
  return sortCuesByStart(cues)
    .flatMap((cue) => {
      const [first, ...others] = captionWordsForCue(cue);
      return first ? [{ ...first, leadingSpace: false, forcedBreakBefore: true }, ...others] : [];
    })
    .map((word, index) => ({ ...word, index }));
}
