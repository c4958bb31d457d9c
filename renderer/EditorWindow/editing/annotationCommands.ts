/*
 * Makes the commands that add, change and remove annotations. Changes to one annotation go through
 * `change`, which replaces the list in the timeline store. Places need more care: the user works
 * in the picture as it is cropped now, while an annotation keeps its place in the crop it was
 * placed in, so `move` converts there and back. Adding also takes an id and a stacking number, and
 * leaves the new id in `parts` for the text field.
 */
import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import { NEW_TEXT, NEW_UPRIGHT_TEXT } from '../../project/annotationDefaults';
import { getAspectRatioValue } from '../../project/aspectRatio';
import { changeCropOfPlace, type PicturePlace } from '../../project/cropRegion';
import type {
  AnnotationPosition,
  AnnotationRegion,
  AnnotationSize,
  AnnotationStyle,
  AnnotationType,
  FigureData,
} from '../../project/types';
import { placeInCrop } from '../../scene/annotations/annotationPlacement';
import type { EditorStores } from '../document/editorStores';
import { takeRegionId } from '../document/regionNumbers';
import { NO_SELECTION } from '../document/timelineStore';
import { createRegionCommands } from './regionCommands';
import {
  changeAnnotationContent,
  changeAnnotationType,
  changeRegion,
  createAnnotation,
  findAnnotationPlace,
} from './regionEdits';

export function createAnnotationCommands({
  timeline,
  appearance,
  regionNumbers,
  parts,
  ui,
}: Pick<EditorStores, 'timeline' | 'appearance' | 'ui' | 'regionNumbers' | 'parts'>) {
  // Setters are made once with the store, so this one can be kept. Values such as `cropRegion`
  // have to be read anew in each command.
  const { setAnnotationRegions } = timeline.getState();
  const commands = createRegionCommands({ timeline }, 'annotation');
  const change = (id: string, edit: (annotation: AnnotationRegion) => Partial<AnnotationRegion>) =>
    setAnnotationRegions((annotations) => changeRegion(annotations, id, edit));

  /** Moves or resizes an annotation. `place` counts in the picture as it is cropped now. */
  const move = (id: string, place: Partial<PicturePlace>) =>
    change(id, (annotation) => {
      const { placedIn } = annotation;
      const { cropRegion } = appearance.getState();
      // Starts from the place at which the annotation is seen. When nothing of it lies in the
      // crop, `placeInCrop` returns an empty list, and the plain conversion of its place stands
      // in.
      const [seen = changeCropOfPlace(annotation, placedIn, cropRegion)] = placeInCrop(
        [annotation],
        cropRegion,
      );
      // Goes back to the annotation's own crop, so `placedIn` stays true. If the crop covers the
      // right half of a full picture, a drag to 20 percent of the crop is kept as 60 percent.
      return changeCropOfPlace({ ...seen, ...place }, cropRegion, placedIn);
    });

  return {
    handleAnnotationAdded(span: TimelineSpan, trackIndex = 0) {
      // 9:16 gives about 0.56 and counts as upright; a square gives 1 and doesn't.
      const isUpright = getAspectRatioValue(ui.getState().aspectRatio) < 1;
      const text = isUpright ? NEW_UPRIGHT_TEXT : NEW_TEXT;
      // The stacking number is used and then raised, so each later annotation gets a higher one.
      // The present crop goes along as the one the place counts in. Without a preview, `seenArea`
      // is undefined.
      const annotation = createAnnotation(
        takeRegionId(regionNumbers, 'annotation'),
        span,
        regionNumbers.nextAnnotationZIndexRef.current++,
        trackIndex,
        appearance.getState().cropRegion,
        { ...text, position: findAnnotationPlace(text, parts.videoPlaybackRef.current?.seenArea) },
      );
      // Set before the store changes, since subscribers are called during `setState` and a text
      // field shown by it may look for this id.
      parts.addedAnnotationIdRef.current = annotation.id;
      // List and selection change in one step, so no subscriber sees the selection without its
      // region. `NO_SELECTION` has to come before the new id, or it would clear it.
      timeline.setState(({ annotationRegions }) => ({
        annotationRegions: [...annotationRegions, annotation],
        ...NO_SELECTION,
        selectedAnnotationId: annotation.id,
      }));
    },
    handleAnnotationSpanChange: commands.changeSpan,
    handleAnnotationDelete: commands.remove,
    handleAnnotationContentChange(id: string, content: string) {
      change(id, (annotation) => changeAnnotationContent(annotation, content));
    },
    handleAnnotationTypeChange(id: string, type: AnnotationType) {
      change(id, (annotation) => changeAnnotationType(annotation, type));
    },
    handleAnnotationStyleChange(id: string, style: Partial<AnnotationStyle>) {
      // Merged into the present style, so members that aren't passed keep their values. Figure
      // data, in contrast, is replaced as a whole.
      change(id, (annotation) => ({ style: { ...annotation.style, ...style } }));
    },
    handleAnnotationFigureDataChange(id: string, figureData: FigureData) {
      change(id, () => ({ figureData }));
    },
    handleAnnotationBlurIntensityChange(id: string, blurIntensity: number) {
      change(id, () => ({ blurIntensity }));
    },
    handleAnnotationBlurColorChange(id: string, blurColor: string) {
      change(id, () => ({ blurColor }));
    },
    handleAnnotationPositionChange(id: string, position: AnnotationPosition) {
      move(id, { position });
    },
    handleAnnotationSizeChange(id: string, size: AnnotationSize) {
      move(id, { size });
    },
  };
}

export type AnnotationCommands = ReturnType<typeof createAnnotationCommands>;
