import { ToggleGroup } from 'radix-ui';
import type { ReactNode } from 'react';

export interface ChoiceTilesProps<Value extends string> {
  /** Accessible name of the group. */
  label: string;
  value: Value;
  options: readonly { value: Value; name: string; description?: string; picture: ReactNode }[];
  onChange(value: Value): void;
}

/** One of a few pictures, four in a row. */
export function ChoiceTiles<Value extends string>({
  label,
  value,
  options,
  onChange,
}: ChoiceTilesProps<Value>) {
  return (
    <ToggleGroup.Root
      type="single"
      aria-label={label}
      value={value}
      // Pressing the chosen one again would choose none.
      onValueChange={(next) => next && onChange(next as Value)}
      className="grid grid-cols-4 gap-2"
    >
      {options.map(({ value: option, name, description, picture }) => (
        <ToggleGroup.Item
          key={option}
          value={option}
          aria-label={name}
          title={description ? `${name} - ${description}` : name}
          className="grid aspect-square place-items-center overflow-hidden rounded-[10px] bg-control transition-[background-color,box-shadow] hover:bg-control-hover data-[state=on]:bg-accent-soft data-[state=on]:shadow-[inset_0_0_0_1.5px_var(--accent)]"
        >
          {picture}
        </ToggleGroup.Item>
      ))}
    </ToggleGroup.Root>
  );
}
