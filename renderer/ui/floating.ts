/** The card that selects, menus and popovers share. */
export const floatingCard =
  'z-50 overflow-hidden rounded-popover bg-raised text-ink shadow-popover outline-none data-[state=open]:animate-pop-in data-[state=closed]:animate-pop-out';

/** A row of a select or menu. */
export const menuRow =
  'relative flex min-h-8 w-full items-center gap-2.5 rounded-control px-2.5 text-base outline-none data-disabled:opacity-40 data-highlighted:bg-control-hover';
