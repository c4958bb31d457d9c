import type { ScreenSource, ShellCapture, Size } from '../../index';
import type { X11Connection } from '../x11/connection';
import type { Monitor } from '../x11/screens';
import { decodeTitle } from './decodeTitle';
import { ThumbnailTaker, toPngUrl } from './thumbnails';

type Options = Parameters<ShellCapture['listSources']>[0];

const iconSize = 32;

/** Task bars, docks and the desktop itself are windows too. */
const kindsNotListed = ['_NET_WM_WINDOW_TYPE_DESKTOP', '_NET_WM_WINDOW_TYPE_DOCK'];

async function listScreens(monitors: Monitor[], taker: ThumbnailTaker | null, options: Options) {
  return Promise.all(
    monitors.map(async ({ display, place }, index): Promise<ScreenSource> => {
      const size = options.thumbnailSize;
      return {
        id: `screen:${display.id}:0`,
        name: `Screen ${index + 1}`,
        displayId: String(display.id),
        thumbnail: size && taker ? await taker.takeScreen(place, size) : null,
        appIcon: null,
      };
    }),
  );
}

async function readTitle(x11: X11Connection, window: number): Promise<string> {
  const title = await x11.getProperty(window, '_NET_WM_NAME');
  if (title.length > 0) return title.toString('utf8');
  return decodeTitle(await x11.getProperty(window, 'WM_NAME'));
}

/** A window offers its icon in several sizes, each as width, height and that many colours. */
function pickIcon(numbers: number[]): { size: Size; colours: number[] } | null {
  const icons: { size: Size; colours: number[] }[] = [];
  for (let next = 0; next + 2 < numbers.length; ) {
    const [width, height] = [numbers[next]!, numbers[next + 1]!];
    const colours = numbers.slice(next + 2, next + 2 + width * height);
    if (colours.length === 0 || colours.length < width * height) break;
    icons.push({ size: { width, height }, colours });
    next += 2 + colours.length;
  }
  icons.sort((one, other) => one.size.width - other.size.width);
  return icons.find(({ size }) => size.width >= iconSize) ?? icons.at(-1) ?? null;
}

async function readIcon(x11: X11Connection, window: number): Promise<string | null> {
  const icon = pickIcon(await x11.getNumbers(window, '_NET_WM_ICON'));
  if (!icon) return null;
  const pixels = Buffer.alloc(icon.colours.length * 4);
  for (const [index, colour] of icon.colours.entries()) {
    // Alpha, red, green, blue become red, green, blue, alpha.
    pixels.writeUInt32BE(((colour << 8) | (colour >>> 24)) >>> 0, index * 4);
  }
  return toPngUrl(pixels, icon.size, { width: iconSize, height: iconSize });
}

async function listWindows(x11: X11Connection, taker: ThumbnailTaker | null, options: Options) {
  const hiddenKinds = await Promise.all(
    kindsNotListed.map((name) => x11.ask<number>('InternAtom', false, name)),
  );
  const describe = async (window: number) => {
    const kinds = await x11.getNumbers(window, '_NET_WM_WINDOW_TYPE');
    if (kinds.some((kind) => hiddenKinds.includes(kind))) return null;
    const appIcon = options.appIcons ? await readIcon(x11, window) : null;
    return { window, name: await readTitle(x11, window), appIcon };
  };
  const described = await Promise.all(
    (await x11.getNumbers(x11.root, '_NET_CLIENT_LIST')).map((window) =>
      // The window may have closed since it was listed.
      describe(window).catch(() => null),
    ),
  );
  const windows = described.filter((window) => window !== null);
  const size = options.thumbnailSize;
  const thumbnails =
    size && taker
      ? await taker.takeWindows(
          windows.map(({ window }) => window),
          size,
        )
      : [];
  return windows.map(({ window, name, appIcon }, index): ScreenSource => {
    const thumbnail = thumbnails[index] ?? null;
    return { id: `window:${window}:0`, name, displayId: '', thumbnail, appIcon };
  });
}

/** Everything that can be captured, screens first. */
export async function listSources(
  x11: X11Connection,
  monitors: Monitor[],
  options: Options,
): Promise<ScreenSource[]> {
  const taker = options.thumbnailSize ? await ThumbnailTaker.create(x11) : null;
  const [screens, windows] = await Promise.all([
    options.types.includes('screen') ? listScreens(monitors, taker, options) : [],
    options.types.includes('window') ? listWindows(x11, taker, options) : [],
  ]);
  return [...screens, ...windows];
}
