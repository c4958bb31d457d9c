import type {
  CaptionSidecarCue,
  CaptionSidecarPayload,
} from '../../../bridge/records/nativeExport';
import { createOutputMapping } from '../../mediaTiming/timeMapping';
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
  timeline: Pick<
    TimelineValues,
    'autoCaptions' | 'autoCaptionSettings' | 'clipRegions' | 'speedRegions'
  >,
): CaptionSidecarPayload | undefined {
  if (!hasCaptionsForSidecar(timeline)) return undefined;
  const { sourceMsToOutputMs } = createOutputMapping(timeline.clipRegions, timeline.speedRegions);
  const cues = getCaptionSidecarCues(timeline.autoCaptions)
    .map(
      ({ startMs, endMs, text }): CaptionSidecarCue => ({
        startMs: sourceMsToOutputMs(startMs),
        endMs: sourceMsToOutputMs(endMs),
        text,
      }),
    )
    .filter(({ startMs, endMs }) => endMs > startMs);
  return cues.length > 0 ? { format: 'both', cues } : undefined;
}
