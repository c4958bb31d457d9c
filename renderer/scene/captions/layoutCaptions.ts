import { clamp } from '../../project/clamp';
import type { AutoCaptionSettings, CaptionAnimationStyle, Span } from '../../project/types';
import {
  breakCaptionLines,
  type CaptionLine,
  captionWordText,
  type MeasureText,
} from './breakCaptionLines';
import {
  findShownStretch,
  firstIndexReaching,
  listShownStretches,
  type ShownStretch,
} from './captionTimeline';
import { type CaptionLayoutWord, flattenCaptionWords } from './captionWords';
import type { FilmCaption } from './filmCaptions';
import { splitWideWords } from './splitWideWords';

/** The words on the screen, as offered for editing. */
export interface CaptionEditTarget extends Span {
  id: string;
  text: string;
  /** With their times in the recording. */
  words: Pick<
    CaptionLayoutWord,
    'cueId' | 'cueWordIndex' | 'startMs' | 'endMs' | 'text' | 'leadingSpace'
  >[];
}

/** The lines that are on the screen together. */
interface CaptionPage extends Span {
  lines: CaptionLine[];
  /** A pause follows: the box goes out instead of making room for the next. */
  isFollowedByPause: boolean;
}

/** What stays the same while a page is on the screen. */
interface PageContent {
  blockKey: string;
  visibleLines: CaptionLine[];
  hasWordTimings: boolean;
  editTarget: CaptionEditTarget;
}

export interface CaptionLayout extends PageContent {
  visiblePageIndex: number;
  activeWordIndex: number;
  /** 0 to 1. */
  activeWordProgress: number;
  opacity: number;
  /** Pixels, the same on every surface. */
  translateY: number;
  scale: number;
}

interface CaptionLayoutInput {
  /** On the same clock as `timeMs`. */
  cues: readonly FilmCaption[];
  timeMs: number;
  settings: Pick<AutoCaptionSettings, 'maxRows' | 'animationStyle'>;
  maxWidthPx: number;
  /** Pass the same function as long as the font is the same: `getCaptionTextMeasurer`. */
  measureText: MeasureText;
}

/** Everything about the captions that doesn't depend on the time. */
interface PreparedCaptions {
  maxRows: number;
  maxWidthPx: number;
  measureText: MeasureText;
  spokenWords: readonly CaptionLayoutWord[];
  /** Those of the lines: words that are too wide for one come in parts. */
  words: readonly CaptionLayoutWord[];
  wordEnds: Float64Array;
  pages: CaptionPage[];
  pageEnds: Float64Array;
  /** By page, filled as they are shown. */
  contents: PageContent[];
}

/**
 * A long recording has thousands of words, and each frame asks. Only those of the stretch that is shown
 * are laid out, and kept for as long as the list of cues is the same.
 */
const preparedCaptions = new WeakMap<ShownStretch, PreparedCaptions>();

export const CAPTION_TRANSITION_MS = 180;

export function layoutCaptions(input: CaptionLayoutInput): CaptionLayout | null {
  const { cues, timeMs, settings } = input;
  const stretch = findShownStretch(cues, timeMs);
  if (!stretch) return null;
  const prepared = prepare(stretch, input);
  const { words, pages } = prepared;
  const visiblePageIndex = firstIndexReaching(prepared.pageEnds, timeMs);
  const page = pages[visiblePageIndex];
  if (!page || page.startMs > timeMs) return null;

  prepared.contents[visiblePageIndex] ??= describePage(page, words);
  const active = words[findActiveWord(prepared, timeMs)]!;
  return {
    ...prepared.contents[visiblePageIndex],
    visiblePageIndex,
    activeWordIndex: active.index,
    activeWordProgress: clamp(
      (timeMs - active.startMs) / Math.max(1, active.endMs - active.startMs),
      0,
      1,
    ),
    ...animate(page, timeMs, settings.animationStyle),
  };
}

export function listCaptionPages(input: Omit<CaptionLayoutInput, 'timeMs'>): CaptionPage[] {
  return listShownStretches(input.cues).flatMap((stretch) => prepare(stretch, input).pages);
}

function prepare(
  stretch: ShownStretch,
  { settings, maxWidthPx, measureText }: Omit<CaptionLayoutInput, 'timeMs'>,
): PreparedCaptions {
  const maxRows = clamp(Math.round(settings.maxRows || 1), 1, 4);
  const known = preparedCaptions.get(stretch);
  const isSame =
    known?.maxRows === maxRows &&
    known.maxWidthPx === maxWidthPx &&
    known.measureText === measureText;
  if (isSame) return known;

  const spokenWords = known?.spokenWords ?? flattenCaptionWords(stretch.cues);
  const words = splitWideWords(spokenWords, maxWidthPx, measureText);
  const lines = breakCaptionLines(words, maxWidthPx, measureText, stretch.isLast);
  const pages = fillPages(stretch, lines, maxRows);
  const prepared: PreparedCaptions = {
    maxRows,
    maxWidthPx,
    measureText,
    spokenWords,
    words,
    wordEnds: Float64Array.from(words, (word) => word.endMs),
    pages,
    pageEnds: Float64Array.from(pages, (page) => page.endMs),
    contents: [],
  };
  preparedCaptions.set(stretch, prepared);
  return prepared;
}

