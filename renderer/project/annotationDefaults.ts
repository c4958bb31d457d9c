import type { AnnotationPosition, AnnotationSize, AnnotationStyle, FigureData } from './types';

export const DEFAULT_ANNOTATION_POSITION: Readonly<AnnotationPosition> = { x: 50, y: 50 };
export const DEFAULT_ANNOTATION_SIZE: Readonly<AnnotationSize> = { width: 30, height: 20 };

export const DEFAULT_ANNOTATION_STYLE: Readonly<AnnotationStyle> = {
  color: '#ffffff',
  backgroundColor: 'transparent',
  fontSize: 32,
  fontFamily: '"SF Pro Display", "SF Pro Text", "Helvetica Neue", sans-serif',
  fontWeight: 'bold',
  fontStyle: 'normal',
  textDecoration: 'none',
  textAlign: 'center',
  borderRadius: 8,
};

/** Readable on any recording. */
export const NEW_ANNOTATION_STYLE: Readonly<AnnotationStyle> = {
  ...DEFAULT_ANNOTATION_STYLE,
  backgroundColor: '#111827',
};

/** Where a new text stands, and how large it is. */
export interface TextPlace {
  position: Readonly<AnnotationPosition>;
  size: Readonly<AnnotationSize>;
  fontSize: number;
}

export const NEW_TEXT: TextPlace = {
  position: DEFAULT_ANNOTATION_POSITION,
  size: DEFAULT_ANNOTATION_SIZE,
  fontSize: DEFAULT_ANNOTATION_STYLE.fontSize,
};

/**
 * Letters grow with the width of the video, which is small in an upright film: there they would be a
 * third as high as in one that lies.
 */
export const NEW_UPRIGHT_TEXT: TextPlace = {
  position: { x: 20, y: 35 },
  size: { width: 60, height: 30 },
  fontSize: 96,
};

export const DEFAULT_FIGURE_DATA: Readonly<FigureData> = {
  arrowDirection: 'right',
  color: '#2563EB',
  strokeWidth: 4,
};

export const DEFAULT_BLUR_INTENSITY = 20;
