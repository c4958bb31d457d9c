/*
 * Shows a card of any content beside the button that opens it, built on Radix's popover. The card
 * is rendered through a portal, so the trigger's ancestors can't clip it. The helpers from
 * `floating` decide where the focus goes on closing and which presses outside leave the card open.
 */
import { Popover as Primitive } from 'radix-ui';
import { type ReactElement, type ReactNode, useId } from 'react';
import { classNames } from './classNames';
import { floatingCard, leaveFocusToOthers, stayOpenForNotices } from './floating';

interface PopoverProps {
  /** One button that takes a ref and the usual attributes. */
  trigger: ReactElement;
  children: ReactNode;
  /** Left out, the popover keeps its own state. */
  open?: boolean;
  onOpenChange?(open: boolean): void;
  side?: 'top' | 'right' | 'bottom' | 'left';
  align?: 'start' | 'center' | 'end';
  /** Classes of the card, whose padding is 12 px. */
  className?: string;
}

export function Popover({
  trigger,
  children,
  open,
  onOpenChange,
  side = 'bottom',
  align = 'center',
  className,
}: PopoverProps) {
  // Ties the card to its trigger, whose text becomes the card's accessible name. A trigger that
  // brings its own `id` would win over this one when Radix merges the attributes, and the card
  // would then point to nothing.
  const triggerId = useId();
  return (
    <Primitive.Root open={open} onOpenChange={onOpenChange}>
      <Primitive.Trigger asChild id={triggerId}>
        {trigger}
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          aria-labelledby={triggerId}
          side={side}
          align={align}
          sideOffset={8}
          collisionPadding={10}
          onCloseAutoFocus={leaveFocusToOthers}
          onInteractOutside={stayOpenForNotices}
          className={classNames(floatingCard, 'p-3', className)}
        >
          {children}
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  );
}