function fillPages(
  stretch: ShownStretch,
  lines: readonly CaptionLine[],
  maxRows: number,
): CaptionPage[] {
  const pages: CaptionPage[] = [];
  for (let taken = 0; taken < lines.length; ) {
    const left = lines.length - taken;
    // Spread evenly, so that no page is left with a single line.
    const count = Math.ceil(left / Math.ceil(left / maxRows));
    const pageLines = lines.slice(taken, taken + count);
    const startMs = pageLines[0]!.words[0]!.startMs;
    pages.push({ lines: pageLines, startMs, endMs: startMs, isFollowedByPause: false });
    taken += count;
  }
  for (const [index, page] of pages.entries()) {
    const next = pages[index + 1];
    page.endMs = Math.max(page.startMs + 1, next?.startMs ?? stretch.endMs);
    page.isFollowedByPause = !next;
  }
  return pages;
}

/** The word being spoken; in a pause, the one before it. */
function findActiveWord({ words, wordEnds }: PreparedCaptions, timeMs: number): number {
  // A word ends where the next begins, so at its end the next one is active.
  let index = firstIndexReaching(wordEnds, timeMs);
  if (words[index]?.endMs === timeMs) index++;
  if (index >= words.length) return words.length - 1;
  return words[index]!.startMs <= timeMs ? index : Math.max(0, index - 1);
}

/** The words of a page; one that it shows only a part of is edited whole. */
function collectPageText(
  page: CaptionPage,
  allWords: readonly CaptionLayoutWord[],
): Pick<CaptionEditTarget, 'text'> & { words: CaptionLayoutWord[] } {
  const words: CaptionLayoutWord[] = [];
  let text = '';
  for (const line of page.lines) {
    for (const { whole: wideWord, index } of line.words) {
      const whole = wideWord ?? allWords[index]!;
      if (whole === words.at(-1)) continue;
      const last = words.at(-1);
      words.push(whole);
      if (last?.cueId !== whole.cueId) text += ` ${whole.text}`;
      else if (whole.forcedBreakBefore) text += `\n${whole.text}`;
      else text += captionWordText(whole);
    }
  }
  return { text: text.trim(), words };
}

function describePage(page: CaptionPage, allWords: readonly CaptionLayoutWord[]): PageContent {
  const { text, words } = collectPageText(page, allWords);
  const blockKey = `${Math.round(page.startMs)}-${Math.round(page.endMs)}`;
  const wordIds = words.map((word) => `${word.cueId}:${word.cueWordIndex}`).join('|');
  return {
    blockKey,
    visibleLines: page.lines,
    hasWordTimings: words.every((word) => word.hasRealTiming),
    editTarget: {
      id: `${blockKey}:${wordIds}`,
      startMs: page.startMs,
      endMs: page.endMs,
      text,
      words: words.map(({ cueId, cueWordIndex, source, startMs, endMs, text, leadingSpace }) => ({
        cueId,
        cueWordIndex,
        text,
        leadingSpace,
        ...(source ?? { startMs, endMs }),
      })),
    },
  };
}

type CaptionAnimation = Pick<CaptionLayout, 'opacity' | 'translateY' | 'scale'>;

/** `part` is 1 at rest and 0 at the very start and end of a page. */
const animations: Record<CaptionAnimationStyle, (part: number) => CaptionAnimation> = {
  none: () => ({ opacity: 1, translateY: 0, scale: 1 }),
  fade: (part) => ({ opacity: 0.3 + 0.7 * part, translateY: 0, scale: 1 }),
  rise: (part) => ({
    opacity: 0.25 + 0.75 * part,
    translateY: 18 * (1 - part),
    scale: 0.985 + 0.015 * part,
  }),
  pop: (part) => ({
    opacity: 0.35 + 0.65 * part,
    translateY: 8 * (1 - part),
    scale: 0.94 + 0.06 * part,
  }),
};

function animate(page: CaptionPage, timeMs: number, style: CaptionAnimationStyle) {
  // A short caption is at rest for a third of its time, or it would never be fully there.
  const transitionMs = Math.min(CAPTION_TRANSITION_MS, Math.max(1, page.endMs - page.startMs) / 3);
  const entered = clamp((timeMs - page.startMs) / transitionMs, 0, 1);
  const remaining = clamp((page.endMs - timeMs) / transitionMs, 0, 1);
  const animation = (animations[style] ?? animations.pop)(Math.min(entered, remaining));
  if (style !== 'none' && page.isFollowedByPause) animation.opacity *= remaining;
  return animation;
}
