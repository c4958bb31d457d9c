import type { Environment, Point, ShellPointer, Size } from '../index';
import { answer, type X11Connection } from './x11/connection';
import { createCursorFinder, toStyleName } from './x11/cursorTheme';
import { watchMouse } from './x11/watchMouse';

interface InputExtension {
  xi2: unknown;
  AllMasterDevices: number;
  XISelectEvents(window: number, masks: { deviceId: number; mask: string[] }): void;
}

interface CursorImage extends Size {
  cursorName: string;
  cursorImage: Uint8Array;
}

interface FixesExtension {
  SelectCursorInput(window: number, mask: number): void;
  GetCursorImageAndName(
    callback: (error: Error | null | undefined, image: CursorImage) => unknown,
  ): void;
}

const rawButtonPress = 15;
const rawMotion = 17;
const genericEvent = 35;
const displayCursor = 1;

/**
 * The position is kept up to date in the background, because the server answers only later: it is
 * asked again whenever the mouse has moved.
 */
export async function createPointer(
  x11: X11Connection,
  scale: number,
  env: Environment,
): Promise<ShellPointer> {
  const [input, fixes] = await Promise.all([
    x11.extension<InputExtension>('xinput'),
    x11.extension<FixesExtension>('fixes'),
  ]);
  let position: Point = { x: 0, y: 0 };
  const findCursor = createCursorFinder(env);
  let cursorName: string | null = null;
  /** Only while somebody asks, each new cursor is looked at. */
  let isCursorNew = true;
  let readings = 0;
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

  async function readCursor(): Promise<void> {
    isCursorNew = false;
    if (!fixes) return;
    readings += 1;
    const reading = readings;
    const image = await answer<CursorImage>((done) => fixes.GetCursorImageAndName(done));
    const name = image.cursorName
      ? toStyleName(image.cursorName)
      : await findCursor(image, image.cursorImage);
    // Reading the themes takes a moment, and another one may be shown by then.
    if (reading === readings) cursorName = name;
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
    if (event.name === 'CursorNotify') isCursorNew = true;
  });
  await refresh();

  return {
    getPosition() {
      void refresh();
      return { x: Math.round(position.x / scale), y: Math.round(position.y / scale) };
    },
    watchMouse: (listeners) => watchMouse(x11, env.DISPLAY!, listeners),
    getCursorName() {
      if (isCursorNew) readCursor().catch(() => {});
      return cursorName;
    },
  };
}
