import type { Unsubscribe } from '../../index';
import { moveInside } from '../../moveInside';
import type { X11Connection } from './connection';
import { scaleRect, type X11Screens } from './screens';
import { findWindow } from './windowShadow';

export interface Activation {
  /** The window of ours that it stays above. */
  parent: number | null;
  /** Nobody waits for the new window: a user who works in another program keeps the keyboard. */
  isUnexpected: boolean;
}

/** How long some desktops take to give a new window the keyboard. */
const settleMs = 1000;

/** Calls the listener whenever this property of the desktop changes. */
function onDesktopChange(
  x11: X11Connection,
  property: '_NET_CLIENT_LIST' | '_NET_ACTIVE_WINDOW',
  listener: () => Promise<void>,
): Unsubscribe {
  return x11.onWindowEvent(x11.root, ({ name, atom }) => {
    if (name === 'PropertyNotify' && atom === x11.atom(property)) listener().catch(() => {});
  });
}

const findActive = async (x11: X11Connection) =>
  (await x11.getNumbers(x11.root, '_NET_ACTIVE_WINDOW'))[0] ?? 0;

/** Gives the keyboard back: the new window may have taken it already, or takes it in a moment. */
async function leaveKeysWith(x11: X11Connection, owner: number, newWindow: number): Promise<void> {
  const giveBack = async () => {
    if ((await findActive(x11)) !== newWindow) return;
    stopListening();
    x11.activate(owner);
  };
  const stopListening = onDesktopChange(x11, '_NET_ACTIVE_WINDOW', giveBack);
  setTimeout(stopListening, settleMs).unref();
  await giveBack();
}

/** Puts a window into the middle of another one, as far as it stays on the screen there. */
async function centre(x11: X11Connection, screens: X11Screens, window: number, parent: number) {
  const [own, around] = await Promise.all([findWindow(x11, window), findWindow(x11, parent)]);
  if (!own || !around) return;
  const { workArea, scaleFactor } = screens.matching(scaleRect(around, 1 / screens.scaleFactor));
  const middle = {
    ...own,
    x: Math.round(around.x + (around.width - own.width) / 2),
    y: Math.round(around.y + (around.height - own.height) / 2),
  };
  const { x, y } = moveInside(middle, scaleRect(workArea, scaleFactor));
  x11.tell('ConfigureWindow', window, { x, y });
}

/**
 * Brings the first window of another program to the front once it is there, and keeps it above one of
 * ours. Some desktops would leave it behind the active one, since it wasn't that program that the user
 * has clicked.
 */
export function activateWindowOf(
  x11: X11Connection,
  screens: X11Screens,
  pid: number,
  { parent, isUnexpected }: Activation,
): Unsubscribe {
  const known = new Set<number>();
  const activeBefore = findActive(x11).catch(() => 0);

  async function search() {
    for (const window of await x11.getNumbers(x11.root, '_NET_CLIENT_LIST')) {
      if (known.has(window)) continue;
      known.add(window);
      const [owner] = await x11.getNumbers(window, '_NET_WM_PID').catch(() => []);
      if (owner !== pid) continue;
      stopListening();
      const [belongsTo] = await x11.getNumbers(window, 'WM_TRANSIENT_FOR');
      if (parent !== null && belongsTo !== parent) {
        // Programs with GTK 4 can't tell to which window they belong, so they lie anywhere.
        x11.setNumbers(window, 'WM_TRANSIENT_FOR', 'WINDOW', [parent]);
        await centre(x11, screens, window, parent);
      }
      const active = await activeBefore;
      const isElsewhere = active !== 0 && active !== parent;
      if (isUnexpected && isElsewhere) await leaveKeysWith(x11, active, window);
      else x11.activate(window);
    }
  }

  const stopListening = onDesktopChange(x11, '_NET_CLIENT_LIST', search);
  return stopListening;
}
