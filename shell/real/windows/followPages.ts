import type { Point, ShellScreens } from '../../index';
import { moveInside } from '../../moveInside';
import { type DragPhase, layerChannels } from '../../page/layerChannels';
import type { WindowShape } from '../../page/windowShape';
import type { Channels } from '../server/channels';
import type { Window } from './window';
import type { Windows } from './windows';

/** Does for a page's window what the page's end of the layer asks for. */
export function followPages(
  channels: Channels,
  windows: Windows,
  screens: Pick<ShellScreens, 'nearestTo'>,
  setMenuOpen: (window: Window, isOpen: boolean) => void = () => {},
): void {
  channels.on(layerChannels.windowRefused, ({ id }, url) => {
    windows.get(id)?.page.refuseWindow(String(url));
  });

  channels.on(layerChannels.shape, ({ id }, shape) => {
    const window = windows.get(id);
    if (!window?.options.transparent) return;
    const { parts, hasOpenMenu } = shape as WindowShape;
    window.setShape(parts);
    setMenuOpen(window, hasOpenMenu);
  });

  channels.on(layerChannels.ground, ({ id }, color) => {
    windows.get(id)?.setGround(String(color));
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
    // The invisible part of a transparent window is room for its menus.
    const needsRoom = windows.get(window.id)?.options.transparent;
    window.setBounds(needsRoom ? moveInside(place, screens.nearestTo(pointer).workArea) : place);
  });
}
