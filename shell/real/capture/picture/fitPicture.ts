import type { Size } from '../../../index';
import type { X11Connection } from '../../x11/connection';
import { formatOfDepth, paint, type RenderExtension, withChildren } from '../../x11/drawing';
import { type Canvas, createCanvas } from './canvas';
import type { Cutout } from './captureSource';

/** How a picture of one size is shown in one of another: in its middle, as large as it fits. */
export function measureFit(picture: Size, size: Size) {
  const scale = Math.min(size.width / picture.width, size.height / picture.height);
  const [width, height] = [picture.width * scale, picture.height * scale].map(Math.round);
  const [left, top] = [(size.width - width!) >> 1, (size.height - height!) >> 1];
  return { scale, place: { x: left, y: top, width: width!, height: height! } };
}

/**
 * Keeps the size that a picture had at first, whatever size the next ones have. Without a picture the
 * last one stays.
 */
export function createFitting(x11: X11Connection, render: RenderExtension, size: Size) {
  let canvas: Canvas | null = null;

  function clear({ picture }: Canvas) {
    render.FillRectangles(paint.replace, picture, [0, 0, 0, 1], [0, 0, size.width, size.height]);
  }

  /** What is drawn from knows its scale. */
  function createSource({ drawable, depth, place }: Cutout, scale: number): number {
    const source = x11.newId();
    render.CreatePicture(source, drawable, formatOfDepth(render, depth), withChildren);
    render.SetPictureTransform(source, [1 / scale, 0, place.x, 0, 1 / scale, place.y, 0, 0, 1]);
    render.SetPictureFilter(source, 'bilinear');
    return source;
  }

  return async (picture: Cutout | null): Promise<Cutout> => {
    const given = picture?.place;
    if (picture && given?.width === size.width && given.height === size.height) return picture;
    if (!canvas) {
      canvas = createCanvas(x11, render, size);
      clear(canvas);
    }
    if (!picture) return canvas;
    const { scale, place } = measureFit(picture.place, size);
    const source = createSource(picture, scale);
    clear(canvas);
    const places = [0, 0, 0, 0, place.x, place.y, place.width, place.height];
    render.Composite(paint.replace, source, 0, canvas.picture, ...places);
    render.FreePicture(source);
    await x11.drawn();
    return canvas;
  };
}
