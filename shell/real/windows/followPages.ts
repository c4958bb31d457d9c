import type { Point, ShellScreens, SolidPart } from '../../index';
import { moveInside } from '../../moveInside';
import { type DragPhase, layerChannels } from '../../page/layerChannels';
import type { Channels } from '../server/channels';
import type { Windows } from './windows';

/** Does for a page's window what the page's end of the layer asks for. */
export function followPages(
  channels: Channels,
  windows: Windows,
  screens: Pick<ShellScreens, 'nearestTo'>,
): void {
  channels.on(layerChannels.windowRefused, ({ id }, url) => {
    windows.get(id)?.page.refuseWindow(String(url));
  });

  channels.on(layerChannels.solidParts, ({ id }, parts) => {
    const window = windows.get(id);
    if (window?.options.transparent) window.setShape(parts as SolidPart[]);
  });

  /** Where in its window each pointer has taken hold. */
  const grips = new Map<number, Point>();
  channels.on(layerChannels.drag, (window, phase, screenX, screenY) => {
    const bounds = window.getBounds();
    const pointer = { x: Number(screenX), y: Number(screenY) };
    if ((phase as DragPhase) === 'start') {
      grips.set(window.id, { x: pointer.x - bounds.x, y: pointer.y - bounds.y });
    }
    const grip = grips.get(window.id);
    if (!grip) return;
    const place = { ...bounds, x: pointer.x - grip.x, y: pointer.y - grip.y };
    // What isn't seen of a transparent window is room for its menus.
    const needsRoom = windows.get(window.id)?.options.transparent;
    window.setBounds(needsRoom ? moveInside(place, screens.nearestTo(pointer).workArea) : place);
  });
}
