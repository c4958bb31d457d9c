/*
 * Provides the building blocks of the launch menus: a row that is one full-width button, a heading
 * and a note. They hold no state, so the caller decides what is selected and what a click does.
 */
import type { ReactNode } from 'react';
import { MarqueeText } from '../../SourceSelector/MarqueeText';
import { classNames } from '../../ui/classNames';

interface LaunchMenuItemProps {
  onClick(): void;
  /**
   * When this is left out, React omits aria-pressed and the row is a plain button; false marks it
   * as a toggle that is off.
   */
  selected?: boolean;
  icon?: ReactNode;
  children: string;
  /**
   * Sits inside the button, so a click on it bubbles up to onClick as well.
   */
  trailing?: ReactNode;
  /** A second, smaller line. */
  note?: ReactNode;
}

export function LaunchMenuItem({
  onClick,
  selected,
  icon,
  children,
  trailing,
  note,
}: LaunchMenuItemProps) {
  return (
    <button
      type="button"
      aria-pressed={selected}
      onClick={onClick}
      className={classNames(
        'group/marquee flex min-h-9 w-full items-center gap-2.5 rounded-tile px-2.5 text-left text-base outline-offset-[-2px] transition-colors',
        Boolean(note) && 'min-h-11',
        selected ? 'bg-accent-soft text-accent-text' : 'hover:bg-control-hover',
      )}
    >
      {icon && <span className={classNames('shrink-0', !selected && 'text-muted')}>{icon}</span>}
      <span className="min-w-0 grow font-medium">
        <MarqueeText>{children}</MarqueeText>
        {note && <span className="block truncate pb-0.5 text-xs text-faint">{note}</span>}
      </span>
      {trailing}
    </button>
  );
}

/** Stands above a group of rows. */
export function LaunchMenuHeading({ children }: { children: ReactNode }) {
  return (
    <h3 className="px-2.5 pt-1.5 pb-1 text-xs font-semibold tracking-wider text-faint uppercase">
      {children}
    </h3>
  );
}

/** Tells why there is nothing to choose, or what to do. */
export function LaunchMenuNote({ children }: { children: ReactNode }) {
  return <p className="px-2.5 py-2 text-sm text-faint">{children}</p>;
}
