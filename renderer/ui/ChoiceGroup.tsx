import { ToggleGroup } from 'radix-ui';
import type { CSSProperties, KeyboardEvent, ReactNode } from 'react';

const centre = (element: Element) => {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
};

/** In a grid Up and Down go to the row above and below; in a single row to its neighbours. */
function changeRow(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget } = event;
  const direction = { ArrowUp: -1, ArrowDown: 1 }[key];
  const choices = [...currentTarget.querySelectorAll<HTMLElement>('[role=radio]:enabled')];
  const focused = choices.find((element) => element === target);
  if (!direction || !focused) return;
  const from = centre(focused);
  const others = choices
    .map((element) => ({ element, at: centre(element) }))
    .filter(({ at }) => Math.abs(at.y - from.y) > 1);
  if (others.length === 0) return;
  event.preventDefault();
  const distance = ({ x, y }: { x: number; y: number }) =>
    10 * Math.abs(y - from.y) + Math.abs(x - from.x);
  others
    .filter(({ at }) => (at.y - from.y) * direction > 0)
    .sort((a, b) => distance(a.at) - distance(b.at))[0]
    ?.element.focus();
}

interface ChoiceGroupProps<Value extends string> {
  /** Accessible name of the group. */
  label: string;
  /** "" while none of them is chosen. */
  value: Value | '';
  onChange(value: Value): void;
  disabled?: boolean;
  className?: string;
  /** `Choice`s, also with others between them. */
  children: ReactNode;
}

/** One of several. They are a single stop for the Tab key; the arrow keys go from one to the next. */
export function ChoiceGroup<Value extends string>({
  onChange,
  label,
  ...rest
}: ChoiceGroupProps<Value>) {
  return (
    <ToggleGroup.Root
      type="single"
      aria-label={label}
      // Pressing the chosen one again would choose none.
      onValueChange={(next) => next && onChange(next as Value)}
      onKeyDownCapture={changeRow}
      {...rest}
    />
  );
}

/**
 * The ring around a chosen element, also around a pressed button. It leaves room for the focus
 * ring.
 */
export const chosenRing =
  'outline-offset-2 [&:is([data-state=on],[aria-pressed=true])]:shadow-[0_0_0_2px_var(--panel),0_0_0_4px_var(--accent)] [&:is([data-state=on],[aria-pressed=true])]:outline-offset-5';

interface ChoiceProps {
  value: string;
  /** Its accessible name, where its contents are only a picture. */
  name?: string;
  title?: string;
  disabled?: boolean;
  className?: string;
  style?: CSSProperties;
  children?: ReactNode;
}

/** Carries `data-state="on"` while it is chosen. */
export function Choice({ name, ...rest }: ChoiceProps) {
  return <ToggleGroup.Item aria-label={name} {...rest} />;
}
