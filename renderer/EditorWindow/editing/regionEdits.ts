/*
 * Builds new zooms, audio regions and annotations, and works out changes to existing regions
 * without touching a store. The create functions fill in defaults around an id and a span; the
 * change functions return a list or just the fields to merge, and leave their input as it was. An
 * annotation keeps its text, image and figure in fields of their own beside the shown content,
 * which is what lets its type be switched back and forth.
 */
import { assertNever } from '../../assertNever';
import { say } from '../../locales/say';
import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import {
  DEFAULT_BLUR_INTENSITY,
  DEFAULT_FIGURE_DATA,
  NEW_ANNOTATION_STYLE,
  NEW_TEXT,
  type TextPlace,
} from '../../project/annotationDefaults';
import { clamp } from '../../project/clamp';
import { DEFAULT_CROP_REGION } from '../../project/frameDefaults';
import type {
  AnnotationPosition,
  AnnotationRegion,
  AnnotationType,
  AudioRegion,
  CropRegion,
  Region,
  ZoomFocus,
  ZoomRegion,
} from '../../project/types';
import { clampZoomFocus, DEFAULT_ZOOM_DEPTH } from '../../project/zoomDefaults';
import type { Rect } from '../../scene/geometry';

/** What a new annotation says until something is typed. */
export const exampleText = () => say('editor.annotations.newText');

/**
 * Regions hold whole milliseconds while a span may hold fractions: 1200.4 to 1999.6 becomes 1200
 * to 2000.
 */
const toSpan = ({ start, end }: TimelineSpan) => ({
  startMs: Math.round(start),
  endMs: Math.round(end),
});

/** The same list when there is no such region. */
export function changeRegion<Kind extends Region>(
  regions: Kind[],
  id: string | null,
  change: (region: Kind) => Partial<Kind>,
): Kind[] {
  // A null id matches no region, so callers can pass the selected id without first checking that
  // something is selected.
  if (!regions.some((region) => region.id === id)) return regions;
  return regions.map((region) => (region.id === id ? { ...region, ...change(region) } : region));
}

export function createZoom(
  id: string,
  span: TimelineSpan,
  focus: ZoomFocus,
  placedIn: CropRegion = DEFAULT_CROP_REGION,
): ZoomRegion {
  return {
    id,
    ...toSpan(span),
    depth: DEFAULT_ZOOM_DEPTH,
    focus: clampZoomFocus(focus),
    placedIn,
    mode: 'auto',
  };
}

export function createAudioRegion(
  id: string,
  span: TimelineSpan,
  audioPath: string,
  trackIndex: number,
): AudioRegion {
  return { id, ...toSpan(span), audioPath, volume: 1, normalize: false, trackIndex };
}

/**
 * The place of a new annotation: the usual one, or the middle of the visible part during a zoom,
 * because the user wouldn't find it elsewhere.
 */
export function findAnnotationPlace(
  { position: { x, y }, size: { width, height } }: Pick<TextPlace, 'position' | 'size'>,
  seen: Rect | null | undefined,
): AnnotationPosition {
  // The whole box has to lie inside the visible part, edges included. A box that is partly outside
  // counts as not seen and is moved.
  const isSeen =
    !seen ||
    (seen.x <= x &&
      seen.y <= y &&
      x + width <= seen.x + seen.width &&
      y + height <= seen.y + seen.height);
  if (isSeen) return { x, y };
  // The middle of what is visible within the frame, in percent: a part from -20 to 40 is cut to 0
  // to 40, so its centre is 20.
  const centre = (start: number, length: number) =>
    (clamp(start, 0, 100) + clamp(start + length, 0, 100)) / 2;
  // Centres the box there and keeps it inside the frame. With a centre of 95 and a width of 30,
  // the left edge would be 80 and is held at 70.
  return {
    x: clamp(centre(seen.x, seen.width) - width / 2, 0, 100 - width),
    y: clamp(centre(seen.y, seen.height) - height / 2, 0, 100 - height),
  };
}

export function createAnnotation(
  id: string,
  span: TimelineSpan,
  zIndex: number,
  trackIndex: number,
  placedIn: CropRegion = DEFAULT_CROP_REGION,
  { position, size, fontSize }: TextPlace = NEW_TEXT,
): AnnotationRegion {
  return {
    id,
    ...toSpan(span),
    type: 'text',
    content: exampleText(),
    position: { ...position },
    size: { ...size },
    style: { ...NEW_ANNOTATION_STYLE, fontSize },
    placedIn,
    zIndex,
    trackIndex,
  };
}

/** Without a track the region stays on its own. */
export function changeSpan(
  regions: Region[],
  id: string,
  span: TimelineSpan,
  trackIndex?: number,
): Region[] {
  // A track of 2.7 becomes 2 and -1 becomes 0. NaN and infinity count as no track: the field is
  // left out, so the merge can't overwrite the region's own.
  const track =
    trackIndex !== undefined && Number.isFinite(trackIndex)
      ? { trackIndex: Math.max(0, Math.floor(trackIndex)) }
      : {};
  return changeRegion(regions, id, () => ({ ...toSpan(span), ...track }));
}

/** The other kind's content is kept, so that switching back restores it. */
export function changeAnnotationContent(
  annotation: AnnotationRegion,
  content: string,
): Partial<AnnotationRegion> {
  switch (annotation.type) {
    case 'text':
      return { content, textContent: content };
    case 'image':
      return { content, imageContent: content };
    case 'figure':
    case 'blur':
      return { content };
    default:
      return assertNever(annotation.type);
  }
}

export function changeAnnotationType(
  annotation: AnnotationRegion,
  type: AnnotationType,
): Partial<AnnotationRegion> {
  switch (type) {
    case 'text':
      // An empty text is replaced by the example too, unlike an empty image below, which stays
      // empty.
      return { type, content: annotation.textContent || exampleText() };
    case 'image':
      return { type, content: annotation.imageContent ?? '' };
    case 'figure':
      // The default is copied, so that annotations don't share one figure object.
      return {
        type,
        content: '',
        figureData: annotation.figureData ?? { ...DEFAULT_FIGURE_DATA },
      };
    case 'blur':
      return {
        type,
        content: '',
        blurIntensity: annotation.blurIntensity ?? DEFAULT_BLUR_INTENSITY,
      };
  }
}
