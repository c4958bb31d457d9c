import { X11Connection } from '../../shell/real/x11/connection';

const colors = 24;
const boxesOfColor = 400;
const stepPixels = 7;

/** Any fixed sequence does, as long as it looks like the contents of a screen. */
function createDice(seed = 1) {
  let state = seed;
  return (sides: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % sides;
  };
}

/**
 * Fills the screen with small coloured boxes that all move, sixty times a second. The X server does
 * the work, so that it hardly costs anything beside what is measured.
 */
export async function showMovingPicture(display: string): Promise<() => void> {
  const x11 = await X11Connection.open(display);
  const { width, height } = x11.rootSize;
  const [picture, window, pen] = [x11.newId(), x11.newId(), x11.newId()];
  x11.tell('CreatePixmap', picture, x11.root, 24, width, height * 2);
  x11.tell('CreateGC', pen, x11.root, {});
  const roll = createDice();
  for (let color = 0; color < colors; color += 1) {
    x11.tell('ChangeGC', pen, { foreground: roll(0xffffff) });
    const boxes = Array.from({ length: boxesOfColor }, () => {
      const [left, top, boxWidth, boxHeight] = [
        roll(width),
        roll(height),
        4 + roll(90),
        2 + roll(24),
      ];
      return [left, top, boxWidth, boxHeight, left, top + height, boxWidth, boxHeight];
    });
    x11.tell('PolyFillRectangle', picture, pen, boxes.flat());
  }
  // The window manager leaves such a window alone.
  x11.tell('CreateWindow', window, x11.root, 0, 0, width, height, 0, 0, 0, 0, {
    overrideRedirect: true,
  });
  x11.tell('MapWindow', window);
  x11.tell('LowerWindow', window);

  const startedAt = performance.now();
  const timer = setInterval(() => {
    const frame = Math.floor(((performance.now() - startedAt) * 60) / 1000);
    const top = (frame * stepPixels) % height;
    x11.tell('CopyArea', picture, window, pen, 0, top, 0, 0, width, height);
  }, 1000 / 60);
  return () => {
    clearInterval(timer);
    x11.close();
  };
}
