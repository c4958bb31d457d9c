/*
 * Renders a native button styled by variant and size, with a spinner in place of its icon while it
 * is busy. Being busy also disables it, yet the greyed look is kept for buttons that are disabled
 * and not busy.
 */
import type { ComponentProps, ReactNode } from 'react';
import { classNames } from './classNames';
import { Spinner } from './Spinner';

const variants = {
  /** The one thing to do here. */
  primary:
    'bg-accent text-accent-ink shadow-button hover:not-disabled:bg-accent-hover active:not-disabled:bg-accent aria-busy:opacity-45',
  secondary:
    'bg-control text-ink hover:not-disabled:bg-control-hover active:not-disabled:bg-control-active',
  ghost:
    'text-muted hover:not-disabled:bg-control-hover hover:not-disabled:text-ink active:not-disabled:bg-control-active',
  danger: 'bg-danger-soft text-danger hover:not-disabled:bg-danger/25',
};

const sizes = {
  sm: 'h-7 gap-1.5 px-2.5 text-sm',
  md: 'h-8 gap-2 px-3 text-base',
  lg: 'h-10 gap-2 px-4 text-base',
};

/**
 * The names allowed for `variant` and `size` come from the two tables, so a new entry there is
 * accepted here at once.
 */
interface ButtonProps extends ComponentProps<'button'> {
  variant?: keyof typeof variants;
  size?: keyof typeof sizes;
  icon?: ReactNode;
  /** Shows that its work is under way; it can't be pressed meanwhile. */
  busy?: boolean;
}

export function Button({
  variant = 'secondary',
  size = 'md',
  icon,
  busy = false,
  disabled,
  className,
  children,
  ...rest
}: ButtonProps) {
  // `rest` is spread last, so a caller can replace `type`, for example with "submit". `disabled`
  // and `className` are taken out beforehand, because they are combined with the button's own
  // values and would otherwise overwrite them.
  return (
    <button
      type="button"
      disabled={disabled || busy}
      aria-busy={busy || undefined}
      className={classNames(
        'inline-flex shrink-0 items-center justify-center rounded-control font-medium whitespace-nowrap [&>svg]:shrink-0 transition-[background-color,color,transform] active:not-disabled:scale-[0.98] disabled:not-aria-busy:bg-control disabled:not-aria-busy:text-ink/45 disabled:not-aria-busy:shadow-none',
        variants[variant],
        sizes[size],
        className,
      )}
      {...rest}
    >
      {busy ? <Spinner size={14} /> : icon}
      {children}
    </button>
  );
}
