import type { CaptionCue, CaptionWord } from '../../../bridge/records/captions';
import type { SilenceSpan } from './captionText';
import { moveWordsIntoSpeech } from './moveWordsIntoSpeech';
import { wideLetters } from './splitLongPhrase';

/** A Chinese character takes about as long as three letters. */
const countSpokenLetters = (words: readonly CaptionWord[]) =>
  words.reduce(
    (sum, { text }) => sum + text.length + 2 * (text.match(wideLetters)?.length ?? 0),
    0,
  );
/** Without the pauses that the runtime has found. */
const measureSpeech = (words: readonly CaptionWord[]) =>
  words.reduce((sum, { startMs, endMs }) => sum + endMs - startMs, 0);

const touches = (a: SilenceSpan, b: SilenceSpan) => a.startMs < b.endMs && a.endMs > b.startMs;

/** Slow speech. Recordings have a pace of their own, which is mostly faster. */
const SLOWEST_MS_PER_LETTER = 110;
/** So much slower than the others is no sentence, and that much time is left for a breath. */
const SLOWEST = { factor: 2, breathMs: 1500 };
/** What such a sentence is given: a caption may come a little early. */
const FAIR_FACTOR = 1.2;

/** A voice begins more quietly than it goes on. */
const ONSET_MS = 150;
/** Where the runtime lets a sentence begin at the end of the last one, that may still fade away. */
const FADING_MS = 500;
/** What lies between two sentences anyway. */
const SHORT_WAIT_MS = 300;
const FASTEST_MS_PER_LETTER = 40;

/**
 * A sentence that begins in a lull is said behind it. Null for others, and for one that would be said too fast
 * then: a quiet voice makes a lull, too.
 */
function waitForVoice(
  cue: CaptionCue,
  lastEndMs: number,
  lulls: readonly SilenceSpan[],
): CaptionCue | null {
  const { words = [] } = cue;
  const latestMs = cue.startMs + (cue.startMs <= lastEndMs ? FADING_MS : 0);
  const lull = lulls.find(({ startMs, endMs }) => startMs <= latestMs && endMs > cue.startMs);
  const startMs = (lull?.endMs ?? cue.startMs) - ONSET_MS;
  const hasTime = cue.endMs - startMs > FASTEST_MS_PER_LETTER * countSpokenLetters(words);
  if (startMs - cue.startMs < SHORT_WAIT_MS || !hasTime) return null;
  const before = { startMs: 0, endMs: startMs };
  return { ...cue, startMs, words: moveWordsIntoSpeech(cue, [before], before.endMs) };
}

/**
 * Where music plays on, no silence tells when somebody begins to speak, and the runtime lets a sentence begin
 * with the music before it. Its end is right: there the words get the time that they need.
 */
export function skipMusic(
  cues: readonly CaptionCue[],
  silences: readonly SilenceSpan[],
  lulls: readonly SilenceSpan[],
): CaptionCue[] {
  const paces = cues
    .map(({ words = [] }) => measureSpeech(words) / Math.max(1, countSpokenLetters(words)))
    .sort((a, b) => a - b);
  const msPerLetter = Math.min(SLOWEST_MS_PER_LETTER, paces[paces.length >> 1] ?? 0);
  // Behind a silence, a voice may have begun quietly.
  const music = lulls.filter((lull) => !silences.some((silence) => touches(lull, silence)));
  return cues.map((cue, index) => {
    const { startMs, endMs, words = [] } = cue;
    const neededMs = msPerLetter * countSpokenLetters(words);
    const later = waitForVoice(cue, cues[index - 1]?.endMs ?? 0, music);
    if (later) return later;
    const isSlow = measureSpeech(words) > SLOWEST.factor * neededMs + SLOWEST.breathMs;
    const isHeard = silences.some((silence) => touches(cue, silence));
    if (!isSlow || isHeard) return cue;
    const move = (ms: number) =>
      Math.round(
        endMs - (FAIR_FACTOR * neededMs * Math.max(0, endMs - ms)) / Math.max(1, endMs - startMs),
      );
    return {
      ...cue,
      startMs: move(startMs),
      words: words.map((word) => ({
        ...word,
        startMs: move(word.startMs),
        endMs: move(word.endMs),
      })),
    };
  });
}
