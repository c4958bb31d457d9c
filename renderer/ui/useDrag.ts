import { useEffect, useRef } from 'react';
import { listenForEscape } from './listenForEscape';

interface Drag<Start> {
  start: Start;
  listening: AbortController;
}

/** What a drag of the pointer began with, for as long as it lasts. Escape takes the drag back. */
export function useDrag<Start>() {
  const dragRef = useRef<Drag<Start> | null>(null);
  const end = () => {
    dragRef.current?.listening.abort();
    dragRef.current = null;
  };
  // What is dragged can go before the pointer lets go of it.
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
