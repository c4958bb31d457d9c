/*
 * Renders a square button that holds only an icon, wrapped in a tooltip. One `label` serves as
 * both tooltip and accessible name, since the icon alone tells a screen reader nothing.
 */
import type { ComponentProps, ReactNode } from 'react';
import { classNames } from './classNames';
import { Tooltip } from './Tooltip';

const sizes = {
  sm: 'size-7 rounded-control',
  md: 'size-8 rounded-control',
  lg: 'size-10 rounded-tile',
};

/**
 * `title` is ruled out because the browser would show it as a second tooltip.
 */
interface IconButtonProps extends Omit<ComponentProps<'button'>, 'title'> {
  /** Its accessible name and its tooltip. */
  label: string;
  icon: ReactNode;
  size?: keyof typeof sizes;
  /** Stays lit, like a switch that is on. */
  active?: boolean;
  /** Keys that do the same, shown in the tooltip. */
  shortcut?: string;
  tooltipSide?: 'top' | 'right' | 'bottom' | 'left';
}

export function IconButton({
  label,
  icon,
  size = 'md',
  active,
  shortcut,
  tooltipSide,
  className,
  ...rest
}: IconButtonProps) {
  // With `active` left out there is no `aria-pressed`, so it is a plain button; `false` makes it a
  // switch that is off. While not active, it also looks lit when `aria-expanded` is true, as on
  // the trigger of an open menu.
  return (
    <Tooltip label={label} shortcut={shortcut} side={tooltipSide}>
      <button
        type="button"
        aria-label={label}
        aria-pressed={active}
        className={classNames(
          'inline-flex shrink-0 items-center justify-center transition-[background-color,color,transform] active:not-disabled:scale-95 disabled:opacity-40',
          active
            ? 'bg-accent-soft text-accent-text'
            : 'text-muted hover:not-disabled:bg-control-hover hover:not-disabled:text-ink aria-expanded:bg-control-hover aria-expanded:text-ink',
          sizes[size],
          className,
        )}
        {...rest}
      >
        {icon}
      </button>
    </Tooltip>
  );
}
