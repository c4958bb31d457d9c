import type { KeyboardEvent } from 'react';

const directions: Record<string, readonly [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};
const STEP = 0.01;
const LARGE_STEP = 0.05;

/** Lets the arrow keys do what dragging does: a hundredth with each press, and more with Shift. */
export function moveByKeys(move: (dx: number, dy: number) => void) {
  return (event: KeyboardEvent) => {
    const direction = directions[event.key];
    if (!direction) return;
    event.preventDefault();
    event.stopPropagation();
    const step = event.shiftKey ? LARGE_STEP : STEP;
    move(direction[0] * step, direction[1] * step);
  };
}
