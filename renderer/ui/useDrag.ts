import { useEffect, useRef } from 'react';
import { listenForEscape } from './listenForEscape';

interface Drag<Start> {
  start: Start;
  listening: AbortController;
}

/** Remembers what a drag of the pointer began with, until the drag ends. Escape undoes the drag. */
export function useDrag<Start>() {
  const dragRef = useRef<Drag<Start> | null>(null);
  const end = () => {
    dragRef.current?.listening.abort();
    dragRef.current = null;
  };
  // The component can disappear during a drag.
  useEffect(() => () => dragRef.current?.listening.abort(), []);
  return {
    begin(start: Start, takeBack: () => void) {
      end();
      const listening = new AbortController();
      dragRef.current = { start, listening };
      const cancel = () => {
        end();
        takeBack();
      };
      listenForEscape(cancel, listening.signal);
    },
    getStart: () => dragRef.current?.start ?? null,
    end,
  };
}
