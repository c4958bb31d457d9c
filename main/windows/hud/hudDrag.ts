/*
 * Turns start, move and end messages into window positions, keeping the pointer at the spot where
 * it grabbed the window. Moves without a start, or without a change of position, do nothing.
 */
import type { Point, ShellWindow, Size } from '../../../shell';

export type DragPhase = 'start' | 'move' | 'end';

/** Moves the launch bar's window with the pointer that drags its page. */
export function createHudDrag(getHudWindow: () => ShellWindow | null) {
  let drag: { offset: Point; size: Size; last: Point } | null = null;

  return function handleHudDrag(phase: DragPhase, x: number, y: number) {
    const hud = getHudWindow();
    if (!hud) return;
    if (phase === 'start') {
      const bounds = hud.getBounds();
      drag = {
        offset: { x: x - bounds.x, y: y - bounds.y },
        size: { width: bounds.width, height: bounds.height },
        last: { x, y },
      };
    } else if (phase === 'end') drag = null;
    else if (drag && (drag.last.x !== x || drag.last.y !== y)) {
      drag.last = { x, y };
      // Grabbed at 100, 100, a window at 0, 40 has the offset 100, 60; a pointer at 130.4, 90 puts
      // it at 30, 30.
      hud.setBounds({
        x: Math.round(x - drag.offset.x),
        y: Math.round(y - drag.offset.y),
        ...drag.size,
      });
    }
  };
}
