import { layerChannels } from '../../page/layerChannels';
import type { Channels } from '../server/channels';
import type { X11Connection } from '../x11/connection';
import type { Windows } from './windows';

const genericEvent = 35;
const rawButtonPress = 15;
/** X11 tells of a turned wheel as of pressed buttons. */
const wheelButtons = [4, 5, 6, 7];

/** Tells the pages of windows that can't have the focus that a mouse button is down somewhere. */
export function announcePresses(x11: X11Connection, channels: Channels, windows: Windows): void {
  x11.onEvent(({ type, evtype, detail }) => {
    if (type !== genericEvent || evtype !== rawButtonPress) return;
    if (wheelButtons.includes(Number(detail))) return;
    for (const window of windows.all()) {
      if (window.options.focusable === false && window.isVisible()) {
        channels.send(window, layerChannels.mousePressed);
      }
    }
  });
}
