/*
 * Lets the user choose a hex colour by sliders, swatches or typing, either in place or in a
 * popover behind a button. The three inputs share one `value` and report through the same
 * `onChange`; the colour itself is held by the caller. After a new colour is rendered, a layout
 * effect puts translated names over the slider texts that the picker library wrote.
 */
import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { HexAlphaColorPicker, HexColorInput, HexColorPicker } from 'react-colorful';
import { useI18n } from '../locales/i18n';
import { Choice, ChoiceGroup, chosenRing } from './ChoiceGroup';
import { classNames } from './classNames';
import { Popover } from './Popover';

interface ColorPickerProps {
  /** "#rrggbb", or "#rrggbbaa" with `alpha`. */
  value: string;
  /**
   * Gets a swatch exactly as it is spelt in `swatches`.
   */
  onChange(value: string): void;
  /** Lets the colour be see-through. */
  alpha?: boolean;
  /** Accessible name of the text field. */
  label: string;
  /**
   * Each must be different, since the colour serves as the React key.
   */
  swatches?: readonly string[];
}

/** The picker tells screen readers its parts in English only. */
function useTranslatedSliders(picker: RefObject<HTMLElement | null>, value: string): void {
  const { t } = useI18n();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new colour is told in English again
  useLayoutEffect(() => {
    // The order must be that of the sliders in the page, as names are matched by position. Without
    // alpha there are only two sliders and the third name goes unused.
    const names = (['shade', 'hue', 'alpha'] as const).map((name) =>
      t(`common.colorPicker.${name}`),
    );
    const sliders = picker.current?.querySelectorAll('[role=slider]') ?? [];
    for (const [index, slider] of [...sliders].entries()) {
      slider.setAttribute('aria-label', names[index]!);
    }
    // Takes the first two numbers of the text: "Saturation 40%, Brightness 80%" gives "40" and
    // "80". They stay strings, so a "0" still passes the check below.
    const [saturation, brightness] = sliders[0]?.ariaValueText?.match(/\d+/g) ?? [];
    if (saturation && brightness) {
      const told = t('common.colorPicker.shadeValue', { saturation, brightness });
      sliders[0]!.setAttribute('aria-valuetext', told);
    }
  }, [picker, t, value]);
}

export function ColorPicker({ value, onChange, alpha, label, swatches }: ColorPickerProps) {
  const Picker = alpha ? HexAlphaColorPicker : HexColorPicker;
  const ref = useRef<HTMLDivElement>(null);
  useTranslatedSliders(ref, value);
  // The chosen swatch is looked up without regard to case but passed on in its own spelling,
  // because the group compares exactly: with the swatch "#FFAA00", a value of "#ffaa00" still
  // marks it.
  return (
    <div ref={ref} className="color-picker flex w-52 flex-col gap-3">
      <Picker color={value} onChange={onChange} />
      {swatches && (
        <ChoiceGroup
          label={label}
          value={swatches.find((swatch) => swatch.toLowerCase() === value.toLowerCase()) ?? ''}
          onChange={onChange}
          className="grid grid-cols-8 justify-between gap-y-1.5"
        >
          {swatches.map((swatch) => (
            <Choice
              key={swatch}
              value={swatch}
              name={swatch}
              className={`size-5 justify-self-center rounded-full shadow-[inset_0_0_0_1px_var(--line-strong)] transition-transform hover:scale-110 ${chosenRing}`}
              style={{ background: swatch }}
            />
          ))}
        </ChoiceGroup>
      )}
      <HexColorInput
        prefixed
        alpha={alpha}
        color={value}
        onChange={onChange}
        aria-label={label}
        className="h-8 w-full rounded-control bg-control px-2.5 font-mono text-sm text-ink uppercase outline-none hover:bg-control-hover focus:shadow-[inset_0_0_0_1.5px_var(--focus)]"
      />
    </div>
  );
}

interface ColorFieldProps extends ColorPickerProps {
  /** The colour on the button, where it isn't the one that the picker starts with. */
  shown?: string;
  /** In place of the colour's code. */
  caption?: ReactNode;
  /** Below the picker, such as a button that clears the colour. */
  footer?: ReactNode;
  /**
   * Reaches only the button; the picker isn't told of it.
   */
  disabled?: boolean;
  /**
   * For the button, not for the popover.
   */
  className?: string;
}

/** A button that shows the colour and opens the picker. */
export function ColorField({
  shown,
  caption,
  footer,
  disabled,
  className,
  ...picker
}: ColorFieldProps) {
  const [open, setOpen] = useState(false);
  // The button's accessible name ends with the caption only if that is plain text; for any other
  // node it falls back to the colour's code. `shown` changes just the patch of colour, while the
  // code and the picker keep to `value`.
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      align="start"
      trigger={
        <button
          type="button"
          disabled={disabled}
          aria-label={`${picker.label}: ${typeof caption === 'string' ? caption : picker.value}`}
          className={classNames(
            'flex h-8 min-w-0 items-center gap-2 rounded-control bg-control pr-2.5 pl-1.5 text-base text-ink transition-colors hover:bg-control-hover disabled:opacity-45',
            className,
          )}
        >
          <span className="checkerboard size-5 shrink-0 overflow-hidden rounded-tag shadow-[inset_0_0_0_1px_var(--line-strong)]">
            <span className="block size-full" style={{ background: shown ?? picker.value }} />
          </span>
          <span className="truncate">
            {caption ?? <span className="font-mono text-sm uppercase">{picker.value}</span>}
          </span>
        </button>
      }
    >
      <ColorPicker {...picker} />
      {footer && <div className="mt-3">{footer}</div>}
    </Popover>
  );
}
