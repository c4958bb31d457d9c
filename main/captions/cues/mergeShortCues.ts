import type { CaptionCue } from '../../../bridge/records/captions';
import { cueOfWords, joinTexts } from './captionText';

export interface MergeLimits {
  /** Only cues that are shorter than this are merged. */
  minCaptionMs: number;
  /** The longest pause between two cues that may become one. */
  mergeGapMs: number;
  maxMergedMs: number;
  maxMergedChars: number;
}

function mergeCaptionCues(first: CaptionCue, second: CaptionCue): CaptionCue {
  const { id, startMs } = first;
  const [head, ...tail] = first.words ?? [];
  const [next, ...rest] = second.words ?? [];
  if (head && next) {
    const cue = cueOfWords(id, [head, ...tail, { ...next, leadingSpace: true }, ...rest]);
    return { ...cue, startMs, endMs: second.endMs };
  }
  return { id, startMs, endMs: second.endMs, text: joinTexts(first.text, second.text) };
}

/** Cues that would only flash up are shown together with the one that follows. */
export function mergeShortCues(cues: readonly CaptionCue[], limits: MergeLimits): CaptionCue[] {
  const isShort = ({ startMs, endMs }: CaptionCue) => endMs - startMs < limits.minCaptionMs;
  const mayMerge = (first: CaptionCue, second: CaptionCue) =>
    isShort(first) &&
    isShort(second) &&
    second.startMs - first.endMs <= limits.mergeGapMs &&
    second.endMs - first.startMs <= limits.maxMergedMs &&
    first.text.length + second.text.length + 1 <= limits.maxMergedChars;

  const merged: CaptionCue[] = [];
  for (const cue of cues) {
    const current = merged.at(-1);
    if (current && mayMerge(current, cue))
      merged[merged.length - 1] = mergeCaptionCues(current, cue);
    else merged.push(cue);
  }
  return merged;
}
