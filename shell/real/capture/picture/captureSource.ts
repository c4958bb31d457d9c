import type { Rect, Size } from '../../../index';
import { eventMask, type X11Connection } from '../../x11/connection';
import { automatic, type CompositeExtension } from '../../x11/drawing';
import { readScreens } from '../../x11/screens';
import { readShadow, withoutShadow } from '../../x11/windowShadow';
import type { CaptureTarget } from '../filter/captureView';
import { createMenuDrawing } from './drawMenus';

/** A part of something that the X server draws on. */
export interface Cutout {
  drawable: number;
  depth: number;
  place: Rect;
}

/** Where the wanted screen or window is at this moment; null while it isn't there. */
export type CaptureSource = () => Promise<Cutout | null>;

async function followMonitor(x11: X11Connection, displayId: number): Promise<CaptureSource> {
  const screens = await readScreens(x11);
  return async () => {
    const monitor = screens.monitors().find(({ display }) => display.id === displayId);
    return monitor ? { drawable: x11.root, depth: x11.rootDepth, place: monitor.place } : null;
  };
}

interface Geometry extends Size {
  borderWidth: number;
  depth: number;
}

async function followWindow(x11: X11Connection, id: number): Promise<CaptureSource> {
  x11.selectEvents(id, eventMask.structureNotify | eventMask.propertyChange);
  let shadow = await readShadow(x11, id);
  x11.onWindowEvent(id, async ({ name, atom }) => {
    const isShadow = name === 'PropertyNotify' && atom === x11.atom('_GTK_FRAME_EXTENTS');
    if (isShadow) shadow = await readShadow(x11, id);
  });
  const geometry = await x11.ask<Geometry>('GetGeometry', id);
  const cutOut = (drawable: number, { width, height }: Size, border = 0): Cutout => ({
    drawable,
    depth: geometry.depth,
    place: withoutShadow({ x: border, y: border, width, height }, shadow),
  });
  let last = cutOut(id, geometry);

  const composite = await x11.extension<CompositeExtension>('composite');
  // The server then keeps an image of the whole window, also of what lies beyond the screen's edge.
  composite?.RedirectWindow(id, automatic);
  const drawMenus = composite && (await createMenuDrawing(x11, id, composite));

  async function find(): Promise<Cutout> {
    if (!composite) return cutOut(id, await x11.ask<Geometry>('GetGeometry', id));
    // There is a new image whenever the window gets another size or is shown again.
    const image = x11.newId();
    composite.NameWindowPixmap(id, image);
    const [current] = await Promise.all([
      x11.ask<Geometry>('GetGeometry', id),
      x11.ask('GetGeometry', image),
    ]);
    if (last.drawable !== id) x11.tell('FreePixmap', last.drawable);
    return cutOut(image, current, current.borderWidth);
  }

  return async () => {
    // A minimised window has no image, so the last one stays.
    last = await find().catch(() => last);
    return drawMenus ? drawMenus(last) : last;
  };
}

export function followSource(x11: X11Connection, target: CaptureTarget): Promise<CaptureSource> {
  return target.kind === 'monitor' ? followMonitor(x11, target.id) : followWindow(x11, target.id);
}
