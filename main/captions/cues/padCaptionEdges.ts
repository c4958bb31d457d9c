import type { CaptionCue } from '../../../bridge/records/captions';

/**
 * Shows each caption a little before and after its words are heard. Two neighbours share the pause
 * between them. The cues are in time order and are changed in place.
 */
export function padCaptionEdges(cues: readonly CaptionCue[], padMs: number): void {
  let spokenUntilMs = 0;
  for (const [index, cue] of cues.entries()) {
    const before = index === 0 ? cue.startMs : Math.floor((cue.startMs - spokenUntilMs) / 2);
    const next = cues[index + 1];
    const after = next ? Math.floor((next.startMs - cue.endMs) / 2) : padMs;
    spokenUntilMs = Math.max(spokenUntilMs, cue.endMs);
    cue.startMs -= Math.max(0, Math.min(padMs, before));
    cue.endMs += Math.max(0, Math.min(padMs, after));
  }
}

/**
 * A single word is spoken faster than it is read. Its caption stays for a while where nothing follows.
 * The cues are in time order and are changed in place.
 */
export function prolongShortCues(cues: readonly CaptionCue[], shortestMs: number): void {
  for (const [index, cue] of cues.entries()) {
    const nextStartMs = cues[index + 1]?.startMs ?? Number.POSITIVE_INFINITY;
    cue.endMs = Math.max(cue.endMs, Math.min(cue.startMs + shortestMs, nextStartMs));
  }
}
