/*
 * Provides text inputs of one line and of several, with a label above and a hint or error below.
 * `Field` draws that frame, and the inputs inside it pass on native attributes and report the new
 * text rather than the event. One id holds the parts together: the label points to it, and the
 * message has the same id with `-hint` added, which `Field` and both inputs must spell alike.
 */
import { type ComponentProps, type ReactNode, useId } from 'react';
import { classNames } from './classNames';

/**
 * The danger ring hangs on `aria-invalid`, which the inputs set when there is an `error`.
 */
const field =
  'w-full rounded-control bg-control px-2.5 text-base text-ink transition-[background-color,box-shadow] outline-none placeholder:text-faint hover:bg-control-hover focus:bg-control-hover focus:shadow-[inset_0_0_0_1.5px_var(--focus)] disabled:opacity-45 aria-invalid:shadow-[inset_0_0_0_1.5px_var(--danger)]';

interface FieldText {
  /** Stands above the field; without it give an `aria-label`. */
  label?: ReactNode;
  hint?: ReactNode;
  /** Takes the place of the hint. */
  error?: ReactNode;
}

/**
 * With neither error nor hint there is no paragraph, and the inputs then leave out
 * `aria-describedby`, which would point to nothing.
 */
function Field({
  id,
  label,
  hint,
  error,
  children,
  className,
}: FieldText & { id: string; children: ReactNode; className?: string }) {
  return (
    <div className={classNames('flex min-w-0 flex-col gap-1.5', className)}>
      {label && (
        <label htmlFor={id} className="text-sm font-medium text-muted">
          {label}
        </label>
      )}
      {children}
      {(error || hint) && (
        <p
          id={`${id}-hint`}
          className={classNames('text-sm', error ? 'text-danger' : 'text-faint')}
        >
          {error || hint}
        </p>
      )}
    </div>
  );
}

/**
 * The native `onChange` is omitted because one that takes a string would clash with its type.
 */
interface TextFieldProps extends FieldText, Omit<ComponentProps<'input'>, 'onChange'> {
  value: string;
  onChange(value: string): void;
}

export function TextField({
  label,
  hint,
  error,
  onChange,
  className,
  id,
  ...rest
}: TextFieldProps) {
  const ownId = useId();
  const fieldId = id ?? ownId;
  // Attributes before `rest` are defaults that a caller may replace, such as `spellCheck`. Those
  // after it are fixed. `className` goes to the frame, not to the input.
  return (
    <Field id={fieldId} label={label} hint={hint} error={error} className={className}>
      <input
        id={fieldId}
        aria-invalid={error ? true : undefined}
        aria-describedby={error || hint ? `${fieldId}-hint` : undefined}
        spellCheck={false}
        autoComplete="off"
        {...rest}
        onChange={(event) => onChange(event.currentTarget.value)}
        className={classNames(field, 'h-8')}
      />
    </Field>
  );
}

interface TextAreaProps extends FieldText, Omit<ComponentProps<'textarea'>, 'onChange'> {
  value: string;
  onChange(value: string): void;
}

export function TextArea({
  label,
  hint,
  error,
  onChange,
  className,
  id,
  rows = 3,
  ...rest
}: TextAreaProps) {
  // Called even when an `id` is given, since hooks must run in the same order on every render.
  const ownId = useId();
  const fieldId = id ?? ownId;
  return (
    <Field id={fieldId} label={label} hint={hint} error={error} className={className}>
      <textarea
        id={fieldId}
        // Arabic is typed from right to left.
        dir="auto"
        rows={rows}
        aria-invalid={error ? true : undefined}
        aria-describedby={error || hint ? `${fieldId}-hint` : undefined}
        {...rest}
        onChange={(event) => onChange(event.currentTarget.value)}
        className={classNames(field, 'resize-none py-1.5')}
      />
    </Field>
  );
}
