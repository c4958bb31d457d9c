/*
 * The props shared by the annotation panel and each type's controls.
 */
import type { AnnotationRegion } from '../../../project/types';

export interface AnnotationControlsProps {
  annotation: AnnotationRegion;
}
