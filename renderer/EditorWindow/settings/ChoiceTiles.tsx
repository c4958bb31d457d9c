/*
 * Draws a single choice as square picture tiles; the caller holds the value and gets each new one
 * through `onChange`. A fifth option starts a second row.
 */
import type { ReactNode } from 'react';
import { Choice, ChoiceGroup } from '../../ui/ChoiceGroup';

interface ChoiceTilesProps<Value extends string> {
  /** Accessible name of the group. */
  label: string;
  /**
   * Unlike in `ChoiceButtons`, the type has no empty value, so the caller must have a choice to
   * pass.
   */
  value: Value;
  /**
   * `name` labels the tile, as the picture carries no text. With a description the tooltip reads
   * "name - description", otherwise just the name.
   */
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
    <ChoiceGroup label={label} value={value} onChange={onChange} className="grid grid-cols-4 gap-2">
      {options.map(({ value: option, name, description, picture }) => (
        <Choice
          key={option}
          value={option}
          name={name}
          title={description ? `${name} - ${description}` : name}
          className="grid aspect-square place-items-center overflow-hidden rounded-tile bg-control transition-[background-color,box-shadow] hover:bg-control-hover data-[state=on]:bg-accent-soft data-[state=on]:shadow-[inset_0_0_0_1.5px_var(--accent)]"
        >
          {picture}
        </Choice>
      ))}
    </ChoiceGroup>
  );
}
