/*
 * Provides the icon button of the launch bar, with its tooltip, and a thin line to set buttons
 * apart. The button's `label` serves both as tooltip and as accessible name, so the icon needs no
 * text.
 */
import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../classNames';
import { HudTooltip } from './HudTooltip';

interface HudButtonProps extends ComponentProps<'button'> {
  /** Its accessible name and its tooltip. */
  label: string;
  icon: ReactNode;
  /**
   * Changes the colours only; no ARIA state is derived from it.
   */
  active?: boolean;
}

/**
 * `rest` comes last, so a caller can replace `type` or `aria-label`, while `className` is merged
 * with the button's own classes.
 */
export function HudButton({ label, icon, active, className, children, ...rest }: HudButtonProps) {
  return (
    <HudTooltip label={label}>
      <button
        type="button"
        aria-label={label}
        className={classNames(
          'flex h-10 min-w-10 shrink-0 items-center justify-center gap-1 rounded-panel px-2.5 transition-[background-color,color,transform] active:not-disabled:scale-95 aria-expanded:bg-control-hover',
          active
            ? 'text-accent-text hover:not-disabled:bg-accent-soft'
            : 'text-muted hover:not-disabled:bg-control-hover hover:not-disabled:text-ink',
          className,
        )}
        {...rest}
      >
        {icon}
        {children}
      </button>
    </HudTooltip>
  );
}

export function HudSeparator() {
  return <span aria-hidden="true" className="mx-1 h-6 w-px shrink-0 bg-line-strong" />;
}
