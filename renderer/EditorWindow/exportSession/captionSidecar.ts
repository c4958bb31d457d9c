import type {
  CaptionSidecarCue,
  CaptionSidecarPayload,
} from '../../../bridge/records/nativeExport';
import { type Film, mapSpansToOutput } from '../../mediaTiming/film';
import { getCaptionSidecarCues } from '../document/exportStores';
import type { TimelineValues } from '../document/timelineStore';

export function hasCaptionsForSidecar({
  autoCaptions,
  autoCaptionSettings,
}: Pick<TimelineValues, 'autoCaptions' | 'autoCaptionSettings'>): boolean {
  return autoCaptionSettings.enabled && autoCaptions.length > 0;
}

/**
 * The captions as the exported video shows them: on its own clock, without what was cut. Undefined
 * when nothing is left.
 */
export function buildCaptionSidecar(
  timeline: Pick<TimelineValues, 'autoCaptions' | 'autoCaptionSettings'>,
  film: Film,
): CaptionSidecarPayload | undefined {
  if (!hasCaptionsForSidecar(timeline)) return undefined;
  const shown = getCaptionSidecarCues(timeline.autoCaptions).map(
    ({ startMs, endMs, text }): CaptionSidecarCue => ({ startMs, endMs, text }),
  );
  const cues = mapSpansToOutput(film, shown);
  return cues.length > 0 ? { format: 'both', cues } : undefined;
}
