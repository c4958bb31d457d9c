import type { Size } from '../../../index';
import type { X11Connection } from '../../x11/connection';
import type { RenderExtension } from '../../x11/drawing';
import type { Cutout } from './captureSource';

const depth = 24;

/** An image that the X server keeps, to be drawn on. */
export interface Canvas extends Cutout {
  /** The number by which it is drawn on. */
  picture: number;
}

/** The given one if it fits: the server needs long to get fresh memory for another. */
export function fitCanvas(
  x11: X11Connection,
  render: RenderExtension,
  canvas: Canvas | null,
  size: Size,
): Canvas {
  if (canvas?.place.width === size.width && canvas.place.height === size.height) return canvas;
  if (canvas) {
    render.FreePicture(canvas.picture);
    x11.tell('FreePixmap', canvas.drawable);
  }
  return createCanvas(x11, render, size);
}

export function createCanvas(
  x11: X11Connection,
  render: RenderExtension,
  { width, height }: Size,
): Canvas {
  const [drawable, picture] = [x11.newId(), x11.newId()];
  x11.tell('CreatePixmap', drawable, x11.root, depth, width, height);
  render.CreatePicture(picture, drawable, render.rgb24);
  return { drawable, picture, depth, place: { x: 0, y: 0, width, height } };
}
