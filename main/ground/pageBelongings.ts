import type { ShellWindow, Unsubscribe } from '../../shell';

/**
 * Calls the listener when the page was closed, has crashed or was reloaded, because such a page can't
 * end what it has begun.
 */
export function onPageGone(window: ShellWindow, listener: () => void): Unsubscribe {
  if (window.isDestroyed()) listener();
  const subscriptions = [
    window.on('closed', listener),
    window.page.on('crashed', listener),
    window.page.on('navigated', listener),
  ];
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
  };
}

/** What pages have begun and not ended yet. */
interface PageBelongings {
  add(owner: ShellWindow, id: string, onOwnerGone: (id: string) => Promise<unknown>): void;
  remove(id: string): void;
}

export function createPageBelongings(): PageBelongings {
  const subscriptions = new Map<string, Unsubscribe>();

  function remove(id: string) {
    subscriptions.get(id)?.();
    subscriptions.delete(id);
  }

  return {
    add(owner, id, onOwnerGone) {
      const end = () => {
        remove(id);
        onOwnerGone(id).catch(() => undefined);
      };
      subscriptions.set(id, onPageGone(owner, end));
    },
    remove,
  };
}
