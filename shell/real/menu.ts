/*
 * Keeps the application's menus, describes them to pages and carries out what is chosen there. A
 * page gets plain data in which each item has a path of indexes; it sends the path back, and
 * `find` follows it to the item whose code then runs in this process. Roles are filled in from one
 * table, which both the description and the choice consult.
 */
import type { MenuItem, MenuRole, ShellMenu } from '../index';
import { layerChannels } from '../page/layerChannels';
import type { PageAction, PageMenuItem } from '../page/menu/pageMenu';
import type { Channels } from './server/channels';
import type { EditingKeys } from './windows/page';
import type { Window } from './windows/window';
import type { Windows } from './windows/windows';

interface Role {
  label: string;
  accelerator?: string;
  /** The keys that do the same in any text, and the browser's name for it. */
  editing?: EditingKeys;
  /**
   * Named in the description for the page; nothing is run for it at this end.
   */
  action?: PageAction;
  run?(window: Window): void;
}

/** The standard items that mean something here; the others belong to macOS or to developers. */
function createRoles(quit: () => void): Partial<Record<MenuRole, Role>> {
  const editing = (label: string, accelerator: string, command: string): Role => {
    // Works for accelerators that end in a single character: 'CmdOrCtrl+Shift+Z' gives the key 'z'
    // with `isShifted` true.
    const key = accelerator.at(-1)!.toLowerCase();
    return {
      label,
      accelerator,
      editing: { key, isShifted: accelerator.includes('Shift'), command },
    };
  };
  return {
    quit: { label: 'Quit', run: quit },
    undo: editing('Undo', 'CmdOrCtrl+Z', 'undo'),
    redo: editing('Redo', 'CmdOrCtrl+Shift+Z', 'redo'),
    cut: editing('Cut', 'CmdOrCtrl+X', 'cut'),
    copy: editing('Copy', 'CmdOrCtrl+C', 'copy'),
    paste: editing('Paste', 'CmdOrCtrl+V', 'paste'),
    selectAll: editing('Select All', 'CmdOrCtrl+A', 'selectAll'),
    resetZoom: { label: 'Actual Size', accelerator: 'CmdOrCtrl+0', action: 'resetZoom' },
    zoomIn: { label: 'Zoom In', accelerator: 'CmdOrCtrl+Plus', action: 'zoomIn' },
    zoomOut: { label: 'Zoom Out', accelerator: 'CmdOrCtrl+-', action: 'zoomOut' },
    togglefullscreen: {
      label: 'Toggle Full Screen',
      accelerator: 'F11',
      action: 'togglefullscreen',
    },
    minimize: { label: 'Minimize', run: (window) => window.minimize() },
    close: { label: 'Close', accelerator: 'CmdOrCtrl+W', run: (window) => window.close() },
  };
}

/** Separators only between items. */
function tidy(items: PageMenuItem[]): PageMenuItem[] {
  // Looks at the neighbours in the list as it came in. From separator, A, separator, separator, B,
  // separator remain A, separator, B: the first has nothing before it, the second is followed by
  // another, and the last by nothing.
  return items.filter(({ type }, index) => {
    if (type !== 'separator') return true;
    const next = items[index + 1];
    return index > 0 && next !== undefined && next.type !== 'separator';
  });
}

/** The application's menu, which windows with a menu strip draw and answer to. */
export function createMenu(channels: Channels, windows: Windows, quit: () => void): ShellMenu {
  const roles = createRoles(quit);
  let menus: MenuItem[] = [];

  function describe(items: MenuItem[], path: number[] = []): PageMenuItem[] {
    const described = items.flatMap((item, index): PageMenuItem[] => {
      // The index counts in the full list, before roles are left out and separators tidied away,
      // so the path still fits `menus`. The second item of the third menu has the path [2, 1].
      const place = [...path, index];
      if (item.type === 'separator') return [item];
      if (item.type === 'submenu') {
        return [{ type: 'submenu', label: item.label, items: describe(item.items, place) }];
      }
      if (item.type === 'item') {
        const { label, accelerator } = item;
        return [{ type: 'item', label, accelerator, path: place }];
      }
      const role = roles[item.role];
      // A role that the table lacks vanishes from the menu, and `tidy` then sees to separators
      // left side by side.
      if (!role) return [];
      const { action, editing } = role;
      const label = item.label ?? role.label;
      const accelerator = item.accelerator ?? role.accelerator;
      const isEditing = editing !== undefined;
      return [{ type: 'item', label, accelerator, isEditing, action, path: place }];
    });
    return tidy(described);
  }

  function find(path: number[]): MenuItem | undefined {
    // For [2, 1], `last` is 1 and `parents` is [2]: the walk goes to the items of `menus[2]` and
    // takes number 1 there.
    const [last, ...parents] = path.toReversed();
    const items = parents.toReversed().reduce<MenuItem[]>((list, index) => {
      const parent = list[index];
      // A path that leads through anything but a submenu goes on in an empty list and so finds
      // nothing.
      return parent?.type === 'submenu' ? parent.items : [];
    }, menus);
    // An empty path ends at index -1, which is undefined as well.
    return items[last ?? -1];
  }

  const findWindow = ({ id }: { id: number }) => {
    const window = windows.get(id);
    // A window without a menu strip counts as unknown: it is told null and its choices are
    // ignored.
    return window?.options.menuStrip ? window : undefined;
  };

  channels.handle(layerChannels.menu, (sender) => (findWindow(sender) ? describe(menus) : null));
  channels.on(layerChannels.menuChosen, (sender, path) => {
    const window = findWindow(sender);
    const item = find(path as number[]);
    if (!window || !item) return;
    if (item.type === 'item') item.run();
    if (item.type !== 'role') return;
    const role = roles[item.role];
    // Editing roles are pressed as keys in the page, the others run on the window. A role with
    // only an `action`, such as zooming, does nothing here.
    if (role?.editing) window.page.pressEditingKeys(role.editing);
    else role?.run?.(window);
  });

  return {
    setApplicationMenu(newMenus) {
      menus = newMenus;
      // The event carries no menus; a page gets the new ones by asking over `layerChannels.menu`.
      channels.broadcast(layerChannels.menuChanged);
    },
  };
}
