import type { KeyboardEvent } from 'react';

/** Lets the arrow keys go from button to button, as in a menu; Home and End to the first and last. */
export function walkRows(event: KeyboardEvent<HTMLElement>): void {
  const { key, currentTarget } = event;
  const rows = [...currentTarget.querySelectorAll<HTMLElement>('button:enabled')];
  const focused = rows.findIndex((row) => row.contains(document.activeElement));
  const next = {
    ArrowDown: rows[focused + 1] ?? rows[0],
    ArrowUp: rows.at(focused < 0 ? -1 : focused - 1),
    Home: rows[0],
    End: rows.at(-1),
  }[key];
  if (!next) return;
  event.preventDefault();
  next.focus();
}
