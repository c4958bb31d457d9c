import type { Unsubscribe } from '../../index';
import { layerChannels } from '../../page/layerChannels';
import type { Channels } from '../server/channels';
import type { X11Connection, XEvent } from '../x11/connection';
import type { Window } from './window';
import type { Windows } from './windows';

const genericEvent = 35;
const rawButtonPress = 15;
/** X11 reports a turned wheel as presses of these buttons. */
const wheelButtons = [4, 5, 6, 7];

const keyPress = 2;
const escapeSymbol = 0xff1b;
const firstKey = 8;
const keyCount = 248;
const capsLock = 2;
const numLock = 16;
/**
 * Escape is taken over in each state of the two locks. With another modifier it may belong to the window
 * manager, and X11 would then refuse to hand the key over at all.
 */
const locks = [0, capsLock, numLock, capsLock + numLock];
const doNotFreeze = 1;

/** Whether a window can be in use without the focus, which also holds for one that a click focuses. */
const standsAside = ({ options, isVisible }: Window) =>
  options.focusable !== undefined && options.focusable !== true && isVisible();

/**
 * Tells the pages of windows that can be used without the focus what they would learn by it: that a mouse
 * button is pressed elsewhere, and Escape while one of their menus is open.
 */
export function serveUnfocusable(
  x11: X11Connection,
  scaleFactor: number,
  channels: Channels,
  windows: Windows,
): { setMenuOpen(window: Window, isOpen: boolean): void } {
  async function announcePress() {
    const waiting = windows.all().filter(standsAside);
    if (waiting.length === 0) return;
    const { rootX, rootY } = await x11.ask<{ rootX: number; rootY: number }>(
      'QueryPointer',
      x11.root,
    );
    const place = { x: rootX / scaleFactor, y: rootY / scaleFactor };
    for (const window of waiting) {
      if (!window.isSolidAt(place)) channels.send(window, layerChannels.pressedElsewhere);
    }
  }

  /** Windows with an open menu, each with the way to stop watching it. */
  const withMenu = new Map<Window, Unsubscribe>();
  let escapeKey: Promise<number> | undefined;

  async function findEscape(): Promise<number> {
    const symbols = await x11.ask<number[][]>('GetKeyboardMapping', firstKey, keyCount);
    return firstKey + symbols.findIndex((row) => row[0] === escapeSymbol);
  }

  /** Takes Escape away from the program that has the focus, which it isn't meant for. */
  async function holdEscape() {
    escapeKey ??= findEscape();
    const key = await escapeKey;
    const { root } = x11;
    for (const lock of locks) {
      if (withMenu.size === 0) x11.tell('UngrabKey', root, key, lock);
      else x11.tell('GrabKey', root, 0, lock, key, doNotFreeze, doNotFreeze);
    }
  }

  x11.onEvent((event: XEvent) => {
    const isPress = event.type === genericEvent && event.evtype === rawButtonPress;
    if (isPress && !wheelButtons.includes(Number(event.detail))) announcePress().catch(() => {});
    // On the whole screen no other key is held.
    if (event.type !== keyPress || event.wid !== x11.root) return;
    for (const window of withMenu.keys()) channels.send(window, layerChannels.escapePressed);
  });

  function setMenuOpen(window: Window, isOpen: boolean) {
    const isHeard = isOpen && standsAside(window);
    if (isHeard === withMenu.has(window)) return;
    if (isHeard) {
      const endings = (['hide', 'closed'] as const).map((end) =>
        window.on(end, () => setMenuOpen(window, false)),
      );
      withMenu.set(window, () => {
        for (const end of endings) end();
      });
    } else {
      withMenu.get(window)?.();
      withMenu.delete(window);
    }
    holdEscape().catch(() => {});
  }
  return { setMenuOpen };
}
