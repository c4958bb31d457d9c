/*
 * Gives the bar's menus a shared frame: a Radix popover above its button, with the rows inside a
 * scroll area. It holds no open state: the caller passes `open` and takes each wish to change it
 * through `onOpenChange`. The microphone, webcam and more menus fill this frame, while the
 * projects and sources popovers take only placement from `aboveBar`.
 */
import { Popover } from 'radix-ui';
import { type ReactElement, type ReactNode, useId } from 'react';
import { classNames } from '../../ui/classNames';
import { risingCard } from '../../ui/floating';
import { useHudInteraction } from '../../ui/launchBar/hudInteraction';
import { SteadyRows } from '../../ui/launchBar/SteadyRows';
import { ScrollArea } from '../../ui/ScrollArea';
import { walkRows } from '../../ui/walkRows';

/**
 * `as const` keeps `side` the literal 'top', which Radix's type asks for. Pressing outside or
 * Escape still closes the popover; only the closing by a focus change is prevented.
 */
export const aboveBar = {
  side: 'top',
  // Eight pixels clear of the bar, whose buttons lie 12 pixels inside it.
  sideOffset: 20,
  collisionPadding: 10,
  // A popover that closes gives the focus back to its button, which must not close the next one.
  onFocusOutside: (event: Event) => event.preventDefault(),
} as const;

interface LaunchPopoverProps {
  open: boolean;
  onOpenChange(open: boolean): void;
  /** The bar's button. */
  trigger: ReactElement;
  children: ReactNode;
  align?: 'start' | 'center' | 'end';
}

export function LaunchPopover({
  open,
  onOpenChange,
  trigger,
  children,
  align = 'center',
}: LaunchPopoverProps) {
  const { onMouseEnter } = useHudInteraction();
  // Names the popover after its button. With `asChild` the child's own props win, so a `trigger`
  // that brings its own `id` would leave `aria-labelledby` pointing at nothing.
  const triggerId = useId();
  return (
    <Popover.Root open={open} onOpenChange={onOpenChange}>
      <Popover.Trigger asChild id={triggerId}>
        {trigger}
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content
          {...aboveBar}
          aria-labelledby={triggerId}
          align={align}
          data-hud-interactive=""
          data-window-shape=""
          onMouseEnter={onMouseEnter}
          onKeyDown={walkRows}
          className={classNames(risingCard, 'flex w-75 flex-col')}
        >
          <ScrollArea
            showsBar
            viewportClassName="max-h-[var(--radix-popover-content-available-height)]"
          >
            <SteadyRows>{children}</SteadyRows>
          </ScrollArea>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
