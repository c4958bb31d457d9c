import type { LiveTranscript, LiveTranscriptWord } from '../../../bridge/records/cloud';

/** What the service has understood so far. */
interface TranscriptResults {
  finalSegments: string[];
  words: LiveTranscriptWord[];
  /** What it takes the latest words for; it may still change its mind. */
  interim: string;
}

export const NOTHING_HEARD: TranscriptResults = { finalSegments: [], words: [], interim: '' };

interface SpokenWord {
  word?: unknown;
  punctuated_word?: unknown;
  start?: unknown;
  end?: unknown;
}

interface ResultMessage {
  type?: unknown;
  is_final?: unknown;
  channel?: { alternatives?: { transcript?: unknown; words?: unknown }[] };
}

function parseResult(message: unknown): ResultMessage | null {
  if (typeof message !== 'string') return null;
  try {
    const result = JSON.parse(message) as ResultMessage | null;
    return result?.type === 'Results' ? result : null;
  } catch {
    return null;
  }
}

function toWord({ word, punctuated_word, start, end }: SpokenWord): LiveTranscriptWord[] {
  if (typeof word !== 'string' || !Number.isFinite(start)) return [];
  const text = typeof punctuated_word === 'string' && punctuated_word ? punctuated_word : word;
  return [{ word: text, start: start as number, end: end as number }];
}

/** The results with those of a message; the same ones when it has none. */
export function takeMessage(results: TranscriptResults, message: unknown): TranscriptResults {
  const result = parseResult(message);
  if (!result) return results;
  const { transcript, words } = result.channel?.alternatives?.[0] ?? {};
  const text = typeof transcript === 'string' ? transcript.trim() : '';
  if (result.is_final !== true) return { ...results, interim: text };
  return {
    finalSegments: text ? [...results.finalSegments, text] : results.finalSegments,
    words: [...results.words, ...(Array.isArray(words) ? words.flatMap(toWord) : [])],
    interim: '',
  };
}

/** What the user reads while it is being said. */
export function runningText({ finalSegments, interim }: TranscriptResults): string {
  return [...finalSegments, interim].filter(Boolean).join(' ');
}

export function finalTranscript({ finalSegments, words }: TranscriptResults): LiveTranscript {
  return { text: finalSegments.join(' '), words };
}
