import { clamp } from '../../../project/clamp';
import type { AnnotationPosition, AnnotationSize } from '../../../project/types';

/** Percentages of the video, like the annotation's own. */
export interface AnnotationBox {
  position: AnnotationPosition;
  size: AnnotationSize;
}

/** The part of the annotation that the pointer drags. */
export type AnnotationGrip = 'middle' | 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right';

const SMALLEST_SIZE = 2;

/** The box after the pointer has moved by `dx` and `dy` percent. It stays inside the video. */
export function moveAnnotation(
  { position, size }: AnnotationBox,
  grip: AnnotationGrip,
  dx: number,
  dy: number,
): AnnotationBox {
  if (grip === 'middle') {
    return {
      position: {
        x: clamp(position.x + dx, 0, Math.max(0, 100 - size.width)),
        y: clamp(position.y + dy, 0, Math.max(0, 100 - size.height)),
      },
      size,
    };
  }
  const horizontal = moveEdge(position.x, size.width, dx, grip.endsWith('left'));
  const vertical = moveEdge(position.y, size.height, dy, grip.startsWith('top'));
  return {
    position: { x: horizontal.start, y: vertical.start },
    size: { width: horizontal.length, height: vertical.length },
  };
}

function moveEdge(start: number, length: number, by: number, isStart: boolean) {
  const end = start + length;
  if (isStart) {
    const moved = clamp(start + by, 0, Math.max(0, end - SMALLEST_SIZE));
    return { start: moved, length: end - moved };
  }
  const moved = clamp(end + by, start + SMALLEST_SIZE, Math.max(100, start + SMALLEST_SIZE));
  return { start, length: moved - start };
}
