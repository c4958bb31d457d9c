import { Tooltip as Primitive } from 'radix-ui';
import { type AriaAttributes, cloneElement, type ReactElement } from 'react';
import { Keys } from './Keys';

interface TooltipProps {
  label: string;
  shortcut?: string;
  side?: 'top' | 'right' | 'bottom' | 'left';
  sideOffset?: number;
  /** For a tooltip that comes only under the pointer: an open one takes the Escape key. */
  ignoresFocus?: boolean;
  /** One element that takes a ref and the usual attributes. */
  children: ReactElement<AriaAttributes>;
}

/** Needs a `TooltipProvider` above it. */
export function Tooltip({
  label,
  shortcut,
  side = 'top',
  sideOffset = 6,
  ignoresFocus,
  children,
}: TooltipProps) {
  return (
    <Primitive.Root>
      <Primitive.Trigger asChild onFocus={(event) => ignoresFocus && event.preventDefault()}>
        {/* The tooltip shows the element's name. As the element's description, the name would
            be read out twice. */}
        {cloneElement(children, { 'aria-describedby': undefined })}
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          aria-hidden
          data-window-shape=""
          side={side}
          sideOffset={sideOffset}
          collisionPadding={8}
          className="pointer-events-none z-60 flex max-w-72 items-center gap-2 rounded-control bg-raised px-2.5 py-1.5 text-sm text-ink shadow-popover data-[state=delayed-open]:animate-pop-in"
        >
          {label}
          {shortcut && <Keys>{shortcut}</Keys>}
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  );
}

export const TooltipProvider = Primitive.Provider;
