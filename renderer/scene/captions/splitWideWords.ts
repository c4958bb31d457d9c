import type { MeasureText } from './breakCaptionLines';
import { type CaptionLayoutWord, timeParts } from './captionWords';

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
