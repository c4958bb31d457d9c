import type { Rect, Size } from '../../../index';
import { eventMask, type X11Connection } from '../../x11/connection';
import { readScreens } from '../../x11/screens';
import { readShadow, withoutShadow } from '../../x11/windowShadow';
import type { CaptureTarget } from '../filter/captureView';

/** A part of something that the X server draws on. */
export interface Cutout {
  drawable: number;
  depth: number;
  place: Rect;
}

/** Where the wanted screen or window is at this moment; null while it isn't there. */
export type CaptureSource = () => Cutout | null;

async function followMonitor(x11: X11Connection, displayId: number): Promise<CaptureSource> {
  const screens = await readScreens(x11);
  return () => {
    const monitor = screens.monitors().find(({ display }) => display.id === displayId);
    return monitor ? { drawable: x11.root, depth: x11.rootDepth, place: monitor.place } : null;
  };
}

async function followWindow(x11: X11Connection, id: number): Promise<CaptureSource> {
  x11.selectEvents(id, eventMask.structureNotify | eventMask.propertyChange);
  const geometry = await x11.ask<Size & { depth: number }>('GetGeometry', id);
  let shadow = await readShadow(x11, id);
  const { depth } = geometry;
  let size: Size = geometry;
  x11.onWindowEvent(id, async (event) => {
    if (event.name === 'ConfigureNotify') {
      size = { width: Number(event.width), height: Number(event.height) };
    }
    const isShadow = event.atom === x11.atom('_GTK_FRAME_EXTENTS');
    if (event.name === 'PropertyNotify' && isShadow) shadow = await readShadow(x11, id);
  });
  return () => ({
    drawable: id,
    depth,
    place: withoutShadow({ x: 0, y: 0, width: size.width, height: size.height }, shadow),
  });
}

export function followSource(x11: X11Connection, target: CaptureTarget): Promise<CaptureSource> {
  return target.kind === 'monitor' ? followMonitor(x11, target.id) : followWindow(x11, target.id);
}
