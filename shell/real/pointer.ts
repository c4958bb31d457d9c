import type { MouseButtonEvent, Point, ShellPointer, Unsubscribe } from '../index';
import type { X11Connection } from './x11/connection';

interface InputExtension {
  xi2: unknown;
  AllMasterDevices: number;
  XISelectEvents(window: number, masks: { deviceId: number; mask: string[] }): void;
}

interface FixesExtension {
  SelectCursorInput(window: number, mask: number): void;
}

const rawButtonPress = 15;
const rawMotion = 17;
const genericEvent = 35;
const displayCursor = 1;

type MouseListeners = Parameters<ShellPointer['watchMouse']>[0];

/** One hook for all listeners; loading it takes a while, so it waits for the first of them. */
function createMouseHook(): (listeners: MouseListeners) => Unsubscribe {
  const watchers = new Set<{ listeners: MouseListeners }>();
  let loaded: Promise<typeof import('uiohook-napi')> | null = null;
  let isRunning = false;

  function load() {
    return import('uiohook-napi').then((module) => {
      const { uIOhook } = module;
      const button = (type: MouseButtonEvent['type']) => {
        return ({ button: number, x, y }: { button: unknown; x: number; y: number }) => {
          for (const { listeners } of [...watchers]) {
            listeners.onButton({ type, button: Number(number), position: { x, y } });
          }
        };
      };
      uIOhook.on('mousedown', button('down'));
      uIOhook.on('mouseup', button('up'));
      uIOhook.on('mousemove', ({ x, y }) => {
        for (const { listeners } of [...watchers]) listeners.onMove?.({ x, y });
      });
      return module;
    });
  }

  async function update() {
    loaded ??= load();
    const { uIOhook } = await loaded;
    const isWanted = watchers.size > 0;
    if (isWanted === isRunning) return;
    isRunning = isWanted;
    if (isWanted) uIOhook.start();
    else uIOhook.stop();
  }

  return (listeners) => {
    const watcher = { listeners };
    watchers.add(watcher);
    update().catch((error: unknown) => {
      loaded = null;
      isRunning = false;
      listeners.onError?.(error instanceof Error ? error : new Error(String(error)));
    });
    return () => {
      if (watchers.delete(watcher)) update().catch(() => {});
    };
  };
}

/**
 * The position is kept up to date in the background, because the server answers only later: it is
 * asked again whenever the mouse has moved.
 */
export async function createPointer(x11: X11Connection, scale: number): Promise<ShellPointer> {
  const [input, fixes] = await Promise.all([
    x11.extension<InputExtension>('xinput'),
    x11.extension<FixesExtension>('fixes'),
  ]);
  let position: Point = { x: 0, y: 0 };
  let cursorName: string | null = null;
  let isAsking = false;
  let hasMoved = false;

  async function refresh(): Promise<void> {
    hasMoved = true;
    if (isAsking) return;
    isAsking = true;
    while (hasMoved) {
      hasMoved = false;
      const answer = await x11
        .ask<{ rootX: number; rootY: number }>('QueryPointer', x11.root)
        .catch(() => null);
      if (answer) position = { x: answer.rootX, y: answer.rootY };
    }
    isAsking = false;
  }

  if (input?.xi2) {
    // One selection holds for the whole connection; the presses are for `serveUnfocusable`.
    const mask = ['RawMotion', 'RawButtonPress'];
    input.XISelectEvents(x11.root, { deviceId: input.AllMasterDevices, mask });
  }
  fixes?.SelectCursorInput(x11.root, displayCursor);
  x11.onEvent((event) => {
    // Some devices, such as a remote desktop's, move the pointer without a word; a press tells.
    const isOfMouse = event.evtype === rawMotion || event.evtype === rawButtonPress;
    if (event.type === genericEvent && isOfMouse) void refresh();
    if (event.name === 'CursorNotify') {
      const atom = Number(event.cursorName);
      if (atom === 0) cursorName = null;
      else {
        x11.ask<string>('GetAtomName', atom).then(
          (name) => {
            cursorName = name;
          },
          () => {},
        );
      }
    }
  });
  await refresh();

  return {
    getPosition() {
      void refresh();
      return { x: Math.round(position.x / scale), y: Math.round(position.y / scale) };
    },
    watchMouse: createMouseHook(),
    getCursorName: () => cursorName,
  };
}
