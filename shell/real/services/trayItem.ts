/*
 * Publishes one icon on a bus connection of its own and keeps it registered with the desktop's
 * watcher. Title, image and tooltip live in variables that the bus properties read on demand; a
 * setter changes the variable and then emits a signal, so that a panel can ask again. Menu entries
 * are kept by the tray menu, exported on the same connection. Closing that connection withdraws
 * everything.
 */
import type { MessageBus } from 'dbus-native';
import type { Environment, MenuItem } from '../../index';
import { openSessionBus } from './sessionBus';
import { createTrayMenu, menuPath } from './trayMenu';

const watcher = 'org.kde.StatusNotifierWatcher';
/** The name that panels know an item by; the last number tells several of one program apart. */
const itemName = `org.kde.StatusNotifierItem-${process.pid}-1`;
/** Panels scale, but small icons look better when they have their size. */
const iconSizes = [22, 44];

type Pixmap = [width: number, height: number, argb: Buffer];

export interface TrayItem {
  setImage(imagePath: string): Promise<void>;
  setTooltip(text: string): void;
  setMenu(items: MenuItem[]): void;
  isShown(): Promise<boolean>;
  close(): Promise<void>;
}

async function readPixmaps(imagePath: string): Promise<Pixmap[]> {
  const { default: sharp } = await import('sharp');
  return Promise.all(
    iconSizes.map(async (size): Promise<Pixmap> => {
      const pixels = await sharp(imagePath)
        .resize(size, size, { fit: 'contain', background: { r: 0, g: 0, b: 0, alpha: 0 } })
        .ensureAlpha()
        .raw()
        .toBuffer();
      // Alpha is saved first because the shift overwrites it: 1, 2, 3, 255 becomes 1, 1, 2, 3 and
      // then 255, 1, 2, 3.
      for (let index = 0; index < pixels.length; index += 4) {
        // Red, green, blue, alpha become alpha, red, green, blue.
        const alpha = pixels[index + 3]!;
        pixels.copyWithin(index + 1, index, index + 3);
        pixels[index] = alpha;
      }
      return [size, size, pixels];
    }),
  );
}

/** Registers the item with every panel that appears while the program runs. */
async function keepRegistered(bus: MessageBus): Promise<void> {
  const register = () =>
    bus
      .invoke({
        destination: watcher,
        path: '/StatusNotifierWatcher',
        interface: watcher,
        member: 'RegisterStatusNotifierItem',
        signature: 's',
        body: [itemName],
      })
      // Without a panel there is no place for the icon, which is no failure.
      .catch(() => {});
  // The body holds the name, its old owner and its new one. The new owner is empty when a panel
  // goes away, and then there is nobody to register with.
  bus.connection.on('message', ({ member, body }) => {
    const [name, , newOwner] = (body ?? []) as string[];
    if (member === 'NameOwnerChanged' && name === watcher && newOwner) register();
  });
  // The bus passes on this signal only to those who ask for it. Asking before the first
  // registration means that a panel starting in between isn't missed.
  await bus.watch(
    `type='signal',interface='org.freedesktop.DBus',member='NameOwnerChanged',arg0='${watcher}'`,
  );
  // The name has to be ours before a panel hears of it, or its calls back would find no one.
  await bus.ownName(itemName);
  // Reaches a panel that was already running, for which no change of owner will be told.
  await register();
}

/** Offers an icon with a menu to the desktop's panel; null where there is no message bus. */
export async function publishTrayItem(
  env: Environment,
  id: string,
  onClick: () => void,
): Promise<TrayItem | null> {
  const bus = await openSessionBus(env);
  if (!bus) return null;
  const dbus = await import('dbus-native');
  const menu = createTrayMenu(dbus);
  let pixmaps: Pixmap[] = [];
  // Until a tooltip is set, the id serves as title and tooltip.
  let tooltip = id;

  const read = (type: string, get: () => unknown) => ({ type, access: 'read' as const, get });
  const point = { x: 'i', y: 'i' };
  const item = dbus.defineInterface({
    name: 'org.kde.StatusNotifierItem',
    properties: {
      Category: read('s', () => 'ApplicationStatus'),
      Id: read('s', () => id),
      Title: read('s', () => tooltip),
      Status: read('s', () => 'Active'),
      WindowId: read('i', () => 0),
      IconName: read('s', () => ''),
      IconPixmap: read('a(iiay)', () => pixmaps),
      ToolTip: read('(sa(iiay)ss)', () => ['', [], tooltip, '']),
      ItemIsMenu: read('b', () => false),
      Menu: read('o', () => menuPath),
    },
    methods: {
      Activate: { in: point, handler: () => onClick() },
      SecondaryActivate: { in: point, handler: () => onClick() },
      ContextMenu: { in: point, handler: () => {} },
      Scroll: { in: { delta: 'i', orientation: 's' }, handler: () => {} },
    },
    signals: { NewTitle: {}, NewIcon: {}, NewToolTip: {} },
  });
  // Menu and item are both exported before registering, as a panel may read them as soon as it
  // learns the name.
  await bus.export(menuPath, menu.definition);
  await bus.export('/StatusNotifierItem', item);
  await keepRegistered(bus);

  return {
    async setImage(imagePath) {
      // Replaced only when both sizes are read, so an unreadable image leaves the old icon and
      // sends no signal.
      pixmaps = await readPixmaps(imagePath);
      item.emit.NewIcon!();
    },
    setTooltip(text) {
      tooltip = text;
      item.emit.NewTitle!();
      item.emit.NewToolTip!();
    },
    setMenu: menu.setItems,
    async isShown() {
      try {
        return await bus.invoke<boolean>({
          destination: watcher,
          path: '/StatusNotifierWatcher',
          interface: 'org.freedesktop.DBus.Properties',
          member: 'Get',
          signature: 'ss',
          body: [watcher, 'IsStatusNotifierHostRegistered'],
        });
      } catch {
        // Without a watcher the call fails, which means that the icon isn't shown.
        return false;
      }
    },
    close: () => bus.close(),
  };
}
