import { DEFAULT_BLUR_INTENSITY } from '../../project/annotationDefaults';
import { isSameCrop } from '../../project/cropRegion';
import type { ProjectFile } from '../../project/projectFile';
import type {
  AnnotationRegion,
  CropRegion,
  CutOffRegions,
  Region,
  ZoomRegion,
} from '../../project/types';
import { placeInCrop } from '../../scene/annotations/annotationPlacement';
import { placeZoomsInCrop } from '../../scene/camera/zoomFocus';

/** Nothing can be seen of an annotation that is so small and lies in the picture's last corner. */
const outOfSight = { position: { x: 100, y: 100 }, size: { width: 1, height: 1 } };

/** Pixels count in the picture, too, which has become larger by this factor. */
function enlarge(annotation: AnnotationRegion, factor: number): Partial<AnnotationRegion> {
  const { style, figureData, blurIntensity } = annotation;
  return {
    style: {
      ...style,
      fontSize: style.fontSize * factor,
      borderRadius: style.borderRadius * factor,
    },
    ...(figureData && {
      figureData: { ...figureData, strokeWidth: figureData.strokeWidth * factor },
    }),
    blurIntensity: (blurIntensity ?? DEFAULT_BLUR_INTENSITY) * factor,
  };
}

function storeAnnotation(annotation: AnnotationRegion, crop: CropRegion): AnnotationRegion {
  const { placedIn, position, size, style, figureData, blurIntensity } = annotation;
  if (isSameCrop(placedIn, crop)) return annotation;
  const [seen] = placeInCrop([annotation], crop);
  const asPlaced = { placedIn, position, size, style, figureData, blurIntensity };
  const place = seen
    ? { ...seen, ...enlarge(seen, placedIn.width / crop.width) }
    : { ...annotation, ...outOfSight, ...enlarge(annotation, 0) };
  return Object.assign(place, { placedIn: crop, asPlaced });
}

function storeZoom(zoom: ZoomRegion, crop: CropRegion): ZoomRegion {
  const { placedIn, focus } = zoom;
  if (isSameCrop(placedIn, crop)) return zoom;
  const [seen = zoom] = placeZoomsInCrop([zoom], crop);
  return Object.assign({ ...seen }, { placedIn: crop, asPlaced: { placedIn, focus } });
}

/** An image is large, so it is stored once: what returns of an annotation looks like what is left of it. */
function storeCutOff(
  cutOff: CutOffRegions | undefined,
  annotations: readonly AnnotationRegion[],
): { cutOffRegions?: CutOffRegions } {
  const isEmpty = Object.values(cutOff ?? {}).every((regions: Region[]) => regions.length === 0);
  if (!cutOff || isEmpty) return {};
  const hasImage = ({ id, content }: AnnotationRegion) =>
    annotations.some((other) => other.id === id && other.content === content);
  const annotationRegions = cutOff.annotationRegions.map((part) =>
    part.type === 'image' && hasImage(part)
      ? { ...part, content: '', imageContent: undefined }
      : part,
  );
  return { cutOffRegions: { ...cutOff, annotationRegions } };
}

/**
 * A project as its file holds it. Earlier versions of the program take every place for one in the
 * picture as it is cropped now, so that is what they find. What the editor itself goes on with lies
 * beside it, as `asPlaced`, which they don't know.
 */
export function toStoredProject(project: ProjectFile): ProjectFile {
  const { cutOffRegions, ...editor } = project.editor;
  const { zoomRegions, annotationRegions, cropRegion } = editor;
  return {
    ...project,
    editor: {
      ...editor,
      zoomRegions: zoomRegions.map((zoom) => storeZoom(zoom, cropRegion)),
      annotationRegions: annotationRegions.map((annotation) =>
        storeAnnotation(annotation, cropRegion),
      ),
      ...storeCutOff(cutOffRegions, annotationRegions),
    },
  };
}
