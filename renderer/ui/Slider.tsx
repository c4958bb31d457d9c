/*
 * Puts a single number on Radix's slider, which works with a list of values, one for each handle.
 * The number goes in as a list of one, and the first entry is taken out again for both callbacks.
 * The caller holds the value, so the handle moves only if `onChange` leads to a new `value`.
 */
import { Slider as Primitive } from 'radix-ui';
import { classNames } from './classNames';

export interface SliderProps {
  /** Accessible name. */
  label: string;
  value: number;
  min?: number;
  max?: number;
  step?: number;
  /** Follows the pointer. */
  onChange(value: number): void;
  /** The pointer has let go, or a key was pressed. */
  onCommit?(value: number): void;
  disabled?: boolean;
  className?: string;
}

export function Slider({
  label,
  value,
  min = 0,
  max = 100,
  step = 1,
  onChange,
  onCommit,
  disabled,
  className,
}: SliderProps) {
  // The list has exactly one entry, so `next` is there and the `!` holds. `onCommit` suits work
  // too costly for each step of a drag, such as saving.
  return (
    <Primitive.Root
      value={[value]}
      min={min}
      max={max}
      step={step}
      disabled={disabled}
      onValueChange={([next]) => onChange(next!)}
      onValueCommit={([next]) => onCommit?.(next!)}
      className={classNames(
        'group relative flex h-5 w-full touch-none items-center data-disabled:opacity-45',
        className,
      )}
    >
      <Primitive.Track className="relative h-1 grow overflow-hidden rounded-full bg-control-active">
        <Primitive.Range className="absolute h-full rounded-full bg-accent" />
      </Primitive.Track>
      <Primitive.Thumb
        aria-label={label}
        className="block size-3.5 rounded-full bg-white shadow-[0_0_0_0.5px_oklch(0_0_0/0.25),0_1px_4px_oklch(0_0_0/0.4)] transition-transform hover:scale-110 active:scale-110"
      />
    </Primitive.Root>
  );
}
