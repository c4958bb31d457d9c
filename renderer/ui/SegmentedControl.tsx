import type { ReactNode } from 'react';
import { Choice, ChoiceGroup } from './ChoiceGroup';
import { classNames } from './classNames';

interface SegmentedControlProps<Value extends string> {
  /** Accessible name of the group. */
  label: string;
  value: Value;
  options: readonly {
    value: Value;
    label: ReactNode;
    /** Needed when the label is only a picture. */
    name?: string;
    disabled?: boolean;
  }[];
  onChange(value: Value): void;
  disabled?: boolean;
  className?: string;
}

const GAP = 2;

/** Lies behind the chosen option and slides to the next one. */
function Highlight({ index, count }: { index: number; count: number }) {
  return (
    <span
      aria-hidden
      className="absolute inset-y-0.5 left-0.5 rounded-inner bg-raised shadow-button transition-transform duration-200 dark:bg-control-active"
      style={{
        width: `calc((100% - ${(count + 1) * GAP}px) / ${count})`,
        transform: `translateX(calc(${index} * (100% + ${GAP}px)))`,
      }}
    />
  );
}

/** One of a few, all in view. */
export function SegmentedControl<Value extends string>({
  label,
  value,
  options,
  onChange,
  disabled,
  className,
}: SegmentedControlProps<Value>) {
  const chosen = options.findIndex((option) => option.value === value);
  return (
    <ChoiceGroup
      label={label}
      value={value}
      disabled={disabled}
      onChange={onChange}
      className={classNames(
        'relative flex w-full gap-0.5 rounded-control bg-control p-0.5 data-disabled:opacity-45',
        className,
      )}
    >
      {chosen >= 0 && <Highlight index={chosen} count={options.length} />}
      {options.map((option) => (
        <Choice
          key={option.value}
          value={option.value}
          disabled={option.disabled}
          name={option.name}
          className="relative flex min-h-7 min-w-0 flex-1 flex-col items-center justify-center gap-0.5 rounded-inner px-2 py-1 text-sm font-medium text-muted transition-colors hover:text-ink disabled:opacity-45 data-[state=on]:text-ink"
        >
          {option.label}
        </Choice>
      ))}
    </ChoiceGroup>
  );
}
