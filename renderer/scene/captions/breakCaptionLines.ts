import { splitAtLineBreaks } from '../lineBreaks';
import { textDirection } from '../textDirection';
import type { CaptionLayoutWord } from './captionWords';

export interface CaptionLine {
  /** The first one has no leading space. */
  words: CaptionLayoutWord[];
  width: number;
  /** That of the whole caption, or of the line that was typed. */
  direction: 'ltr' | 'rtl';
  /** Places of the first and the last word among the words of all cues. */
  startWordIndex: number;
  endWordIndex: number;
}

export type MeasureText = (text: string) => number;

const SPARSE_LINE_FILL = 0.72;
const SPARSE_LINE_COST = 26_000;
/** More than all lines of a film: a word is parted from its marks only where it has no room. */
const BOUND_COST = 1e12;
/** A short last line costs less than a short line in the middle. */
const LAST_LINE_FACTOR = 0.18;

export function captionWordText(word: Pick<CaptionLayoutWord, 'text' | 'leadingSpace'>): string {
  return word.leadingSpace ? ` ${word.text}` : word.text;
}

export function captionLineText({ words }: CaptionLine): string {
  return words.map(captionWordText).join('');
}

interface Paragraph {
  direction: 'ltr' | 'rtl';
  /** Words with which a line can't begin, as a question mark that stands alone in French. */
  boundWords: ReadonlySet<CaptionLayoutWord>;
}

/** Words that belong together, by each of them: those of a caption, or of a typed line. */
function findParagraphs(
  words: readonly CaptionLayoutWord[],
): ReadonlyMap<CaptionLayoutWord, Paragraph> {
  const paragraphs = new Map<CaptionLayoutWord, Paragraph>();
  for (let first = 0, next: number; first < words.length; first = next) {
    next = first + 1;
    while (next < words.length && !words[next]!.forcedBreakBefore) next++;
    const own = words.slice(first, next);
    const text = own.map(captionWordText).join('');
    const lineStarts = new Set<number>();
    let at = 0;
    for (const piece of splitAtLineBreaks(text)) {
      lineStarts.add(at);
      at += piece.length;
    }
    at = 0;
    const boundWords = new Set<CaptionLayoutWord>();
    for (const word of own) {
      const start = at + Number(word.leadingSpace);
      if (!lineStarts.has(start) && word !== own[0]) boundWords.add(word);
      at = start + word.text.length;
    }
    const paragraph = { direction: textDirection(text), boundWords };
    for (const word of own) paragraphs.set(word, paragraph);
  }
  return paragraphs;
}

/**
 * Breaks the text where the lines become most even, instead of filling each line and leaving a
 * single word for the next.
 */
export function breakCaptionLines(
  words: readonly CaptionLayoutWord[],
  maxWidthPx: number,
  measureText: MeasureText,
  /** Nothing follows, so that the last line may be short. */
  isEnd: boolean,
): CaptionLine[] {
  const ownWidths = words.map((word) => measureText(word.text));
  const nextWidths = words.map((word, index) =>
    word.leadingSpace ? measureText(captionWordText(word)) : ownWidths[index]!,
  );

  const paragraphs = findParagraphs(words);
  const isBound = (index: number) => {
    const word = words[index];
    return word !== undefined && paragraphs.get(word)!.boundWords.has(word);
  };

  /** The least cost of all lines from this word on, and where its line ends. */
  const costFrom = new Float64Array(words.length + 1);
  const lineEnds = new Int32Array(words.length);
  for (let start = words.length - 1; start >= 0; start--) {
    costFrom[start] = Number.POSITIVE_INFINITY;
    let width = ownWidths[start]!;
    for (let end = start; end < words.length; end++) {
      if (end > start) {
        if (words[end]!.forcedBreakBefore) break;
        width += nextWidths[end]!;
        if (width > maxWidthPx) break;
      }
      const cost =
        lineCost(width, maxWidthPx, isEnd && end === words.length - 1) +
        (isBound(end + 1) ? BOUND_COST : 0) +
        costFrom[end + 1]!;
      if (cost < costFrom[start]!) {
        costFrom[start] = cost;
        lineEnds[start] = end;
      }
    }
  }

  const lines: CaptionLine[] = [];
  for (let start = 0; start < words.length; start = lineEnds[start]! + 1) {
    const end = lineEnds[start]!;
    const first = words[start]!;
    let width = ownWidths[start]!;
    for (let index = start + 1; index <= end; index++) width += nextWidths[index]!;
    lines.push({
      words: [
        first.leadingSpace ? { ...first, leadingSpace: false } : first,
        ...words.slice(start + 1, end + 1),
      ],
      width,
      direction: paragraphs.get(first)!.direction,
      startWordIndex: start,
      endWordIndex: end,
    });
  }
  return lines;
}

function lineCost(width: number, maxWidthPx: number, isLast: boolean): number {
  const slack = Math.max(0, maxWidthPx - width);
  if (isLast) return slack * slack * LAST_LINE_FACTOR;
  const fill = maxWidthPx > 0 ? width / maxWidthPx : 1;
  return slack * slack + SPARSE_LINE_COST * Math.max(0, SPARSE_LINE_FILL - fill);
}
