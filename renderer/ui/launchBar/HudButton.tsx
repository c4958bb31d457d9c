import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../classNames';
import { useTooltip } from './tooltips';

interface HudButtonProps extends ComponentProps<'button'> {
  /**
   * Its accessible name, also shown as the system's tooltip: a tooltip of the page would be cut off
   * at the window's edge.
   */
  label: string;
  icon: ReactNode;
  active?: boolean;
}

export function HudButton({ label, icon, active, className, children, ...rest }: HudButtonProps) {
  return (
    <button
      type="button"
      title={useTooltip(label)}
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
  );
}

export function HudSeparator() {
  return <span aria-hidden="true" className="mx-1 h-6 w-px shrink-0 bg-line-strong" />;
}
