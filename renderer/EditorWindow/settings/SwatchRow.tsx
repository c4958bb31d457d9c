/*
 * A labelled row of colour swatches that act as one choice: an optional one for no colour, the
 * given colours, and a button that opens a picker for the rest. The row keeps no state of its own.
 * Inside the group NONE stands for the empty value, and it is turned into a call of
 * `none.onChoose` before the caller hears of it.
 */
import { ProhibitIcon } from '@phosphor-icons/react';
import { Choice, ChoiceGroup, chosenRing } from '../../ui/ChoiceGroup';
import { ColorPicker } from '../../ui/ColorPicker';
import { classNames } from '../../ui/classNames';
import { Popover } from '../../ui/Popover';

interface SwatchRowProps {
  label: string;
  /** Upper-case "#RRGGBB". */
  colors: readonly string[];
  /** "" for none. */
  value: string;
  /**
   * Gets a colour as written in `colors`, or whatever the picker gives.
   */
  onChange(color: string): void;
  /**
   * Gives a swatch its name, as it shows nothing but its colour.
   */
  nameColor(color: string): string;
  pickerName: string;
  /** On the picker's swatch, in place of a rainbow. */
  pickerCaption?: string;
  /** Offers to have no colour. */
  none?: { name: string; onChoose(): void };
}

const swatch = `size-6 shrink-0 rounded-full shadow-[inset_0_0_0_1px_var(--line-strong)] transition-transform hover:scale-110 ${chosenRing}`;
const rainbow = 'conic-gradient(red, yellow, lime, aqua, blue, magenta, red)';
/** A group's value can't be empty. */
const NONE = 'none';

/** A few colours at hand, and any other behind the last one. */
export function SwatchRow({
  label,
  colors,
  value,
  onChange,
  nameColor,
  pickerName,
  pickerCaption,
  none,
}: SwatchRowProps) {
  // The comparison with `colors` is exact, so "#ffffff" has to become "#FFFFFF" to mark the white
  // swatch.
  const chosen = value.toUpperCase();
  // With black and white at hand, "#ff0000" is picked, and the last button takes that colour and
  // hides its caption. An empty value isn't picked, so that button keeps its caption or rainbow.
  const isPicked = chosen !== '' && !colors.includes(chosen);
  return (
    <div className="flex flex-col gap-2 py-1">
      <span className="text-sm text-muted">{label}</span>
      <ChoiceGroup
        label={label}
        value={chosen || NONE}
        onChange={(next) => (next === NONE ? none?.onChoose() : onChange(next))}
        className={classNames('flex', none ? 'gap-3' : 'justify-between')}
      >
        {none && (
          <Choice
            value={NONE}
            title={none.name}
            name={none.name}
            className={`${swatch} grid place-items-center bg-control text-muted`}
          >
            <ProhibitIcon size={16} />
          </Choice>
        )}
        {colors.map((color) => (
          <Choice
            key={color}
            value={color}
            name={nameColor(color)}
            className={swatch}
            style={{ background: color }}
          />
        ))}
        <Popover
          align="end"
          trigger={
            <button
              type="button"
              title={pickerName}
              aria-label={pickerName}
              aria-pressed={isPicked}
              className={classNames(
                swatch,
                'grid place-items-center bg-control text-muted',
                pickerCaption && 'w-auto px-2 text-xs',
              )}
              style={{ background: isPicked ? value : pickerCaption ? undefined : rainbow }}
            >
              <span className={classNames(isPicked && 'invisible')}>{pickerCaption}</span>
            </button>
          }
        >
          <ColorPicker label={pickerName} value={value || '#2563EB'} onChange={onChange} />
        </Popover>
      </ChoiceGroup>
    </div>
  );
}
