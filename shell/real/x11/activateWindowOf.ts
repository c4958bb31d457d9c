import type { Unsubscribe } from '../../index';
import type { X11Connection } from './connection';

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

/**
 * Brings the first window of another program to the front once it is there, and keeps it above one of
 * ours. Some desktops would leave it behind the active one, since it wasn't that program that the user
 * has clicked.
 */
export function activateWindowOf(
  x11: X11Connection,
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
      if (parent !== null) x11.setNumbers(window, 'WM_TRANSIENT_FOR', 'WINDOW', [parent]);
      const active = await activeBefore;
      const isElsewhere = active !== 0 && active !== parent;
      if (isUnexpected && isElsewhere) await leaveKeysWith(x11, active, window);
      else x11.activate(window);
    }
  }

  const stopListening = onDesktopChange(x11, '_NET_CLIENT_LIST', search);
  return stopListening;
}
