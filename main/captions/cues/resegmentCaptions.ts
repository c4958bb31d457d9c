import type { CaptionCue, CaptionWord } from '../../../bridge/records/captions';
import { cueOfWords, endsSentence, inTimeOrder, numberCues, type SilenceSpan } from './captionText';
import { type MergeLimits, mergeShortCues } from './mergeShortCues';
import { moveWordsIntoSpeech } from './moveWordsIntoSpeech';
import { padCaptionEdges, prolongShortCues } from './padCaptionEdges';
import { resegmentBySilence } from './resegmentBySilence';
import { skipMusic } from './skipMusic';
import { splitCueAtSentenceEnds } from './splitAtSentenceEnds';
import { type Phrase, type PhraseLimits, splitLongPhrase } from './splitLongPhrase';

interface CaptionResegmentOptions extends MergeLimits, PhraseLimits {
  /** A pause between two words that ends a phrase. */
  pauseMs: number;
  /** Silences of this length end a phrase, and what was "heard" within them is dropped. */
  splitSilenceMs: number;
  edgePadMs: number;
  /** Where music or noise goes on, but nobody speaks. */
  lulls: readonly SilenceSpan[];
}

const defaults: CaptionResegmentOptions = {
  pauseMs: 700,
  splitSilenceMs: 1500,
  edgePadMs: 80,
  lulls: [],
  maxPhraseMs: 12_000,
  maxPhraseChars: 84,
  minCaptionMs: 800,
  mergeGapMs: 400,
  maxMergedMs: 2500,
  maxMergedChars: 80,
};

function listWords(
  cues: readonly CaptionCue[],
  silences: readonly SilenceSpan[],
  { splitSilenceMs, lulls }: CaptionResegmentOptions,
) {
  const segmentEnds = new Set<CaptionWord>();
  // Words stay in the order in which they were said, also where segments overlap.
  let latestMs = 0;
  const words = skipMusic(inTimeOrder(cues), silences, lulls).flatMap((cue) => {
    const heard = moveWordsIntoSpeech(cue, silences, splitSilenceMs).map((word, index) => {
      latestMs = Math.max(latestMs, word.startMs);
      return {
        ...word,
        startMs: latestMs,
        endMs: Math.max(latestMs, word.endMs),
        leadingSpace: index === 0 || word.leadingSpace !== false,
      };
    });
    for (const last of heard.slice(-1)) segmentEnds.add(last);
    return heard;
  });
  return { words, segmentEnds };
}

function cutIntoPhrases(
  words: readonly CaptionWord[],
  longSilences: readonly SilenceSpan[],
  pauseMs: number,
): Phrase[] {
  const phrases: Phrase[] = [];
  let previous: CaptionWord | undefined;
  const endsPhrase = (word: CaptionWord, next: CaptionWord) => {
    const gap = next.startMs - word.endMs;
    return (
      endsSentence(word.text) ||
      gap >= pauseMs ||
      (gap > 0 &&
        longSilences.some(({ startMs, endMs }) => startMs < next.startMs && endMs > word.endMs))
    );
  };
  for (const word of words) {
    if (!previous || endsPhrase(previous, word)) phrases.push([word]);
    else phrases.at(-1)!.push(word);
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
    const merged = mergeShortCues(spoken.flatMap(splitCueAtSentenceEnds), settings);
    prolongShortCues(merged, settings.minCaptionMs);
    return numberCues(merged);
  }
  const longSilences = silences.filter(
    ({ startMs, endMs }) => endMs - startMs >= settings.splitSilenceMs,
  );
  const { words, segmentEnds } = listWords(cues, silences, settings);
  const phrases = cutIntoPhrases(words, longSilences, settings.pauseMs)
    .flatMap((phrase) => splitLongPhrase(phrase, segmentEnds, settings))
    .map((phrase) => cueOfWords('', phrase))
    .filter(({ text }) => text !== '');
  const merged = mergeShortCues(phrases, settings).map((cue) => ({ ...cue }));
  padCaptionEdges(merged, settings.edgePadMs);
  prolongShortCues(merged, settings.minCaptionMs);
  return numberCues(merged);
}
