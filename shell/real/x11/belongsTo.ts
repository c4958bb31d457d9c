import type { X11Connection } from './connection';

const viewable = 2;

/** Some window managers put another window between a program's own and its frame. */
const frameDepth = 2;

interface Attributes {
  mapState: number;
  overrideRedirect: number;
}

export const listChildren = async (x11: X11Connection, window: number) =>
  (await x11.ask<{ children: number[] }>('QueryTree', window)).children;

/** The child of the root that holds a window: its frame, or the window itself. */
export async function findTopLevel(x11: X11Connection, window: number): Promise<number> {
  const { parent } = await x11.ask<{ parent: number }>('QueryTree', window);
  return parent === x11.root || parent === 0 ? window : findTopLevel(x11, parent);
}

/** The window of a program within the frame that the window manager gave it; the given one when it has none. */
async function findFramed(x11: X11Connection, topLevel: number): Promise<number> {
  let level = [topLevel];
  for (let depth = 0; depth <= frameDepth; depth += 1) {
    // Parts of a window can vanish at any time.
    const states = level.map((id) => x11.getNumbers(id, 'WM_STATE').catch(() => []));
    const managed = (await Promise.all(states)).findIndex(({ length }) => length > 0);
    if (managed >= 0) return level[managed]!;
    const trees = level.map((id) => listChildren(x11, id).catch(() => []));
    level = (await Promise.all(trees)).flat();
  }
  return topLevel;
}

/** The window that has opened another one; null for one that stands for itself. */
async function findOpener(x11: X11Connection, window: number): Promise<number | null> {
  const readAttributes = (id: number) => x11.ask<Attributes>('GetWindowAttributes', id);
  const [[named = 0], [active = 0], { overrideRedirect }] = await Promise.all([
    x11.getNumbers(window, 'WM_TRANSIENT_FOR'),
    x11.getNumbers(x11.root, '_NET_ACTIVE_WINDOW'),
    readAttributes(window),
  ]);
  // Some name the whole desktop, or a window that is never shown.
  const isNamed =
    named !== x11.root &&
    (await readAttributes(named).then(
      ({ mapState }) => mapState === viewable,
      () => false,
    ));
  if (isNamed) return named;
  // Half of all programs don't tell whose menu it is. Only the window that the user works in opens any.
  return overrideRedirect && x11.haveSameMaker(window, active) ? active : null;
}

/**
 * Whether a child of the root is the frame of a program's window, or was opened by that window: its
 * menus, their menus, its dialogs and hints.
 */
export async function belongsTo(
  x11: X11Connection,
  topLevel: number,
  owner: number,
): Promise<boolean> {
  const passed = new Set<number>();
  let window: number | null = await findFramed(x11, topLevel);
  while (window !== null && !passed.has(window)) {
    if (window === owner) return true;
    passed.add(window);
    window = await findOpener(x11, window);
  }
  return false;
}
