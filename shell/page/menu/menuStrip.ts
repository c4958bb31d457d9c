/*
 * Draws a menu bar over the top of the page, inside a closed shadow root, and reports the item
 * that was picked. Constructing a `MenuStrip` shows it at once and focuses the first title. From
 * then on the focus tells which title or item the keys act on, and `#opened` tells whether a list
 * hangs below a title. An instance serves once: `close` takes it out of the page, gives the focus
 * back and calls `onClosed`, so showing the menu again needs a new one.
 */
import { describeAccelerator } from './accelerators';
import type { ChosenItem, PageMenuItem } from './pageMenu';

type Submenu = Extract<PageMenuItem, { type: 'submenu' }>;

/**
 * The popover has to let its content overflow, because the item lists hang below its edge and
 * would otherwise be cut off or scrolled.
 */
const style = `
  :host { all: initial; color-scheme: inherit; }
  [popover] {
    inset: 0 0 auto; width: 100%; box-sizing: border-box; margin: 0; padding: 4px 8px; border: 0;
    overflow: visible; font: 13px/20px system-ui, sans-serif; user-select: none;
    color: light-dark(#1d1e22, #f1f1f3); background: light-dark(#f6f6f8, #232428);
    border-bottom: 1px solid light-dark(#0002, #fff2); box-shadow: 0 4px 16px #0004;
  }
  .bar { display: flex; gap: 2px; }
  .menu { position: relative; }
  button {
    all: unset; box-sizing: border-box; padding: 3px 10px; border-radius: 6px; white-space: nowrap;
    cursor: default;
  }
  button:focus, button[aria-expanded='true'] { background: light-dark(#0001, #fff2); }
  .items {
    position: absolute; top: calc(100% + 6px); left: 0; padding: 5px; border-radius: 10px;
    background: light-dark(#fff, #2b2c31); border: 1px solid light-dark(#0002, #fff2);
    box-shadow: 0 16px 40px -8px #0008;
  }
  .items button { display: flex; justify-content: space-between; gap: 40px; width: 100%; }
  .items button:focus { background: #2563eb; color: #fff; }
  kbd { font: inherit; opacity: 0.6; }
  hr { border: 0; border-top: 1px solid light-dark(#0002, #fff2); margin: 5px 8px; }
`;

function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]> = {},
  ...children: Node[]
): HTMLElementTagNameMap[Tag] {
  const made = Object.assign(document.createElement(tag), properties);
  made.append(...children);
  return made;
}

/** The application's menu across the top of a window, for as long as it is needed. */
export class MenuStrip {
  readonly #host = document.createElement('div');
  readonly #root = this.#host.attachShadow({ mode: 'closed' });
  readonly #choose: (item: ChosenItem) => void;
  readonly #titles: HTMLButtonElement[];
  /**
   * Read before the constructor's body runs, when the focus hasn't moved to a title yet.
   */
  readonly #focusedBefore = document.activeElement;
  #opened: { title: HTMLButtonElement; items: HTMLElement } | null = null;

