import { createContext, useContext } from 'react';

const HasTooltips = createContext(true);

/**
 * Switches the tooltips of all controls inside on or off. The system shows each tooltip in a window
 * of its own, which can get into a recording.
 */
export const TooltipsProvider = HasTooltips;

/** The `title` of a control: its name, or undefined while tooltips are off. */
export const useTooltip = (name: string) => (useContext(HasTooltips) ? name : undefined);
