/*
 * Plays the desktop's panel against a tray on a private message bus, started anew for each test.
 * The test's own connection offers a watcher that notes which names register, then calls the
 * tray's item and menu the way a panel would. Since the tray works in the background, the test
 * polls wherever it can't await the result itself.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createBroker, type DBusBroker, defineInterface, type MessageBus } from 'dbus-native';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openSessionBus } from './sessionBus';
import { createTray } from './tray';

let folder: string;
let broker: DBusBroker;
let env: { DBUS_SESSION_BUS_ADDRESS: string };
let panel: MessageBus;
let registered: string[];

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tray-'));
  broker = createBroker();
  env = await new Promise((resolve) => {
    broker.listen((_error, address) => resolve({ DBUS_SESSION_BUS_ADDRESS: address }));
  });
  panel = (await openSessionBus(env))!;
  registered = [];
  // The object is in place before the test takes the watcher's name, so a registration that
  // reaches the name finds its handler.
  await panel.export(
    '/StatusNotifierWatcher',
    defineInterface({
      name: 'org.kde.StatusNotifierWatcher',
      methods: {
        RegisterStatusNotifierItem: {
          in: { service: 's' },
          handler: ({ service }: { service: string }) => {
            registered.push(service);
          },
        },
      },
    }),
  );
});

afterEach(async () => {
  await panel.close();
  await new Promise<void>((resolve) => broker.close(resolve));
  await rm(folder, { recursive: true, force: true });
});

async function call<T>(
  path: string,
  iface: string,
  member: string,
  signature = '',
  ...body: unknown[]
) {
  // Works only once an item has registered, since its name is where the call goes.
  const destination = registered.at(-1);
  return panel.invoke<T>({ destination, path, interface: iface, member, signature, body });
}

test('a panel that starts later still gets the icon, its menu and the clicks', async () => {
  const stop = vi.fn();
  const open = vi.fn();
  const imagePath = join(folder, 'icon.png');
  // Four different channel values make a wrong byte order visible.
  const background = { r: 1, g: 2, b: 3, alpha: 1 };
  await sharp({ create: { width: 8, height: 8, channels: 4, background } }).toFile(imagePath);
  const icon = createTray('Recorder', env).create(imagePath);
  icon.onClick(open);
  icon.setTooltip('Recording: Screen 1');
  icon.setMenu([
    { type: 'item', label: 'Show_Controls', run: open },
    { type: 'separator' },
    { type: 'submenu', label: 'More', items: [{ type: 'item', label: 'Stop', run: stop }] },
  ]);

  await panel.ownName('org.kde.StatusNotifierWatcher');
  await vi.waitFor(() => expect(registered).toHaveLength(1));

  const item = 'org.kde.StatusNotifierItem';
  // What it was told before it was published follows in order.
  const properties = await vi.waitFor(async () => {
    // The item registers before the queued changes reach it, so early answers can still have the
    // title "Recorder". The image is queued ahead of the tooltip, so an answer with this title has
    // its pixmaps too.
    const answer = await call<Record<string, unknown>>(
      '/StatusNotifierItem',
      'org.freedesktop.DBus.Properties',
      'GetAll',
      's',
      item,
    );
    expect(answer).toMatchObject({ Title: 'Recording: Screen 1', Menu: '/MenuBar' });
    return answer;
  });
  const [[width, , pixels]] = properties.IconPixmap as [[number, number, Buffer]];
  // The first pixmap is the 22 pixel one, and its first pixel has alpha 255 ahead of red 1, green
  // 2 and blue 3.
  expect([width, ...pixels.subarray(0, 4)]).toEqual([22, 255, 1, 2, 3]);

  const menu = 'com.canonical.dbusmenu';
  // Asks from the root, 0, with depth -1 for the whole tree.
  const [, [, , children]] = await call<[number, [number, object, [number, object, unknown[]][]]]>(
    '/MenuBar',
    menu,
    'GetLayout',
    'iias',
    0,
    -1,
    [],
  );
  expect(children.map(([, shown]) => shown)).toEqual([
    { label: 'Show__Controls' },
    { type: 'separator' },
    { label: 'More', 'children-display': 'submenu' },
  ]);
  // Numbered in reading order, the entries are 1, 2 and 3 with "Stop" inside the third, so this is
  // 4.
  const [[stopId]] = children[2]![2] as [[number]];
  await call('/MenuBar', menu, 'Event', 'isvu', stopId, 'clicked', ['s', ''], 0);
  expect(stop).toHaveBeenCalledOnce();
  await call('/StatusNotifierItem', item, 'Activate', 'ii', 0, 0);
  // The menu's first item shares this listener but was never chosen, so the one call comes from
  // the icon.
  expect(open).toHaveBeenCalledOnce();

  icon.destroy();
  await vi.waitFor(async () => expect(await panel.listNames()).not.toContain(registered[0]));
});
