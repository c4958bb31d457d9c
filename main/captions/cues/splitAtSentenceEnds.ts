import type { CaptionCue } from '../../../bridge/records/captions';
import { cueOfWords, endsSentence, splitAtSpaces } from './captionText';

/** Groups of words, each up to the end of a sentence. */
function groupSentences<Word>(words: readonly Word[], textOf: (word: Word) => string): Word[][] {
  const groups: Word[][] = [[]];
  for (const [index, word] of words.entries()) {
    groups.at(-1)!.push(word);
    if (index < words.length - 1 && endsSentence(textOf(word))) groups.push([]);
  }
  return groups;
}

/**
 * The words of such a cue have no times, so each sentence gets a share of the cue's time by its
 * length.
 */
function splitTextCueAtSentenceEnds(cue: CaptionCue): CaptionCue[] {
  const texts = groupSentences(splitAtSpaces(cue.text), (word) => word).map((group) =>
    group.join(' '),
  );
  if (texts.length < 2) return [cue];
  const totalLength = texts.reduce((sum, { length }) => sum + length, 0) || 1;
  const durationMs = Math.max(1, cue.endMs - cue.startMs);
  let startMs = cue.startMs;
  return texts.map((text, index) => {
    const share = Math.round(startMs + (durationMs * text.length) / totalLength);
    const endMs = index === texts.length - 1 ? cue.endMs : Math.min(cue.endMs - 1, share);
    const piece = { id: cue.id, startMs, endMs: Math.max(startMs + 1, endMs), text };
    startMs = piece.endMs;
    return piece;
  });
}

export function splitCueAtSentenceEnds(cue: CaptionCue): CaptionCue[] {
  if (!cue.words?.length) return splitTextCueAtSentenceEnds(cue);
  const groups = groupSentences(cue.words, ({ text }) => text);
  return groups.length < 2
    ? [cue]
    : groups.map(([first, ...others]) => cueOfWords(cue.id, [first!, ...others]));
}
