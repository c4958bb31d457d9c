import type { CaptionCue, CaptionWord } from '../../../bridge/records/captions';
import { isJsonObject } from '../../ground/jsonFileStore';
import { joinCaptionWords } from './captionText';

function readTime(offsets: unknown, edge: 'from' | 'to'): number | null {
  const time = isJsonObject(offsets) ? offsets[edge] : null;
  return typeof time === 'number' && Number.isFinite(time) ? Math.round(time) : null;
}

const readText = (value: unknown) => (typeof value === 'string' ? value : '');

/** The runtime's own marks among the words, such as "[_BEG_]" and "[_TT_75]". */
const markerToken = /^\s*\[_.*\]\s*$/;

/** What the model writes where nobody speaks. */
const silentSegment = /^\[\s*(?:blank_audio|silence)\s*\]$/i;

/** Scripts that put no spaces between words: each character may begin a word. */
const unspacedScript = /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u;

const isTimed = ({ startMs, endMs }: CaptionWord) => endMs > startMs;

/** Words that got no time share that of the nearest word that has one. */
function shareTimes(words: readonly CaptionWord[]): CaptionWord[] {
  const timed = words.filter(isTimed);
  if (timed.length === words.length) return [...words];
  if (timed.length === 0) return [];
  const groups = new Map<CaptionWord, CaptionWord[]>(timed.map((word) => [word, []]));
  for (const word of words) {
    const distance = ({ startMs, endMs }: CaptionWord) =>
      Math.max(startMs - word.endMs, word.startMs - endMs, 0);
    const nearest = isTimed(word)
      ? word
      : timed.reduce((best, other) => (distance(other) < distance(best) ? other : best));
    groups.get(nearest)!.push(word);
  }
  return [...groups].flatMap(([{ startMs, endMs }, group]) => {
    const totalLength = group.reduce((sum, { text }) => sum + text.length, 0);
    const placeOf = (length: number) =>
      Math.round(startMs + ((endMs - startMs) * length) / totalLength);
    let length = 0;
    return group.map((word) => {
      const wordStartMs = placeOf(length);
      length += word.text.length;
      return { ...word, startMs: wordStartMs, endMs: placeOf(length) };
    });
  });
}

/** Puts the pieces of words that the runtime writes together; none when a piece has no time. */
export function parseWhisperTokens(tokens: unknown): CaptionWord[] {
  if (!Array.isArray(tokens)) return [];
  const words: CaptionWord[] = [];
  let isSpacePending = false;
  for (const token of tokens) {
    const text = isJsonObject(token) ? readText(token.text) : '';
    if (text === '' || markerToken.test(text)) continue;
    const startMs = readTime(token.offsets, 'from');
    const endMs = readTime(token.offsets, 'to');
    for (const run of text.match(/\s+|\S+/g) ?? []) {
      if (/^\s/.test(run)) {
        isSpacePending = words.length > 0;
        continue;
      }
      if (startMs === null || endMs === null) return [];
      const last = words.at(-1);
      if (!last || isSpacePending || unspacedScript.test(run)) {
        const leadingSpace = last ? { leadingSpace: isSpacePending } : {};
        words.push({ text: run, startMs, endMs: Math.max(startMs, endMs), ...leadingSpace });
      } else {
        last.text += run;
        last.endMs = Math.max(last.endMs, endMs);
      }
      isSpacePending = false;
    }
  }
  return shareTimes(words);
}

function parseSegment(segment: unknown, index: number): CaptionCue | null {
  if (!isJsonObject(segment)) return null;
  const startMs = readTime(segment.offsets, 'from');
  const endMs = readTime(segment.offsets, 'to');
  if (startMs === null || endMs === null || endMs <= startMs) return null;
  const segmentText = readText(segment.text).trim();
  let words = parseWhisperTokens(segment.tokens);
  // A character whose bytes are spread over several pieces can't be put together again.
  if (joinCaptionWords(words).includes('�') && !segmentText.includes('�')) words = [];
  const text = words.length > 0 ? joinCaptionWords(words) : segmentText;
  if (text === '' || silentSegment.test(text)) return null;
  return {
    id: `caption-${index + 1}`,
    startMs,
    endMs,
    text,
    ...(words.length > 0 && { words }),
  };
}

export function parseWhisperJson(text: string): CaptionCue[] {
  let output: unknown;
  try {
    output = JSON.parse(text);
  } catch (error) {
    console.warn('[auto-captions] Failed to parse Whisper JSON output:', error);
    return [];
  }
  const segments = isJsonObject(output) ? output.transcription : null;
  return Array.isArray(segments) ? segments.map(parseSegment).filter((cue) => cue !== null) : [];
}

function parseSrtTime(text: string | undefined): number | null {
  const [hours, minutes, seconds, milliseconds] =
    text
      ?.trim()
      .match(/^(\d\d):(\d\d):(\d\d),(\d{3})$/)
      ?.slice(1)
      .map(Number) ?? [];
  if (milliseconds === undefined) return null;
  return ((hours! * 60 + minutes!) * 60 + seconds!) * 1000 + milliseconds;
}

export function parseSrtCues(text: string): CaptionCue[] {
  return text.split(/\r?\n\r?\n/).flatMap((block, index) => {
    const lines = block.split('\n').map((line) => line.trim());
    const timing = lines.findIndex((line) => line.includes('-->'));
    const [startMs, endMs] = (lines[timing]?.split('-->') ?? []).map(parseSrtTime);
    const content = lines
      .slice(timing + 1)
      .filter(Boolean)
      .join('\n');
    if (startMs == null || endMs == null || endMs <= startMs) return [];
    if (content === '' || silentSegment.test(content)) return [];
    return [{ id: `caption-${index + 1}`, startMs, endMs, text: content }];
  });
}
