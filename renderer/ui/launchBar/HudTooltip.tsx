import type { ComponentProps } from 'react';
import { Tooltip } from '../Tooltip';

/** Stands clear of the bar, and leaves Escape to the messages over it. */
export const HudTooltip = (props: ComponentProps<typeof Tooltip>) => (
  <Tooltip sideOffset={18} ignoresFocus {...props} />
);
