import type { CaptionLayoutWord } from './captionWords';

export interface CaptionLine {
  /** The first one has no leading space. */
  words: CaptionLayoutWord[];
  width: number;
  /** Places of the first and the last word among the words of all cues. */
  startWordIndex: number;
  endWordIndex: number;
}

export type MeasureText = (text: string) => number;

const SPARSE_LINE_FILL = 0.72;
const SPARSE_LINE_COST = 26_000;
/** A short last line costs less than a short line in the middle. */
const LAST_LINE_FACTOR = 0.18;

export function captionWordText(word: Pick<CaptionLayoutWord, 'text' | 'leadingSpace'>): string {
  return word.leadingSpace ? ` ${word.text}` : word.text;
}

export function captionLineText({ words }: CaptionLine): string {
  return words.map(captionWordText).join('');
}

/**
 * Breaks the text where the lines become most even, instead of filling each line and leaving a
 * single word for the next.
 */
export function breakCaptionLines(
  words: readonly CaptionLayoutWord[],
  maxWidthPx: number,
  measureText: MeasureText,
): CaptionLine[] {
  const ownWidths = words.map((word) => measureText(word.text));
  const nextWidths = words.map((word, index) =>
    word.leadingSpace ? measureText(captionWordText(word)) : ownWidths[index]!,
  );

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
      const cost = lineCost(width, maxWidthPx, end === words.length - 1) + costFrom[end + 1]!;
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
