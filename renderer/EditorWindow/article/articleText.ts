/*
 * Turns the service's article segments into values that a React page can render. A segment's text
 * is read through `articleSegmentRuns`, which hides whether it came as styled runs or as one plain
 * string; plain text is built on top of it, and runs can be cut further into list lines. Styles
 * take a separate path, from the service's units to CSS. All of it is pure: inputs are left
 * untouched, and text that isn't a string counts as empty.
 */
import type { CSSProperties } from 'react';
import type {
  ArticleSegment,
  ArticleTextRun,
  ArticleTextStyle,
} from '../../../bridge/records/cloudDocuments';

/**
 * Keys are lower case without spaces, hyphens or underscores, because `parseFontWeight` brings a
 * name into that form before it looks here.
 */
const fontWeightByName: Partial<Record<string, number>> = {
  thin: 100,
  extralight: 200,
  light: 300,
  regular: 400,
  normal: 400,
  medium: 500,
  semibold: 600,
  bold: 700,
  extrabold: 800,
  black: 900,
};

export function parseFontWeight(weight: number | string | undefined): number | undefined {
  // An empty string has to leave here, since `Number('')` is 0 and would pass as a weight.
  if (!weight) return undefined;
  const number = Number(weight);
  if (Number.isFinite(number)) return number;
  // 'Semi-Bold' becomes 'semibold' and gives 600, while an unknown name gives undefined, so no
  // weight is set.
  return fontWeightByName[
    String(weight)
      .replace(/[\s_-]/g, '')
      .toLowerCase()
  ];
}

/** The opacity is a percentage. */
export function hexWithOpacityToRgba(color = '#000000', opacity = 100): string {
  const channels = color.replace('#', '').match(/^([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i);
  // Only six hex digits can be split into channels. '#fff' or a colour name comes back as it is,
  // without the opacity.
  if (!channels) return color;
  const [red, green, blue] = channels.slice(1).map((hex) => Number.parseInt(hex, 16));
  // '#ff8000' at 50 gives rgba(255, 128, 0, 0.5); an opacity of 150 is held at 1.
  return `rgba(${red}, ${green}, ${blue}, ${Math.min(1, Math.max(0, opacity / 100))})`;
}

/**
 * Tests the type, not truthiness, so that a size or spacing of 0 is kept.
 */
const isNumber = (value: unknown): value is number => typeof value === 'number';

/** The service's way to describe a text's look, as the page needs it. */
export function articleTextStyle(style: ArticleTextStyle | undefined): CSSProperties {
  // Without a style not even the black default is set, so the text inherits its colour.
  if (!style) return {};
  const { fontFamily, fontSize, letterSpacing, shadow, outline, background } = style;
  return {
    fontFamily: fontFamily && `${fontFamily}, "Hanken Grotesk Variable", sans-serif`,
    color: style.color ?? '#000000',
    fontSize: isNumber(fontSize) ? `${fontSize}vh` : undefined,
    fontWeight: parseFontWeight(style.fontWeight),
    fontStyle: style.fontStyle,
    textDecoration: style.textDecoration,
    textAlign: style.textAlign as CSSProperties['textAlign'],
    lineHeight: style.lineHeight,
    letterSpacing: isNumber(letterSpacing) ? `${letterSpacing / 100}em` : undefined,
    ...(shadow?.enabled && {
      textShadow: [
        ...[shadow.offsetX, shadow.offsetY, shadow.blur].map((pixels = 0) => `${pixels}px`),
        hexWithOpacityToRgba(shadow.color, shadow.opacity),
      ].join(' '),
    }),
    ...(outline?.enabled &&
      (outline.width ?? 0) > 0 && {
        WebkitTextStroke: `${outline.width}px ${outline.color ?? '#000000'}`,
      }),
    ...(background?.enabled && {
      backgroundColor: hexWithOpacityToRgba(background.color, background.opacity),
      padding: background.padding ?? 5,
      borderRadius: background.borderRadius ?? 0,
    }),
  };
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

export function articleSegmentRuns({ text, textContent }: ArticleSegment): ArticleTextRun[] {
  // An empty list of runs counts as none, so callers get at least one run.
  return textContent?.length ? textContent : [{ text: textOf(text) }];
}

export function articleSegmentPlainText(segment: ArticleSegment): string {
  return articleSegmentRuns(segment)
    .map(({ text }) => textOf(text))
    .join('');
}

/** The segment with another text, in the look that its beginning had. */
export function replaceSegmentText(segment: ArticleSegment, text: string): ArticleSegment {
  const [first] = segment.textContent ?? [];
  if (!first) return { ...segment, text };
  // The old `text` stays in the segment, but readers prefer the runs, so the single new run is
  // what shows.
  return { ...segment, textContent: [{ text, ...(first.style && { style: first.style }) }] };
}

/** The service marks what matters the way chats do, and styles it as well. */
export function stripBoldMarkers(text: unknown): string {
  // Matches the shortest pair, so '**a** b **c**' gives 'a b c'. A pair that spans a line break
  // keeps its asterisks.
  return textOf(text).replace(/\*\*(.+?)\*\*/g, '$1');
}

/** The runs as they stand in the lines of a list, without its empty lines. */
export function articleRunsToLines(runs: readonly ArticleTextRun[]): ArticleTextRun[][] {
  const lines: ArticleTextRun[][] = [[]];
  for (const { text, style } of runs) {
    for (const [index, piece] of stripBoldMarkers(text).split('\n').entries()) {
      // Only a line break starts a new line; the first piece of a run continues the line before.
      // 'One\nT' followed by 'wo' gives 'One' and 'Two', the latter in two runs that keep their
      // own styles.
      if (index > 0) lines.push([]);
      if (piece) lines.at(-1)!.push({ text: piece, ...(style && { style }) });
    }
  }
  return lines.filter((line) => line.some(({ text }) => text?.trim()));
}
