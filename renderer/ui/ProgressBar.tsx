/*
 * Draws a bar that either fills up to a percentage or, while the progress is unknown, animates a
 * piece two fifths as wide as the track.
 */
import { classNames } from './classNames';

interface ProgressBarProps {
  /** Accessible name. */
  label: string;
  /** 0 to 100; null while the progress isn't known. */
  value: number | null;
  className?: string;
}

export function ProgressBar({ label, value, className }: ProgressBarProps) {
  // With null, `aria-valuenow` is left out, which tells screen readers that the progress is
  // indeterminate. With 42.6 they get 43, while the fill is 42.6% wide.
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={value === null ? undefined : Math.round(value)}
      className={classNames('h-1.5 overflow-hidden rounded-full bg-control-active', className)}
    >
      <div
        className={classNames(
          'h-full rounded-full bg-accent',
          value === null ? 'w-2/5 animate-sweep' : 'transition-[width] duration-300 ease-out',
        )}
        style={value === null ? undefined : { width: `${value}%` }}
      />
    </div>
  );
}
