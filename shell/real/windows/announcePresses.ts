import { layerChannels } from '../../page/layerChannels';
import type { Channels } from '../server/channels';
import type { X11Connection } from '../x11/connection';
import type { Windows } from './windows';

const genericEvent = 35;
const rawButtonPress = 15;

/** Tells the pages of windows that can't have the focus that a mouse button is down somewhere. */
export function announcePresses(x11: X11Connection, channels: Channels, windows: Windows): void {
  x11.onEvent(({ type, evtype }) => {
    if (type !== genericEvent || evtype !== rawButtonPress) return;
    for (const window of windows.all()) {
      if (window.options.focusable === false && window.isVisible()) {
        channels.send(window, layerChannels.mousePressed);
      }
    }
  });
}
