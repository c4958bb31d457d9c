/*
 * Draws an on/off switch, either alone or together with a visible label. The two labelled forms
 * create an id and give it to both the label and the switch, so that the label names the switch
 * and a press on it toggles. The state stays with the caller: `checked` comes in, and `onChange`
 * asks for the other state.
 */
import { Switch as Primitive } from 'radix-ui';
import { type ReactNode, useId } from 'react';
import { classNames } from './classNames';

interface SwitchProps {
  checked: boolean;
  onChange(checked: boolean): void;
  /** Accessible name, unless a label element points to `id`. */
  label?: string;
  id?: string;
  disabled?: boolean;
  className?: string;
}

/**
 * The thumb is 14 px wide in a track of 30 px. It rests 2 px from the left when off and 14 px when
 * on, which leaves 30 - 14 - 14 = 2 px on the right. Change these widths together.
 */
export function Switch({ checked, onChange, label, id, disabled, className }: SwitchProps) {
  return (
    <Primitive.Root
      id={id}
      checked={checked}
      onCheckedChange={onChange}
      disabled={disabled}
      aria-label={label}
      className={classNames(
        'relative h-[18px] w-[30px] shrink-0 rounded-full bg-ink/50 transition-colors data-[state=checked]:bg-accent disabled:opacity-45',
        className,
      )}
    >
      <Primitive.Thumb className="block size-3.5 translate-x-0.5 rounded-full bg-white shadow-[0_1px_3px_oklch(0_0_0/0.35)] transition-transform duration-150 data-[state=checked]:translate-x-3.5" />
    </Primitive.Root>
  );
}

/**
 * `label` is visible content here instead of a string for `aria-label`, and the id is made inside,
 * so neither is taken over from the switch.
 */
export interface SwitchFieldProps extends Omit<SwitchProps, 'label' | 'id'> {
  label: ReactNode;
  description?: ReactNode;
}

/** A setting that is on or off: the whole line switches it. */
export function SwitchField({ label, description, className, ...rest }: SwitchFieldProps) {
  // `className` is kept out of `rest` so that it styles the whole line, while `disabled` still
  // reaches the switch. The description stands inside the label, so it is pressable too and
  // becomes part of the accessible name.
  const id = useId();
  return (
    <div className={classNames('flex min-h-8 items-center justify-between gap-4', className)}>
      <label htmlFor={id} className="min-w-0 grow py-1 text-base text-ink">
        {label}
        {description && <span className="block text-sm text-faint">{description}</span>}
      </label>
      <Switch id={id} {...rest} />
    </div>
  );
}

/** A switch close behind its name, for the end of a line that begins with something else. */
export function EndSwitch({
  label,
  checked,
  onChange,
}: Required<Pick<SwitchProps, 'label' | 'checked' | 'onChange'>>) {
  const id = useId();
  return (
    <span className="flex items-center gap-2">
      <label htmlFor={id} className="text-sm text-muted">
        {label}
      </label>
      <Switch id={id} checked={checked} onChange={onChange} />
    </span>
  );
}
