const card =
  'z-50 overflow-hidden rounded-popover bg-raised text-ink shadow-popover outline-none data-[state=closed]:animate-pop-out';

/** The card that selects, menus and popovers share. */
export const floatingCard = `${card} data-[state=open]:animate-pop-in`;

/** The same over the launch bar, out of which it rises. */
export const risingCard = `${card} data-[state=open]:animate-rise-in`;

/** A row of a select or menu. */
export const menuRow =
  'relative flex min-h-8 w-full items-center gap-2.5 rounded-control px-2.5 text-base outline-none data-disabled:opacity-40 data-highlighted:bg-control-hover';

/**
 * What closes gives the focus back only now that it is gone. Whoever went on meanwhile, such as to the field
 * of a new text, keeps it.
 */
export function leaveFocusToOthers(event: Event): void {
  if (document.activeElement !== document.body) event.preventDefault();
}

/** Keeps an open dialog or popover open when the user presses a notice that lies over it. */
export function stayOpenForNotices(event: {
  detail: { originalEvent: Event };
  preventDefault(): void;
}): void {
  const { target } = event.detail.originalEvent;
  if (target instanceof Element && target.closest('[data-sonner-toaster]')) event.preventDefault();
}
