import type { CaptionCue, CaptionWord } from '../../../bridge/records/captions';
import { isJsonObject } from '../../ground/jsonFileStore';
import { countLetters, joinCaptionWords } from './captionText';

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
const unspacedLetter =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]|(?<=[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303F])[\p{Ps}\p{Pi}]/gu;
/** Others, too, but their vowels and tones are characters of their own. */
const unspacedWord = /[\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;
const openingMark = /[\p{Ps}\p{Pi}]$/u;

const isTimed = ({ startMs, endMs }: CaptionWord) => endMs > startMs;

/** What a part of a sentence may lack of the time that it takes at the pace of all of it. */
const MOST_LACKED_MS = 1000;

/**
 * Words that got no time share that of the word beside them. None have one when that would be too little:
 * the runtime may have put half of a sentence into one moment.
 */
function shareTimes(words: readonly CaptionWord[], segmentMs = 0): CaptionWord[] {
  const timed = words.filter(isTimed);
  if (timed.length === words.length) return [...words];
  if (timed.length === 0) return [];
  const groups = timed.map((owner) => ({ owner, words: [] as CaptionWord[] }));
  const distance = (a: CaptionWord, b: CaptionWord) =>
    Math.max(a.startMs - b.endMs, b.startMs - a.endMs, 0);
  let at = 0;
  for (const word of words) {
    const [group, next] = [groups[at]!, groups[at + 1]];
    const isBehind = group.words.includes(group.owner);
    const isNearNext = next && distance(word, next.owner) < distance(word, group.owner);
    if (word === next?.owner || (isBehind && isNearNext)) at++;
    groups[at]!.words.push(word);
  }
  const spokenMs = Math.max(segmentMs, words.at(-1)!.endMs - words[0]!.startMs);
  const msPerLetter = spokenMs / countLetters(words);
  const isHurried = groups.some(
    ({ owner, words: group }) =>
      owner.endMs - owner.startMs < msPerLetter * countLetters(group) - MOST_LACKED_MS,
  );
  if (isHurried) return [];
  return groups.flatMap(({ owner: { startMs, endMs }, words: group }) => {
    const totalLength = countLetters(group);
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

/** A piece of text that the runtime has written at once. */
interface Piece {
  text: string;
  startMs: number | null;
  endMs: number | null;
}

function readPieces(tokens: unknown): Piece[] {
  if (!Array.isArray(tokens)) return [];
  return tokens
    .map((token) => ({
      text: isJsonObject(token) ? readText(token.text) : '',
      startMs: readTime(isJsonObject(token) && token.offsets, 'from'),
      endMs: readTime(isJsonObject(token) && token.offsets, 'to'),
    }))
    .filter(({ text }) => text !== '' && !markerToken.test(text));
}

/** What stands for a part of a character whose bytes are spread over several pieces. */
const brokenLetter = '\uFFFD';

/**
 * Puts broken characters together again: the segment's own text has them whole, between pieces that
 * stand in both. Null where the two don't fit.
 */
function mendPieces(pieces: readonly Piece[], segmentText: string): Piece[] | null {
  const mended: Piece[] = [];
  let at = 0;
  for (let index = 0; index < pieces.length; index++) {
    const first = pieces[index]!;
    let last = first;
    let { text } = first;
    if (text.includes(brokenLetter)) {
      while (pieces[index + 1]?.text.includes(brokenLetter)) last = pieces[++index]!;
      const next = pieces[index + 1];
      const end = next ? segmentText.indexOf(next.text, at + 1) : segmentText.length;
      text = segmentText.slice(at, Math.max(at, end));
    }
    if (text === '' || !segmentText.startsWith(text, at)) return null;
    mended.push({ text, startMs: first.startMs, endMs: last.endMs });
    at += text.length;
  }
  return mended;
}

/** Where words begin that have no blank before them. An opening quotation mark belongs to its word. */
function findUnspacedWords(text: string): ReadonlySet<number> {
  const starts = new Set(Array.from(text.matchAll(unspacedLetter), ({ index }) => index));
  if (!unspacedWord.test(text)) return starts;
  const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' });
  for (const { segment, index } of segmenter.segment(text)) {
    if (unspacedWord.test(segment)) starts.add(index);
  }
  return starts;
}

/** Puts the pieces of words that the runtime writes together; none when a piece has no time. */
function joinPieces(pieces: readonly Piece[], segmentMs?: number): CaptionWord[] {
  const words: CaptionWord[] = [];
  const wordStarts = findUnspacedWords(pieces.map(({ text }) => text).join(''));
  let isSpacePending = false;
  let at = 0;
  for (const { text, startMs, endMs } of pieces) {
    if ((startMs === null || endMs === null) && text.trim() !== '') return [];
    const spokenLength = text.replace(/\s/g, '').length;
    const timeAt = (letters: number) =>
      Math.round(startMs! + (Math.max(0, endMs! - startMs!) * letters) / spokenLength);
    let spoken = 0;
    for (const letter of text) {
      const begins = wordStarts.has(at);
      at += letter.length;
      if (/\s/.test(letter)) {
        isSpacePending = words.length > 0;
        continue;
      }
      const letterStartMs = timeAt(spoken);
      spoken += letter.length;
      const last = words.at(-1);
      if (!last || isSpacePending || (begins && !openingMark.test(last.text))) {
        const leadingSpace = last ? { leadingSpace: isSpacePending } : {};
        words.push({
          text: letter,
          startMs: letterStartMs,
          endMs: timeAt(spoken),
          ...leadingSpace,
        });
      } else {
        last.text += letter;
        last.endMs = Math.max(last.endMs, timeAt(spoken));
      }
      isSpacePending = false;
    }
  }
  return shareTimes(words, segmentMs);
}

function parseSegment(segment: unknown, index: number): CaptionCue | null {
  if (!isJsonObject(segment)) return null;
  const startMs = readTime(segment.offsets, 'from');
  const endMs = readTime(segment.offsets, 'to');
  if (startMs === null || endMs === null || endMs <= startMs) return null;
  const segmentText = readText(segment.text);
  const pieces = readPieces(segment.tokens);
  const isBroken = pieces.some(({ text }) => text.includes(brokenLetter));
  const timed = joinPieces(
    (isBroken ? mendPieces(pieces, segmentText) : pieces) ?? [],
    endMs - startMs,
  );
  // Without times of their own, words share that of the segment by their length.
  const words = timed.length > 0 ? timed : joinPieces([{ text: segmentText, startMs, endMs }]);
  const text = joinCaptionWords(words);
  if (text === '' || silentSegment.test(text)) return null;
  return { id: `caption-${index + 1}`, startMs, endMs, text, words };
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
