import type { Span } from '../../project/types';
import type { MeasureText } from './breakCaptionLines';
import type { CaptionLayoutWord } from './captionWords';

/** Where a text without blanks can be broken: after its words, never before a punctuation mark. */
export function splitAtWords(text: string): string[] {
  const parts: string[] = [];
  for (const { segment, isWordLike } of new Intl.Segmenter(undefined, {
    granularity: 'word',
  }).segment(text)) {
    if (isWordLike || parts.length === 0) parts.push(segment);
    else parts[parts.length - 1] += segment;
  }
  return parts;
}

function splitAtLetters(text: string): string[] {
  return Array.from(new Intl.Segmenter().segment(text), ({ segment }) => segment);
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

/**
 * Words that no line has room for (Japanese sentences, long addresses) become several, which the
 * lines are then made of.
 */
export function splitWideWords(
  words: readonly CaptionLayoutWord[],
  maxWidthPx: number,
  measureText: MeasureText,
): readonly CaptionLayoutWord[] {
  const isTooWide = (text: string) => measureText(text) > maxWidthPx;
  if (!words.some(({ text }) => isTooWide(text))) return words;
  return words
    .flatMap((word): CaptionLayoutWord[] => {
      if (!isTooWide(word.text)) return [word];
      const parts = splitAtWords(word.text).flatMap((part) =>
        isTooWide(part) ? splitAtLetters(part) : [part],
      );
      return timeParts(word, parts).map((part, place) => ({
        ...word,
        ...part,
        whole: word,
        leadingSpace: place === 0 && word.leadingSpace,
        forcedBreakBefore: place === 0 && word.forcedBreakBefore,
      }));
    })
    .map((word, index) => ({ ...word, index }));
}
