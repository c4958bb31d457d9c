/*
 * Gathers what an export needs to draw the edit into one config. The look is copied field by field
 * from the appearance, zooms and annotations come from the projection, and captions are converted
 * with the projection's film. The projection therefore has to belong to the same timeline values
 * that are passed in.
 */
import type { ExportProgress } from '../../export/progress/ExportProgress';
import type { ExportRenderConfig } from '../../export/types';
import { APPEARANCE_LOOK_FIELDS } from '../../project/editFields';
import { pathToFileUrl } from '../../project/fileUrls';
import { pickFields } from '../../project/pickFields';
import { listFilmCaptions } from '../../scene/captions/filmCaptions';
import type { AppearanceValues } from '../document/appearanceStore';
import type { TimelineProjection } from '../document/timelineProjection';
import type { TimelineValues } from '../document/timelineStore';

/**
 * The loop setting is left out because the cursor telemetry arrives with the loop already applied.
 */
const LOOK_OF_AN_EXPORT = [
  ...APPEARANCE_LOOK_FIELDS.filter((field) => field !== 'loopCursor'),
  'zoomSmoothness',
  'zoomClassicMode',
  'cropRegion',
] as const;

/** The edit as it is now: what is changed later doesn't reach the export. */
export function buildExportRenderConfig({
  appearance,
  timeline,
  projection,
  cursorTelemetry,
  showCursor,
  shadowIntensity,
  previewWidth,
  previewHeight,
  onProgress,
}: {
  appearance: AppearanceValues;
  timeline: TimelineValues;
  projection: Pick<
    TimelineProjection,
    'film' | 'effectiveZoomRegions' | 'effectiveAnnotationRegions'
  >;
  /** The effective one, which may play in a loop. */
  cursorTelemetry: ExportRenderConfig['cursorTelemetry'];
  showCursor: boolean;
  shadowIntensity: number;
  /**
   * Each side falls back by itself when it is 0: a width of 0 becomes 1920, a height of 0 becomes
   * 1080.
   */
  previewWidth: number;
  previewHeight: number;
  onProgress?(progress: ExportProgress): void;
}): ExportRenderConfig {
  const { webcam, resolvedWebcamVideoUrl } = appearance;
  // A resolved URL wins over one made from the path, but without a source path the result is null
  // even if a resolved URL is still there.
  const webcamUrl = webcam.sourcePath
    ? (resolvedWebcamVideoUrl ?? pathToFileUrl(webcam.sourcePath))
    : null;
  // The picked look comes first, so a field that is named below it wins over a picked one of the
  // same name.
  return {
    ...pickFields(appearance, LOOK_OF_AN_EXPORT),
    showCursor,
    showShadow: shadowIntensity > 0,
    shadowIntensity,
    webcamUrl,
    film: projection.film,
    zoomRegions: projection.effectiveZoomRegions,
    annotationRegions: projection.effectiveAnnotationRegions,
    autoCaptions: listFilmCaptions(timeline.autoCaptions, projection.film),
    autoCaptionSettings: timeline.autoCaptionSettings,
    cursorTelemetry,
    previewWidth: previewWidth || 1920,
    previewHeight: previewHeight || 1080,
    onProgress,
  };
}
