import type { CaptionSidecarPayload } from '../../../bridge/records/nativeExport';
import type { ExportRenderConfig } from '../../export/types';
import { listShownTexts } from '../../scene/captions/captionBox';
import type { Size } from '../../scene/frame/frameLayout';
import type { TimelineValues } from '../document/timelineStore';

export function hasCaptionsForSidecar({
  autoCaptions,
  autoCaptionSettings,
}: Pick<TimelineValues, 'autoCaptions' | 'autoCaptionSettings'>): boolean {
  return autoCaptionSettings.enabled && autoCaptions.length > 0;
}

type CaptionsOfExport = Pick<ExportRenderConfig, 'autoCaptions' | 'autoCaptionSettings'>;

/**
 * The captions as the exported video shows them: on its own clock, in the same lines, without what was
 * cut. Undefined when nothing is left.
 */
export function buildCaptionSidecar(
  { autoCaptions, autoCaptionSettings: settings }: CaptionsOfExport,
  surface: Size,
): CaptionSidecarPayload | undefined {
  const cues = autoCaptions.flatMap((passage) =>
    listShownTexts({ cues: passage, settings, surface }),
  );
  return cues.length > 0 ? { format: 'both', cues } : undefined;
}
