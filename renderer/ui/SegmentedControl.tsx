/*
 * Shows a few options side by side in one grid row, with a highlight behind the chosen one. The
 * caller holds the value, and the highlight follows `value` alone. Highlight and options take
 * their columns from the same index, so the grid puts the highlight in place, and measuring serves
 * only the slide from the previous option.
 */
import { type ReactNode, useLayoutEffect, useRef } from 'react';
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

/** Lies behind the chosen option, and slides there from the one before. */
function Highlight({ index }: { index: number }) {
  const element = useRef<HTMLSpanElement>(null);
  // Where the highlight lay when the effect last ran. It is null at first, so nothing slides when
  // the control appears.
  const before = useRef<{ left: number; width: number }>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another option lies elsewhere
  useLayoutEffect(() => {
    // By now the new grid column applies, but nothing is painted yet, so the slide can start
    // without a flash at the new place.
    const { offsetLeft: left, offsetWidth: width } = element.current!;
    const from = before.current;
    // Saved ahead of the early returns, so that a slide that was skipped doesn't make the next one
    // start from an outdated place.
    before.current = { left, width };
    if (!from || 'themeChanging' in document.documentElement.dataset) return;
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return;
    // The element already lies at its new place, so the slide begins with an offset back to the
    // old one. From left 2 to left 102, `translate` runs from -100px to 0.
    element.current!.animate(
      [
        { translate: `${from.left - left}px`, width: `${from.width}px` },
        { translate: '0px', width: `${width}px` },
      ],
      { duration: 200, easing: 'cubic-bezier(0.22, 1, 0.36, 1)' },
    );
  }, [index]);
  return (
    <span
      ref={element}
      aria-hidden
      className="row-start-1 rounded-inner bg-raised shadow-button dark:bg-control-active"
      style={{ gridColumn: index + 1 }}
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
  // This is -1 when the value is none of the options, and no highlight is drawn. Once a value
  // matches again, the highlight mounts anew and appears without sliding.
  const chosen = options.findIndex((option) => option.value === value);
  return (
    <ChoiceGroup
      label={label}
      value={value}
      disabled={disabled}
      onChange={onChange}
      className={classNames(
        // All options are equally wide, unless a word needs more room.
        'grid w-full auto-cols-[minmax(min-content,1fr)] gap-0.5 rounded-control bg-control p-0.5 data-disabled:opacity-45',
        className,
      )}
    >
      {chosen >= 0 && <Highlight index={chosen} />}
      {options.map((option, index) => (
        <Choice
          key={option.value}
          value={option.value}
          disabled={option.disabled}
          name={option.name}
          style={{ gridColumn: index + 1 }}
          className="relative row-start-1 flex min-h-7 flex-col items-center justify-center gap-0.5 rounded-inner p-1 text-sm font-medium text-muted transition-colors hover:text-ink disabled:opacity-45 data-[state=on]:text-ink"
        >
          {option.label}
        </Choice>
      ))}
    </ChoiceGroup>
  );
}
