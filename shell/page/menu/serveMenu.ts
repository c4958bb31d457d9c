import { layerChannels } from '../layerChannels';
import { matchesAccelerator } from './accelerators';
import { MenuStrip } from './menuStrip';
import type { ChosenItem, PageAction, PageMenuItem } from './pageMenu';

interface MenuConnection {
  request(channel: string, ...args: unknown[]): Promise<unknown>;
  post(channel: string, ...args: unknown[]): void;
  subscribe(channel: string, listener: () => void): () => void;
}

const zoomStep = 1.1;
const zoomLimits = { min: 0.5, max: 2 };

/** The browser's own zoom would hold for every window, and for the next start. */
function zoom(factor: number | null): void {
  const { style } = document.documentElement;
  const zoomed = factor === null ? 1 : (Number(style.zoom) || 1) * factor;
  const limited = Math.min(zoomLimits.max, Math.max(zoomLimits.min, zoomed));
  style.zoom = Math.abs(limited - 1) < 0.01 ? '' : String(limited);
  // For sizes that depend on the window's: their units don't know that the page is larger.
  style.setProperty('--page-zoom', style.zoom);
}

const pageActions: Record<PageAction, () => void> = {
  resetZoom: () => zoom(null),
  zoomIn: () => zoom(zoomStep),
  zoomOut: () => zoom(1 / zoomStep),
  togglefullscreen() {
    if (document.fullscreenElement) void document.exitFullscreen();
    else void document.documentElement.requestFullscreen();
  },
};

function listItems(items: PageMenuItem[]): ChosenItem[] {
  return items.flatMap((item) => {
    if (item.type === 'submenu') return listItems(item.items);
    return item.type === 'item' ? [item] : [];
  });
}

/** What a held key does again and again. */
const repeatedActions: readonly unknown[] = ['zoomIn', 'zoomOut'] satisfies PageAction[];

/** Lets a window answer to the application's menu: by its keys, and by a strip that Alt shows. */
export async function serveMenu({ request, post, subscribe }: MenuConnection): Promise<void> {
  let menus: PageMenuItem[] = [];
  let strip: MenuStrip | null = null;
  /** Alt was pressed, and nothing since. */
  let isAltAlone = false;

  const choose = (item: ChosenItem) => {
    if (item.action) pageActions[item.action]();
    else post(layerChannels.menuChosen, item.path);
  };

  const toggleStrip = () => {
    if (strip) strip.close();
    else {
      const submenus = menus.filter((menu) => menu.type === 'submenu');
      strip = new MenuStrip(submenus, choose, () => {
        strip = null;
      });
    }
  };

  async function load(): Promise<boolean> {
    const current = (await request(layerChannels.menu)) as PageMenuItem[] | null;
    menus = current ?? [];
    return current !== null;
  }

  if (!(await load())) return;
  subscribe(layerChannels.menuChanged, () => void load());
  addEventListener(
    'keydown',
    (event) => {
      isAltAlone = event.key === 'Alt' && !event.ctrlKey && !event.shiftKey && !event.metaKey;
      const item = listItems(menus).find(
        ({ accelerator, isEditing }) =>
          accelerator && !isEditing && matchesAccelerator(accelerator, event),
      );
      if (!item || (event.repeat && !repeatedActions.includes(item.action))) return;
      // The page's own listeners come first, so the menu waits until they have had the key.
      setTimeout(() => event.defaultPrevented || choose(item));
    },
    true,
  );
  addEventListener(
    'keyup',
    ({ key }) => {
      if (key === 'Alt' && isAltAlone && menus.length > 0) toggleStrip();
      isAltAlone = false;
    },
    true,
  );
  addEventListener('pointerdown', () => {
    isAltAlone = false;
  });
}
