import type { CaptionCue, CaptionWord } from '../../../bridge/records/captions';
import { cueOfWords, endsSentence, inTimeOrder, numberCues, type SilenceSpan } from './captionText';
import { type MergeLimits, mergeShortCues } from './mergeShortCues';
import { padCaptionEdges } from './padCaptionEdges';
import { resegmentBySilence } from './resegmentBySilence';
import { splitCueAtSentenceEnds } from './splitAtSentenceEnds';

export interface CaptionResegmentOptions extends MergeLimits {
  /** A pause between two words that ends a phrase. */
  pauseMs: number;
  /** Silences of this length end a phrase, and what was "heard" within them is dropped. */
  splitSilenceMs: number;
  edgePadMs: number;
  /** A phrase ends with the word that reaches this length. */
  maxPhraseMs: number;
}

const defaults: CaptionResegmentOptions = {
  pauseMs: 700,
  splitSilenceMs: 1500,
  edgePadMs: 80,
  maxPhraseMs: 12_000,
  minCaptionMs: 800,
  mergeGapMs: 400,
  maxMergedMs: 2500,
  maxMergedChars: 80,
};

function listWords(cues: readonly CaptionCue[]): CaptionWord[] {
  const words = inTimeOrder(cues).flatMap(({ words = [] }) =>
    words.map(({ text, startMs, endMs, leadingSpace }, index) => ({
      text,
      startMs,
      endMs,
      leadingSpace: index === 0 || leadingSpace !== false,
    })),
  );
  return inTimeOrder(words);
}

function cutIntoPhrases(
  words: readonly CaptionWord[],
  longSilences: readonly SilenceSpan[],
  { pauseMs, maxPhraseMs }: CaptionResegmentOptions,
): [CaptionWord, ...CaptionWord[]][] {
  const phrases: [CaptionWord, ...CaptionWord[]][] = [];
  let previous: CaptionWord | undefined;
  const endsPhrase = (word: CaptionWord, next: CaptionWord, phraseStartMs: number) => {
    const gap = next.startMs - word.endMs;
    return (
      endsSentence(word.text) ||
      gap >= pauseMs ||
      (gap > 0 &&
        longSilences.some(({ startMs, endMs }) => startMs < next.startMs && endMs > word.endMs)) ||
      word.endMs - phraseStartMs >= maxPhraseMs
    );
  };
  for (const word of words) {
    const phrase = phrases.at(-1);
    if (!phrase || endsPhrase(previous!, word, phrase[0].startMs)) phrases.push([word]);
    else phrase.push(word);
    previous = word;
  }
  return phrases;
}

/**
 * Cuts a transcription, whose segments run across pauses and sentences, into phrases that can be
 * read: by the times of its words where all cues have them, else by the silences alone.
 */
export function resegmentCaptions(
  cues: readonly CaptionCue[],
  silences: readonly SilenceSpan[],
  options: Partial<CaptionResegmentOptions> = {},
): CaptionCue[] {
  const settings = { ...defaults, ...options };
  if (!cues.every(({ words }) => words?.length)) {
    const spoken = resegmentBySilence(cues, silences, settings);
    return numberCues(mergeShortCues(spoken.flatMap(splitCueAtSentenceEnds), settings));
  }
  const longSilences = silences.filter(
    ({ startMs, endMs }) => endMs - startMs >= settings.splitSilenceMs,
  );
  const heard = listWords(cues).filter(
    (word) =>
      !longSilences.some(({ startMs, endMs }) => startMs <= word.startMs && endMs >= word.endMs),
  );
  const phrases = cutIntoPhrases(heard, longSilences, settings)
    .map((words) => cueOfWords('', words))
    .filter(({ text }) => text !== '');
  const merged = mergeShortCues(inTimeOrder(phrases), settings).map((cue) => ({ ...cue }));
  padCaptionEdges(merged, settings.edgePadMs);
  return numberCues(merged);
}
