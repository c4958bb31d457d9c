/*
 * Plays the application menu and the tray in memory, so that a test can act as the user. A menu
 * and a tray icon each keep the item list they were given last, and both hand their `choose` to
 * the one function below, which walks down the labels and runs the item it ends at.
 */
import type { MenuItem, ShellMenu, ShellTray, TrayIcon, Unsubscribe } from '../index';

/** Chooses the item that the labels lead to, such as 'File', 'Save Project…'. */
function choose(items: MenuItem[], [label, ...rest]: string[]): void {
  // Separators have no label and are passed over. Among equal labels the first one wins.
  const item = items.find((entry) => 'label' in entry && entry.label === label);
  // Labels must lead to an item: 'File' alone steps into the submenu with no label left and throws
  // "No menu item 'undefined'". A role throws too, even when its label matches.
  if (item?.type === 'submenu') choose(item.items, rest);
  else if (item?.type === 'item') item.run();
  else throw new Error(`No menu item '${label}'`);
}

export class FakeMenu implements ShellMenu {
  menus: MenuItem[] = [];

  setApplicationMenu(menus: MenuItem[]) {
    this.menus = menus;
  }

  choose(...labels: string[]) {
    choose(this.menus, labels);
  }
}

export class FakeTrayIcon implements TrayIcon {
  tooltip = '';
  menu: MenuItem[] = [];
  isDestroyed = false;
  /** False on a desktop without a panel for it. */
  hasPanel = true;
  readonly #listeners = new Set<() => void>();

  constructor(public image: string) {}

  setImage(imagePath: string) {
    this.image = imagePath;
  }

  setTooltip(text: string) {
    this.tooltip = text;
  }

  setMenu(items: MenuItem[]) {
    this.menu = items;
  }

  onClick(listener: () => void): Unsubscribe {
    // The wrapper gives each subscription its own identity, so a function added twice is called
    // twice and each unsubscribe removes just its own entry.
    const own = () => listener();
    this.#listeners.add(own);
    return () => this.#listeners.delete(own);
  }

  async isShown() {
    return this.hasPanel;
  }

  destroy() {
    this.isDestroyed = true;
  }

  click() {
    for (const listener of [...this.#listeners]) listener();
  }

  choose(...labels: string[]) {
    choose(this.menu, labels);
  }
}

export class FakeTray implements ShellTray {
  readonly icons: FakeTrayIcon[] = [];

  create(imagePath: string) {
    const icon = new FakeTrayIcon(imagePath);
    this.icons.push(icon);
    return icon;
  }
}
