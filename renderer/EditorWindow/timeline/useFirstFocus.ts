import { useEffect, useRef } from 'react';
import { isTextField } from '../document/textFields';
import type { Timeline } from './createTimeline';

/**
 * After a document was opened, the keys act on the timeline at once. It is there only when the
 * recording's length is known: whoever has opened a menu or gone to a button by then stays there.
 */
export function useFirstFocus(timeline: Timeline, isEmpty: boolean): void {
  const hasChosenPlace = useRef(false);
  useEffect(() => {
    const { activeElement, body } = document;
    if (!isEmpty) {
      const isElsewhere =
        isTextField(activeElement) ||
        activeElement?.closest('[data-modal]') ||
        hasChosenPlace.current;
      if (!isElsewhere || activeElement === body) timeline.controls.focus();
      return;
    }
    hasChosenPlace.current = false;
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    const choose = () => {
      hasChosenPlace.current = true;
    };
    addEventListener('pointerdown', choose, options);
    addEventListener('keydown', ({ key }) => key === 'Tab' && choose(), options);
    return () => listening.abort();
  }, [timeline, isEmpty]);
}
