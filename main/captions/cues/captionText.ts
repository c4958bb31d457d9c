import type { CaptionWord } from '../../../bridge/records/captions';

/** A stretch of silence in the sound that was transcribed; its end is infinite when the sound ends in it. */
export interface SilenceSpan {
  startMs: number;
  endMs: number;
}

export function joinCaptionWords(words: readonly CaptionWord[]): string {
  return words
    .map(({ text, leadingSpace }, index) => (index > 0 && leadingSpace ? ` ${text}` : text))
    .join('')
    .trim();
}

export const countLetters = (words: readonly CaptionWord[]): number =>
  words.reduce((count, { text }) => count + text.length, 0);

export function joinTexts(...texts: string[]): string {
  return texts
    .map((text) => text.trim())
    .filter(Boolean)
    .join(' ');
}

export function splitAtSpaces(text: string): string[] {
  return text.split(/\s+/).filter(Boolean);
}

const closingMarks = /[)\]}"'”’»」』）】］｝>]+$/;
const openingMarks = /^[([{"'“‘«„「『（【［｛<]+/;
const abbreviation = /^(?:[a-z](?:\.[a-z])*|mr|mrs|ms|dr|prof|sr|jr|st|vs|etc)\.$/i;

/** Whether a sentence is over after this word: after "done." but not after "Dr." or "U.S.". */
export function endsSentence(word: string): boolean {
  const text = word.trim().replace(closingMarks, '').replace(openingMarks, '').trim();
  return /[.?!…。！？｡।॥؟۔]$/u.test(text) && !abbreviation.test(text);
}

interface Timed {
  startMs: number;
  endMs: number;
}

export function inTimeOrder<Item extends Timed>(items: readonly Item[]): Item[] {
  return items.toSorted((a, b) => a.startMs - b.startMs || a.endMs - b.endMs);
}

/** A cue of timed words, with the words' own bounds. */
export function cueOfWords(
  id: string,
  [first, ...others]: readonly [CaptionWord, ...CaptionWord[]],
) {
  const { leadingSpace: _, ...firstWord } = first;
  const words = [firstWord, ...others];
  return {
    id,
    startMs: first.startMs,
    endMs: Math.max(words.at(-1)!.endMs, first.startMs + 1),
    text: joinCaptionWords(words),
    words,
  };
}

export function numberCues<Cue extends { id: string }>(cues: readonly Cue[]): Cue[] {
  return cues.map((cue, index) => ({ ...cue, id: `caption-${index + 1}` }));
}
