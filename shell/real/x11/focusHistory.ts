import type { X11Connection } from './connection';

const rememberedCount = 10;

/** Remembers which windows had the keyboard, so that a window can give it back to the one before. */
export interface FocusHistory {
  /** Does nothing unless the window has the keyboard. */
  giveBack(window: number): Promise<void>;
}

export function followFocus(x11: X11Connection): FocusHistory {
  /** The latest first. */
  let active: number[] = [];
  x11.onEvent(async (event) => {
    if (event.name !== 'PropertyNotify' || event.wid !== x11.root) return;
    if (event.atom !== x11.atom('_NET_ACTIVE_WINDOW')) return;
    const [now = 0] = await x11.getNumbers(x11.root, '_NET_ACTIVE_WINDOW').catch(() => []);
    if (now !== 0) active = [now, ...active.filter((id) => id !== now)].slice(0, rememberedCount);
  });
  return {
    async giveBack(window) {
      if (active[0] !== window) return;
      const shown = await x11.getNumbers(x11.root, '_NET_CLIENT_LIST').catch((): number[] => []);
      const before = active.find((id) => id !== window && shown.includes(id));
      if (before !== undefined) x11.activate(before);
    },
  };
}
