import { PlusIcon, ProhibitIcon } from '@phosphor-icons/react';
import { ColorPicker } from '../../ui/ColorPicker';
import { classNames } from '../../ui/classNames';
import { Popover } from '../../ui/Popover';

export interface SwatchRowProps {
  label: string;
  /** Upper-case "#RRGGBB". */
  colors: readonly string[];
  /** "" for none. */
  value: string;
  onChange(color: string): void;
  /** Stands before the colour's code in the name of a swatch. */
  colorName: string;
  pickerName: string;
  /** Offers to have no colour. */
  none?: { name: string; onChoose(): void };
}

const swatch =
  'size-5.5 shrink-0 rounded-full shadow-[inset_0_0_0_1px_var(--line-strong)] outline-offset-2 transition-transform hover:scale-110 aria-pressed:outline-2 aria-pressed:outline-accent';

/** A few colours at hand, and any other behind the last one. */
export function SwatchRow({
  label,
  colors,
  value,
  onChange,
  colorName,
  pickerName,
  none,
}: SwatchRowProps) {
  const chosen = value.toUpperCase();
  const isPicked = chosen !== '' && !colors.includes(chosen);
  return (
    <div className="flex flex-col gap-2 py-1">
      <span className="text-sm text-muted">{label}</span>
      <div className={classNames('flex', none ? 'gap-3' : 'justify-between')}>
        {none && (
          <button
            type="button"
            title={none.name}
            aria-label={none.name}
            aria-pressed={chosen === ''}
            onClick={none.onChoose}
            className={`${swatch} grid place-items-center bg-control text-muted`}
          >
            <ProhibitIcon size={16} />
          </button>
        )}
        {colors.map((color) => (
          <button
            key={color}
            type="button"
            aria-label={`${colorName} ${color}`}
            aria-pressed={color === chosen}
            onClick={() => onChange(color)}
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
              className={`${swatch} grid place-items-center bg-control text-muted`}
              style={{ background: isPicked ? value : undefined }}
            >
              {!isPicked && <PlusIcon size={12} />}
            </button>
          }
        >
          <ColorPicker label={pickerName} value={value || '#2563EB'} onChange={onChange} />
        </Popover>
      </div>
    </div>
  );
}
