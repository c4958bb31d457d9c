/*
 * Shows a row of tabs and, below it, the content of the chosen one. The same list is walked twice,
 * once for the buttons and once for the panels, and `value` links each button to its panel, so it
 * must be unique. The caller holds the chosen value.
 */
import { Tabs as Primitive } from 'radix-ui';
import type { ReactNode } from 'react';
import { classNames } from './classNames';

export interface TabsProps<Value extends string> {
  /** Accessible name of the row of tabs. */
  label: string;
  value: Value;
  onChange(value: Value): void;
  /**
   * Radix mounts only the chosen tab's `content`, so state kept inside it is lost when the user
   * switches away.
   */
  tabs: readonly { value: Value; label: ReactNode; icon?: ReactNode; content: ReactNode }[];
  className?: string;
}

export function Tabs<Value extends string>({
  label,
  value,
  onChange,
  tabs,
  className,
}: TabsProps<Value>) {
  // The buttons reach 1 px below their row, so that the chosen one's border covers the line under
  // the tabs.
  return (
    <Primitive.Root
      value={value}
      onValueChange={(next) => onChange(next as Value)}
      className={classNames('flex flex-col', className)}
    >
      <Primitive.List aria-label={label} className="flex gap-4 border-b border-line">
        {tabs.map((tab) => (
          <Primitive.Trigger
            key={tab.value}
            value={tab.value}
            className="-mb-px flex h-9 items-center gap-1.5 border-b-2 border-transparent text-base font-medium text-muted transition-colors hover:text-ink data-[state=active]:border-accent data-[state=active]:text-ink"
          >
            {tab.icon}
            {tab.label}
          </Primitive.Trigger>
        ))}
      </Primitive.List>
      {tabs.map((tab) => (
        <Primitive.Content key={tab.value} value={tab.value} className="min-h-0 grow pt-3">
          {tab.content}
        </Primitive.Content>
      ))}
    </Primitive.Root>
  );
}