  constructor(
    menus: Submenu[],
    choose: (item: ChosenItem) => void,
    private readonly onClosed: () => void,
  ) {
    this.#choose = choose;
    this.#titles = menus.map((menu) => this.#createTitle(menu));
    const bar = element('div', { className: 'bar', role: 'menubar' });
    for (const title of this.#titles) bar.append(element('div', { className: 'menu' }, title));
    const strip = element('div', { popover: 'manual' }, bar);
    this.#root.append(element('style', { textContent: style }), strip);
    this.#root.addEventListener('keydown', (event) => this.#onKey(event as KeyboardEvent));
    document.documentElement.append(this.#host);
    // Showing a popover throws unless it is in the document, so the host is appended first.
    strip.showPopover();
    this.#titles[0]?.focus();
    addEventListener('pointerdown', this.#closeOutside, true);
    // `blur` doesn't bubble, so focus moving from one element to another isn't heard here, but the
    // window losing it is.
    addEventListener('blur', this.close);
  }

  readonly close = (): void => {
    // A second call ends here, so `onClosed` runs only once.
    if (!this.#host.isConnected) return;
    removeEventListener('pointerdown', this.#closeOutside, true);
    removeEventListener('blur', this.close);
    this.#host.remove();
    if (this.#focusedBefore instanceof HTMLElement) this.#focusedBefore.focus();
    this.onClosed();
  };

  readonly #closeOutside = (event: Event): void => {
    // Listeners outside the closed root don't see its elements in the path, but they do see the
    // host.
    if (!event.composedPath().includes(this.#host)) this.close();
  };

  #createTitle({ label, items }: Submenu): HTMLButtonElement {
    const title = element('button', { textContent: label, role: 'menuitem' });
    const open = () => this.#open(title, items);
    title.ariaHasPopup = 'menu';
    title.onclick = () => (this.#opened?.title === title ? this.#fold() : open());
    title.onpointerenter = () => {
      if (this.#opened && this.#opened.title !== title) open();
    };
    return title;
  }

  #open(title: HTMLButtonElement, items: PageMenuItem[]): void {
    // Folding comes first, since it moves the focus to the former title; the new list takes it
    // afterwards.
    this.#fold();
    const list = element('div', { className: 'items', role: 'menu' }, ...this.#createItems(items));
    title.ariaExpanded = 'true';
    title.after(list);
    this.#opened = { title, items: list };
    list.querySelector('button')?.focus();
  }

  #fold(): void {
    if (!this.#opened) return;
    const { title, items } = this.#opened;
    this.#opened = null;
    items.remove();
    title.ariaExpanded = 'false';
    title.focus();
  }

  #createItems(items: PageMenuItem[]): HTMLElement[] {
    return items.flatMap((item): HTMLElement[] => {
      if (item.type === 'separator') return [element('hr')];
      // Nested submenus are flattened in place and their labels dropped: A, a submenu of B and C,
      // then D become A, B, C, D.
      if (item.type === 'submenu') return this.#createItems(item.items);
      const keys = item.accelerator ? [this.#createKeys(item.accelerator)] : [];
      const label = element('span', { textContent: item.label });
      const button = element('button', { role: 'menuitem' }, label, ...keys);
      button.onpointerenter = () => button.focus();
      button.onclick = () => {
        // What has the focus then is what the item acts on.
        this.close();
        this.#choose(item);
      };
      return [button];
    });
  }

  #createKeys(accelerator: string): HTMLElement {
    return element('kbd', { textContent: describeAccelerator(accelerator) });
  }

  #onKey(event: KeyboardEvent): void {
    const opened = this.#opened;
    const inMenu = opened ? [...opened.items.querySelectorAll('button')] : [];
    const focused = this.#root.activeElement as HTMLButtonElement;
    // Wraps at both ends. Of three buttons, the last steps forward to (2 + 1) % 3 = 0, and the
    // first steps back to -1, which `at` takes as the last. An empty list gives undefined.
    const step = (buttons: HTMLButtonElement[], from: HTMLButtonElement, by: number) =>
      buttons.at((buttons.indexOf(from) + by) % buttons.length);
    const turn = (by: number) => {
      // With a list open the focus is on an item, which isn't among the titles, so the open title
      // is the starting point.
      const title = step(this.#titles, opened?.title ?? focused, by);
      title?.focus();
      if (opened) title?.click();
    };
    const actions: Record<string, () => void> = {
      ArrowLeft: () => turn(-1),
      ArrowRight: () => turn(1),
      ArrowDown: () => (opened ? step(inMenu, focused, 1)?.focus() : focused.click()),
      ArrowUp: () => (opened ? step(inMenu, focused, -1)?.focus() : focused.click()),
      Enter: () => focused.click(),
      ' ': () => focused.click(),
      Escape: () => (opened ? this.#fold() : this.close()),
      Tab: () => this.close(),
    };
    const action = actions[event.key];
    event.stopPropagation();
    // Applies to keys without an action too. `serveMenu` hears the key earlier but checks
    // `defaultPrevented` later, so accelerators don't fire while the strip has the focus. It also
    // keeps Enter from clicking a button twice.
    event.preventDefault();
    action?.();
  }
}
