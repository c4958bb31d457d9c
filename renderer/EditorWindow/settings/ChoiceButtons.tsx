import type { ReactNode } from 'react';
import { Choice, ChoiceGroup } from '../../ui/ChoiceGroup';
import { classNames } from '../../ui/classNames';

interface ChoiceButtonsProps<Value extends string> {
  /** Accessible name of the group. */
  label: string;
  /** "" while none of them is chosen. */
  value: Value | '';
  options: readonly {
    value: Value;
    label: ReactNode;
    /** Needed when the label is only a picture. */
    name?: string;
  }[];
  onChange(value: Value): void;
  /** Says how many stand in a row. */
  className: string;
}

/** One of many buttons in several rows. */
export function ChoiceButtons<Value extends string>({
  options,
  className,
  ...group
}: ChoiceButtonsProps<Value>) {
  return (
    <ChoiceGroup {...group} className={classNames('grid gap-1.5', className)}>
      {options.map(({ value, label, name }) => (
        <Choice
          key={value}
          value={value}
          name={name}
          title={name}
          className="grid h-8 place-items-center rounded-control bg-control text-sm font-medium text-muted tabular-nums transition-colors not-data-[state=on]:hover:bg-control-hover not-data-[state=on]:hover:text-ink data-[state=on]:bg-accent-soft data-[state=on]:text-accent-text"
        >
          {label}
        </Choice>
      ))}
    </ChoiceGroup>
  );
}
