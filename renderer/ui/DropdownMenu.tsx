/*
 * Shows a menu in a floating card beside the button that opens it, built on the Radix primitives.
 * Radix handles opening, placing and the arrow keys; this code adds the looks and the parts of a
 * row. `MenuItem` needs the context of the surrounding menu, so it can't be rendered outside one.
 */
import { CheckIcon } from '@phosphor-icons/react';
import { DropdownMenu as Primitive } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';
import { classNames } from './classNames';
import { floatingCard, leaveFocusToOthers, menuRow } from './floating';
import { Keys } from './Keys';

interface DropdownMenuProps {
  /** One button that takes a ref and the usual attributes. */
  trigger: ReactElement;
  /** `MenuItem`s. */
  children: ReactNode;
  /**
   * Left out, Radix keeps the state itself. Once it is given, the menu opens and closes only as
   * the caller updates it from `onOpenChange`.
   */
  open?: boolean;
  onOpenChange?(open: boolean): void;
  side?: 'top' | 'right' | 'bottom' | 'left';
  align?: 'start' | 'center' | 'end';
  /**
   * Goes to the floating card, not to the trigger.
   */
  className?: string;
}

export function DropdownMenu({
  trigger,
  children,
  open,
  onOpenChange,
  side = 'bottom',
  align = 'start',
  className,
}: DropdownMenuProps) {
  return (
    // Not modal: the page behind it would be hidden from screen readers, but not from the keys.
    <Primitive.Root open={open} onOpenChange={onOpenChange} modal={false}>
      <Primitive.Trigger asChild>{trigger}</Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          side={side}
          align={align}
          sideOffset={6}
          collisionPadding={8}
          onCloseAutoFocus={leaveFocusToOthers}
          className={classNames(floatingCard, 'min-w-44 p-1', className)}
        >
          {children}
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  );
}

interface MenuItemProps {
  children: ReactNode;
  /**
   * Runs for a click as well as for the keyboard; Radix then closes the menu.
   */
  onSelect(): void;
  icon?: ReactNode;
  /**
   * Only displayed. The key itself has to be handled elsewhere.
   */
  shortcut?: string;
  /** Marks the chosen one of several. */
  selected?: boolean;
  danger?: boolean;
  disabled?: boolean;
}

export function MenuItem({
  children,
  onSelect,
  icon,
  shortcut,
  selected,
  danger,
  disabled,
}: MenuItemProps) {
  // A dangerous item's icon isn't muted, so that it takes on the red of the row.
  return (
    <Primitive.Item
      onSelect={onSelect}
      disabled={disabled}
      className={classNames(menuRow, danger && 'text-danger data-highlighted:bg-danger-soft')}
    >
      {icon && <span className={classNames('shrink-0', !danger && 'text-muted')}>{icon}</span>}
      <span className="grow truncate">{children}</span>
      {shortcut && <Keys>{shortcut}</Keys>}
      {selected && <CheckIcon size={14} weight="bold" className="text-accent-text" />}
    </Primitive.Item>
  );
}
