import type { Size } from '../../scene/frame/frameLayout';
import { loadImage } from './loadImage';

/**
 * A colour or gradient as the page shows it. The page itself draws it, so that no gradient that a
 * document can hold looks different in an export.
 */
export function drawPageBackground(background: string, { width, height }: Size) {
  const box = document.createElement('div');
  box.style.height = '100%';
  // Set as one property: a text with more in it is refused as a whole.
  box.style.background = background;
  const content = new XMLSerializer().serializeToString(box);
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><foreignObject width="100%" height="100%">${content}</foreignObject></svg>`;
  return loadImage(`data:image/svg+xml,${encodeURIComponent(picture)}`);
}
