import type { CaptionWord } from '../../../bridge/records/captions';

export type Phrase = [CaptionWord, ...CaptionWord[]];

export interface PhraseLimits {
  maxPhraseMs: number;
  /** Chinese, Japanese and Korean characters are twice as wide as others and count as two. */
  maxPhraseChars: number;
}

/** Those of Chinese, Japanese and Korean. */
export const wideLetters =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\u3000-\u303F\uFF01-\uFF60]/gu;
const clauseEnd = /[,;:،؛、，；：–—]["'”’»」』)\]]*$/;

/** How much of what a caption can hold these words take; more than 1 is too much. */
function measure(words: readonly CaptionWord[], { maxPhraseMs, maxPhraseChars }: PhraseLimits) {
  const text = words.map((word) => (word.leadingSpace ? ` ${word.text}` : word.text)).join('');
  const width = text.trim().length + (text.match(wideLetters)?.length ?? 0);
  const lengthMs = words.at(-1)!.endMs - words[0]!.startMs;
  return Math.max(width / maxPhraseChars, lengthMs / maxPhraseMs);
}

/** Short words such as "the", "de" or "zu" belong to the one that follows. */
const costWithin = ({ text }: CaptionWord) => (text.length > 3 ? 0.4 : 0.6);

/**
 * Cuts a sentence that is too long for one caption: behind a comma or where the runtime has ended a
 * segment, else into equal parts, so that no word or two are left alone.
 */
export function splitLongPhrase(
  phrase: Phrase,
  segmentEnds: ReadonlySet<CaptionWord>,
  limits: PhraseLimits,
): Phrase[] {
  const size = measure(phrase, limits);
  if (size <= 1 || phrase.length < 2) return [phrase];
  const evenSize = size / Math.ceil(size);
  let best = { split: 1, cost: Number.POSITIVE_INFINITY };
  for (let split = 1; split < phrase.length; split++) {
    const taken = measure(phrase.slice(0, split), limits);
    if (taken > 1) break;
    const last = phrase[split - 1]!;
    const isGoodPlace = clauseEnd.test(last.text) || segmentEnds.has(last);
    const cost = Math.abs(taken - evenSize) + (isGoodPlace ? 0 : costWithin(last));
    if (cost <= best.cost) best = { split, cost };
  }
  const [first, ...others] = phrase.slice(best.split);
  return [
    phrase.slice(0, best.split) as Phrase,
    ...splitLongPhrase([first!, ...others], segmentEnds, limits),
  ];
}
