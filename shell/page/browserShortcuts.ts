import { type Keystroke, readKey } from './readKey';

/** Pressed with Ctrl, these keys edit the text field that has the focus. */
const editingKeys = new Set([
  ...['a', 'c', 'v', 'x', 'y', 'z'],
  ...['arrowleft', 'arrowright', 'arrowup', 'arrowdown', 'home', 'end'],
  ...['backspace', 'delete', 'insert', 'enter'],
]);

/**
 * Whether the browser would do something of its own: print, save, open a tab, zoom, go back. With Escape
 * it ends the load of a page, which leaves half of one, or the old one.
 */
export function isBrowserShortcut(keystroke: Keystroke): boolean {
  const { ctrlKey, altKey, metaKey } = keystroke;
  const key = readKey(keystroke);
  if (key === 'escape' || /^f\d+$/.test(key) || key.startsWith('browser')) return true;
  // Both together write letters such as "@" on many keyboards.
  if (ctrlKey && altKey) return false;
  if (altKey) return true;
  return (ctrlKey || metaKey) && !editingKeys.has(key);
}

/**
 * Stops the browser from acting on a key whatever the page does with it. The page isn't to notice:
 * its controls look at `defaultPrevented` to learn whether one of them has used the key.
 */
function preventSilently(event: Event): void {
  event.preventDefault();
  let isPrevented = false;
  Object.defineProperties(event, {
    defaultPrevented: { get: () => isPrevented },
    preventDefault: {
      value: () => {
        isPrevented = true;
      },
    },
  });
}

export function keepBrowserShortcutsAway(): void {
  const capture = { capture: true, passive: false };
  addEventListener(
    'keydown',
    (event) => {
      if (isBrowserShortcut(event)) preventSilently(event);
    },
    capture,
  );
  // Ctrl and the wheel would zoom the whole page, and the next start would remember it.
  addEventListener(
    'wheel',
    (event) => {
      if (event.ctrlKey) preventSilently(event);
    },
    capture,
  );
}
