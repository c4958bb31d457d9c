import { clamp } from '../../project/clamp';
import type { CropRegion } from '../../project/types';

export type CropEdge = 'top' | 'bottom' | 'left' | 'right';

const SMALLEST_SIDE = 0.1;
/** A crop may come with a smaller side, such as one of a wide strip. That side gets no smaller. */
const leastOf = (side: number) => Math.min(SMALLEST_SIDE, side);

/** The crop after one of its edges was moved by fractions of the frame. */
function dragCropEdge(crop: CropRegion, edge: CropEdge, dx: number, dy: number): CropRegion {
  const right = crop.x + crop.width;
  const bottom = crop.y + crop.height;
  switch (edge) {
    case 'top': {
      const y = clamp(crop.y + dy, 0, bottom - leastOf(crop.height));
      return { ...crop, y, height: bottom - y };
    }
    case 'left': {
      const x = clamp(crop.x + dx, 0, right - leastOf(crop.width));
      return { ...crop, x, width: right - x };
    }
    case 'bottom':
      return { ...crop, height: clamp(crop.height + dy, leastOf(crop.height), 1 - crop.y) };
    case 'right':
      return { ...crop, width: clamp(crop.width + dx, leastOf(crop.width), 1 - crop.x) };
  }
}

/** The crop after some of its edges were dragged at once: two at a corner. With none it moves whole. */
export function dragCrop(
  crop: CropRegion,
  edges: readonly CropEdge[],
  dx: number,
  dy: number,
): CropRegion {
  if (edges.length > 0) {
    return edges.reduce((dragged, edge) => dragCropEdge(dragged, edge, dx, dy), crop);
  }
  return {
    ...crop,
    x: clamp(crop.x + dx, 0, 1 - crop.width),
    y: clamp(crop.y + dy, 0, 1 - crop.height),
  };
}
