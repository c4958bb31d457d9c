import type { PointerEvent, RefObject } from 'react';
import { useDrag } from './useDrag';

/**
 * Handlers for an element that is dragged within a box. `drag` computes the new value from the
 * value at the beginning and the distance since then, in fractions of the box.
 */
export function useBoxDrag<Value>(
  boxRef: RefObject<HTMLElement | null>,
  value: Value,
  change: (value: Value) => void,
) {
  const { begin, getStart, end } = useDrag<{ value: Value; x: number; y: number }>();

  const readPosition = ({ clientX, clientY }: PointerEvent) => {
    const { left, top, width, height } = boxRef.current!.getBoundingClientRect();
    return width && height ? { x: (clientX - left) / width, y: (clientY - top) / height } : null;
  };
  return (drag: (value: Value, dx: number, dy: number) => Value) => ({
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const position = readPosition(event);
      if (event.button !== 0 || !position) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      begin({ value, ...position }, () => change(value));
    },
    onPointerMove(event: PointerEvent) {
      const start = getStart();
      const position = start && readPosition(event);
      if (position) change(drag(start.value, position.x - start.x, position.y - start.y));
    },
    onLostPointerCapture: end,
  });
}
