/*
 * Takes small pictures of a screen area or of windows and returns them as PNG data URLs. The X
 * server first draws a reduced copy into a pixmap of its own, which is then fetched, put into RGBA
 * order and resized to the final size here. Windows go the same way as the screen, after they were
 * redirected so that covered ones have contents, too. A picture that fails becomes null and
 * doesn't spoil the others.
 */
import type { Rect, Size } from '../../index';
import type { X11Connection } from '../x11/connection';
import {
  automatic,
  type CompositeExtension,
  formatOfDepth,
  paint,
  type RenderExtension,
  withChildren,
} from '../x11/drawing';
import { readShadow, withoutShadow } from '../x11/windowShadow';

const wholePixels = 2;
const everyPlane = 0xffffffff;

/**
 * The server shrinks a picture to this many times the thumbnail's size, so that little has to
 * travel; the rest is done with a better filter here.
 */
const oversampling = 3;

/** Where a window that was covered has painted itself anew. */
const repaintMs = 80;

/**
 * `size` has to describe `pixels` exactly, at four bytes each. The result fits inside `target`
 * with its proportions kept, so one side may be shorter, and a smaller picture isn't enlarged.
 */
export async function toPngUrl(pixels: Buffer, size: Size, target: Size): Promise<string> {
  const { default: sharp } = await import('sharp');
  const png = await sharp(pixels, { raw: { ...size, channels: 4 } })
    .resize({ ...target, fit: 'inside', withoutEnlargement: true })
    .png({ compressionLevel: 3 })
    .toBuffer();
  return `data:image/png;base64,${png.toString('base64')}`;
}

/** X11 gives blue, green, red and a byte without meaning. */
function toOpaqueRgba(pixels: Buffer): Buffer {
  // Works in place, so the caller's buffer changes. The fourth byte is set because it would be
  // read as alpha and could make the picture transparent.
  for (let index = 0; index + 3 < pixels.length; index += 4) {
    const blue = pixels[index]!;
    pixels[index] = pixels[index + 2]!;
    pixels[index + 2] = blue;
    pixels[index + 3] = 255;
  }
  return pixels;
}

export class ThumbnailTaker {
  private constructor(
    private readonly x11: X11Connection,
    private readonly render: RenderExtension,
    private readonly composite: CompositeExtension | null,
  ) {}

  /** Null when the server can't draw. */
  static async create(x11: X11Connection): Promise<ThumbnailTaker | null> {
    // Only `render` is required; without `composite`, windows are read directly from the screen.
    const [render, composite] = await Promise.all([
      x11.extension<RenderExtension>('render'),
      x11.extension<CompositeExtension>('composite'),
    ]);
    return render && new ThumbnailTaker(x11, render, composite);
  }

  takeScreen(area: Rect, size: Size): Promise<string | null> {
    return this.#take(this.x11.root, this.render.rgb24, area, size);
  }

  /** The pictures of windows, also of covered ones; null for those that have none. */
  async takeWindows(windows: number[], size: Size): Promise<(string | null)[]> {
    for (const window of windows) this.composite?.RedirectWindow(window, automatic);
    // One wait serves all windows, which is why they are redirected together before any is read.
    if (this.composite) await new Promise((resolve) => setTimeout(resolve, repaintMs));
    try {
      return await Promise.all(windows.map((window) => this.#takeWindow(window, size)));
    } finally {
      // Also after a failure, or the windows would stay redirected while the connection lasts.
      for (const window of windows) this.composite?.UnredirectWindow(window);
    }
  }

  async #takeWindow(window: number, size: Size): Promise<string | null> {
    const { x11, render, composite } = this;
    try {
      const { width, height, depth } = await x11.ask<Size & { depth: number }>(
        'GetGeometry',
        window,
      );
      const pixmap = x11.newId();
      // Names the contents that the redirection keeps, so it has to come after RedirectWindow. The
      // name needs a FreePixmap of its own.
      composite?.NameWindowPixmap(window, pixmap);
      const format = formatOfDepth(render, depth);
      const area = withoutShadow({ x: 0, y: 0, width, height }, await readShadow(x11, window));
      try {
        return await this.#take(composite ? pixmap : window, format, area, size);
      } finally {
        if (composite) x11.tell('FreePixmap', pixmap);
      }
    } catch {
      return null;
    }
  }

  async #take(drawable: number, format: number, area: Rect, size: Size): Promise<string | null> {
    const { x11, render } = this;
    // The smaller ratio decides, so that neither side falls below three times the thumbnail. An
    // area of 1920x1080 for 320x180 gives 6 / 3 = 2 and a pixmap of 960x540; one of 400x300 gives
    // less than 1 and stays as it is.
    const shrink = Math.max(
      1,
      Math.min(area.width / size.width, area.height / size.height) / oversampling,
    );
    const width = Math.max(1, Math.round(area.width / shrink));
    const height = Math.max(1, Math.round(area.height / shrink));
    const [target, sourcePicture, targetPicture] = [x11.newId(), x11.newId(), x11.newId()];
    x11.tell('CreatePixmap', target, x11.root, 24, width, height);
    render.CreatePicture(sourcePicture, drawable, format, withChildren);
    render.CreatePicture(targetPicture, target, render.rgb24);
    // The matrix leads from the target back to the source: with a shrink of 2 and an area at x
    // 1920, target column 10 reads column 1940.
    render.SetPictureTransform(sourcePicture, [shrink, 0, area.x, 0, shrink, area.y, 0, 0, 1]);
    render.SetPictureFilter(sourcePicture, 'bilinear');
    const places = [0, 0, 0, 0, 0, 0, width, height];
    render.Composite(paint.replace, sourcePicture, 0, targetPicture, ...places);
    try {
      const { data } = await x11.ask<{ data: Buffer }>(
        ...(['GetImage', wholePixels, target, 0, 0, width, height, everyPlane] as const),
      );
      // The `await` keeps a failed conversion inside this `try`, so that it gives null as well.
      return await toPngUrl(toOpaqueRgba(data), { width, height }, size);
    } catch {
      return null;
    } finally {
      render.FreePicture(sourcePicture);
      render.FreePicture(targetPicture);
      x11.tell('FreePixmap', target);
    }
  }
}
