import { Slider as Primitive } from 'radix-ui';
import { classNames } from './classNames';

export interface SliderFieldProps {
  /** Accessible name. */
  label: string;
  value: number;
  min?: number;
  max?: number;
  step?: number;
  /** Follows the pointer. */
  onChange(value: number): void;
  disabled?: boolean;
  className?: string;
  /** The value as shown; the number itself when left out. */
  formatValue?(value: number): string;
}

/** A setting with its name and value inside the bar that sets it: one line for each. */
export function SliderField({
  label,
  value,
  min = 0,
  max = 100,
  step = 1,
  onChange,
  formatValue = String,
  disabled,
  className,
}: SliderFieldProps) {
  return (
    <Primitive.Root
      value={[value]}
      min={min}
      max={max}
      step={step}
      disabled={disabled}
      onValueChange={([next]) => onChange(next!)}
      className={classNames(
        'group relative flex h-8 w-full touch-none items-center rounded-control bg-control outline-offset-2 outline-focus transition-colors hover:bg-control-hover has-focus-visible:outline-2 data-disabled:pointer-events-none data-disabled:opacity-45',
        className,
      )}
    >
      <Primitive.Track className="absolute inset-0 overflow-hidden rounded-control">
        {/* The line at its end leaves the letters free, as the handle does. */}
        <Primitive.Range className="absolute h-full bg-control-active after:absolute after:inset-y-0 after:right-0 after:w-px after:bg-[linear-gradient(currentColor_7px,transparent_7px_calc(100%-7px),currentColor_0)] after:text-ink/30" />
      </Primitive.Track>
      <Primitive.Thumb
        aria-label={label}
        aria-valuetext={formatValue(value) || undefined}
        // The handle is two short ticks, so that it hides no letter. It shows only while the slider
        // is used.
        className="block h-6 w-[3px] bg-[linear-gradient(currentColor_5px,transparent_5px_calc(100%-5px),currentColor_0)] text-accent-text opacity-0 outline-none transition-opacity group-hover:opacity-100 group-active:opacity-100 focus-visible:opacity-100"
      />
      <span className="pointer-events-none absolute inset-x-2.5 flex items-center justify-between gap-2 text-sm">
        <span className="truncate text-muted">{label}</span>
        <span className="shrink-0 font-medium text-ink tabular-nums">{formatValue(value)}</span>
      </span>
    </Primitive.Root>
  );
}
