import type { ProjectLink } from '../../../bridge/records/cloud';
import type { ClipRegion } from '../../project/types';

/** The recording itself was uploaded, not an edit of it. */
const RAW_RECORDING = 'raw-recording';
/** A player and a decoder don't agree more closely on where a recording ends. */
const TOLERANCE_MS = 150;

/** What of the clips a script is timed to. */
export function computeLayoutSignature(clips: readonly ClipRegion[]): string {
  return clips
    .map(({ startMs, endMs, sourceStartMs = 0, speed = 1 }) =>
      [...[startMs, endMs, sourceStartMs].map(Math.round), speed.toFixed(3)].join(':'),
    )
    .join('|');
}

function isUntouchedRecording(clips: readonly ClipRegion[], sourceDurationMs: number): boolean {
  const [clip] = clips;
  if (!clip) return true;
  const { startMs, endMs, sourceStartMs = 0, speed = 1 } = clip;
  return (
    clips.length === 1 &&
    Math.abs(startMs) <= TOLERANCE_MS &&
    Math.abs(sourceStartMs) <= TOLERANCE_MS &&
    Math.abs(speed - 1) < 0.001 &&
    endMs - startMs >= sourceDurationMs - TOLERANCE_MS
  );
}

/** Whether the edit has moved away from what the script was written for. */
export function isScriptStale(
  { layoutSignature }: Pick<ProjectLink, 'layoutSignature'>,
  clips: readonly ClipRegion[],
  sourceDurationMs: number,
): boolean {
  return layoutSignature === RAW_RECORDING
    ? !isUntouchedRecording(clips, sourceDurationMs)
    : layoutSignature !== computeLayoutSignature(clips);
}
