/*
 * Lets callers change a tray icon at once although the item behind it is still being published.
 * Each change joins one chain of promises that first waits for the item, and a failed change is
 * logged without stopping those after it. Where no item could be published, changes do nothing.
 */
import type { Environment, ShellTray } from '../../index';
import { publishTrayItem, type TrayItem } from './trayItem';

/** Icons in the panel of the desktop. Without a panel for them they aren't shown. */
export function createTray(applicationName: string, env: Environment): ShellTray {
  return {
    create(imagePath) {
      // Wrapped in an object, a function that is added twice is called twice, and each
      // subscription ends by itself.
      const clickListeners = new Set<{ listener: () => void }>();
      const item = publishTrayItem(env, applicationName, () => {
        for (const { listener } of [...clickListeners]) listener();
      });

      // One change after the other, so that the last one stays.
      let changes: Promise<unknown> = item;
      const change = (act: (item: TrayItem) => void | Promise<void>) => {
        changes = changes
          .then(async () => {
            const published = await item;
            if (published) await act(published);
          })
          .catch((error) => console.error('[tray]', error));
      };
      change((published) => published.setImage(imagePath));

      return {
        setImage: (path) => change((published) => published.setImage(path)),
        setTooltip: (text) => change((published) => published.setTooltip(text)),
        setMenu: (items) => change((published) => published.setMenu(items)),
        onClick(listener) {
          const subscription = { listener };
          clickListeners.add(subscription);
          return () => {
            clickListeners.delete(subscription);
          };
        },
        // Doesn't wait for queued changes; without an item the answer is false.
        isShown: async () => (await (await item)?.isShown()) === true,
        destroy: () => change((published) => published.close()),
      };
    },
  };
}
