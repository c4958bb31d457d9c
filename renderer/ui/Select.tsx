/*
 * Lets the user choose one of many options from a list that opens at a button, built on Radix's
 * select. The caller holds the value: it goes in as `value`, and a choice comes back through
 * `onChange`. The button shows the chosen option's label, the placeholder or `shown`, while the
 * list is built from `options` in their given order.
 */
import { CaretUpDownIcon, CheckIcon } from '@phosphor-icons/react';
import { Select as Primitive } from 'radix-ui';
import { Fragment, type ReactNode } from 'react';
import { classNames } from './classNames';
import { floatingCard, leaveFocusToOthers, menuRow } from './floating';

interface SelectOption<Value extends string> {
  value: Value;
  /**
   * Also appears on the button once the option is chosen, as it stands inside `ItemText`.
   */
  label: ReactNode;
  /** A heading above this option and those that follow. */
  heading?: string;
  disabled?: boolean;
}

interface SelectProps<Value extends string> {
  /** Accessible name. */
  label: string;
  /**
   * Undefined means that nothing is chosen yet, and the button shows the placeholder.
   */
  value: Value | undefined;
  /**
   * Values must be unique, since they serve as keys and tell the items apart. A heading is drawn
   * for each option that has one, so only the first of a group should carry it.
   */
  options: readonly SelectOption<Value>[];
  onChange(value: Value): void;
  placeholder?: string;
  /** What is shown when the value is none of the options. */
  shown?: ReactNode;
  disabled?: boolean;
  className?: string;
}

/** One of many. An option's value can't be empty. */
export function Select<Value extends string>({
  label,
  value,
  options,
  onChange,
  placeholder,
  shown,
  disabled,
  className,
}: SelectProps<Value>) {
  // The fallback for `value` keeps the select controlled, since Radix would hold the state itself
  // if it got undefined. Its callback gives a plain string; the cast holds because the items come
  // from `options`. Pass `shown` only when no option matches: as the child of `Value`, it also
  // replaces the label of a matching one. The size limits use variables that Radix sets only with
  // `position="popper"`: with 200 px of room the list is at most 200 px high, with 500 px at most
  // 344.
  return (
    <Primitive.Root
      value={value ?? ''}
      onValueChange={(next) => onChange(next as Value)}
      disabled={disabled}
    >
      <Primitive.Trigger
        aria-label={label}
        className={classNames(
          'flex h-8 min-w-0 items-center justify-between gap-2 rounded-control bg-control px-2.5 text-left text-base text-ink transition-colors hover:bg-control-hover disabled:opacity-45 data-placeholder:text-faint',
          className,
        )}
      >
        <span className="truncate">
          <Primitive.Value placeholder={placeholder}>{shown}</Primitive.Value>
        </span>
        <Primitive.Icon asChild>
          <CaretUpDownIcon size={14} className="shrink-0 text-faint" />
        </Primitive.Icon>
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          aria-label={label}
          position="popper"
          sideOffset={6}
          collisionPadding={8}
          onCloseAutoFocus={leaveFocusToOthers}
          className={classNames(
            floatingCard,
            'max-h-[min(344px,var(--radix-select-content-available-height))] min-w-[var(--radix-select-trigger-width)] p-1',
          )}
        >
          <Primitive.Viewport>
            {options.map((option) => (
              <Fragment key={option.value}>
                {option.heading && (
                  <p className="px-2.5 pt-2 pb-1 text-xs font-medium text-faint">
                    {option.heading}
                  </p>
                )}
                <Primitive.Item
                  value={option.value}
                  disabled={option.disabled}
                  className={classNames(menuRow, 'pr-8')}
                >
                  <Primitive.ItemText>{option.label}</Primitive.ItemText>
                  <Primitive.ItemIndicator className="absolute right-2.5">
                    <CheckIcon size={14} weight="bold" className="text-accent-text" />
                  </Primitive.ItemIndicator>
                </Primitive.Item>
              </Fragment>
            ))}
          </Primitive.Viewport>
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  );
}
