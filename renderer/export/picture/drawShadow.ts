import { drawSquircleShadow } from '../../scene/frame/drawShadow';
import type { ShadowLayer } from '../../scene/frame/frameEffects';
import type { RoundedRect } from '../../scene/geometry';
import type { PlacedPicture } from './frameContent';

/** The shadow that a rounded shape throws, to be laid under it; null when it throws none. */
export function drawShadow(shape: RoundedRect, layers: ShadowLayer[]): PlacedPicture | null {
  if (layers.length === 0) return null;
  const image = new OffscreenCanvas(1, 1);
  return { image, ...drawSquircleShadow(image, shape, layers) };
}
