import type { Unsubscribe } from '../../index';
import type { X11Connection } from './connection';

export interface Activation {
  /** The window of ours that it stays above. */
  parent: number | null;
  /** Nobody waits for it: who works in another program keeps the keys. */
  isUnexpected: boolean;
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
  const activeBefore = x11.getNumbers(x11.root, '_NET_ACTIVE_WINDOW').catch((): number[] => []);

  async function search(): Promise<void> {
    for (const window of await x11.getNumbers(x11.root, '_NET_CLIENT_LIST')) {
      if (known.has(window)) continue;
      known.add(window);
      const [owner] = await x11.getNumbers(window, '_NET_WM_PID').catch(() => []);
      if (owner !== pid) continue;
      stopListening();
      if (parent !== null) x11.setNumbers(window, 'WM_TRANSIENT_FOR', 'WINDOW', [parent]);
      const [active = 0] = await activeBefore;
      const isElsewhere = active !== 0 && active !== parent;
      x11.activate(isUnexpected && isElsewhere ? active : window);
    }
  }

  const stopListening = x11.onWindowEvent(x11.root, (event) => {
    const isList = event.name === 'PropertyNotify' && event.atom === x11.atom('_NET_CLIENT_LIST');
    if (isList) search().catch(() => {});
  });
  return stopListening;
}
