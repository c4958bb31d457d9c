import { createContext, type MouseEvent, useContext } from 'react';

/** Tells the launch bar that the pointer is over something of its own, so that it takes clicks. */
interface HudInteraction {
  onMouseEnter(): void;
  onMouseLeave(event: MouseEvent): void;
}

const nowhere: HudInteraction = { onMouseEnter() {}, onMouseLeave() {} };
const HudInteractionContext = createContext(nowhere);

export const HudInteractionProvider = HudInteractionContext;

/** Does nothing in a window that has no launch bar. */
export const useHudInteraction = () => useContext(HudInteractionContext);
