import { createContext, useContext } from 'react';

const HasTooltips = createContext(true);

/** Says whether the controls within may show their names in a window of the system's. */
export const TooltipsProvider = HasTooltips;

/** What a control has for its `title`. Its `aria-label` stays the same. */
export const useTooltip = (name: string) => (useContext(HasTooltips) ? name : undefined);
