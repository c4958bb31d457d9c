import { XIcon } from '@phosphor-icons/react';
import { Dialog as Primitive } from 'radix-ui';
import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from 'react';
import { classNames } from './classNames';
import { stayOpenForNotices } from './floating';

const widths = { sm: 'w-[380px]', md: 'w-[520px]', lg: 'w-[760px]', xl: 'w-[1040px]' };

interface DialogFrameProps {
  open: boolean;
  onOpenChange(open: boolean): void;
  /** Without a description, no element is named as one to screen readers. */
  hasDescription: boolean;
  /** What has the focus at first; without it the first element that can have it. */
  findFirstFocus?(dialog: HTMLElement): HTMLElement | null;
  className?: string;
  style?: CSSProperties;
  children: ReactNode;
}

/** To what had it before the dialog, unless the user has gone on elsewhere. */
function returnFocus(dialog: Element, opener: Element | null) {
  const { activeElement, body } = document;
  const isElsewhere = activeElement !== body && !dialog.contains(activeElement);
  if (!isElsewhere && opener instanceof HTMLElement) opener.focus();
}

/** The sheet that a dialog stands on, for one that arranges its own contents. */
export function DialogFrame({
  open,
  onOpenChange,
  hasDescription,
  findFirstFocus,
  className,
  style,
  children,
}: DialogFrameProps) {
  const sheetRef = useRef<HTMLDivElement>(null);
  const openerRef = useRef<Element>(null);
  const [reopenings, setReopenings] = useState(0);
  useEffect(() => {
    if (!sheetRef.current) return;
    // It is still seen for a moment, but the next key is meant for what had the focus before.
    if (!open) returnFocus(sheetRef.current, openerRef.current);
    // Opened again in that moment, it gets the focus only as a new one.
    else setReopenings((count) => count + 1);
  }, [open]);
  return (
    <Primitive.Root open={open} onOpenChange={onOpenChange}>
      <Primitive.Portal>
        <Primitive.Overlay className="fixed inset-0 z-40 grid grid-cols-1 place-items-center overflow-y-auto bg-black/55 p-6 data-[state=closed]:animate-fade-out data-[state=open]:animate-fade-in">
          <Primitive.Content
            key={reopenings}
            ref={sheetRef}
            data-modal=""
            // Radix returns the focus only to a trigger of its own. This dialog is opened from
            // anywhere, so the element that had the focus is remembered here.
            onOpenAutoFocus={(event) => {
              const dialog = event.currentTarget as HTMLElement;
              openerRef.current = document.activeElement;
              const first = findFirstFocus?.(dialog);
              if (!first) return;
              event.preventDefault();
              first.focus();
            }}
            onCloseAutoFocus={(event) => {
              event.preventDefault();
              returnFocus(event.currentTarget as HTMLElement, openerRef.current);
            }}
            onInteractOutside={stayOpenForNotices}
            {...(!hasDescription && { 'aria-describedby': undefined })}
            className={classNames(
              'relative max-w-full rounded-dialog bg-raised text-ink shadow-dialog outline-none data-[state=closed]:animate-pop-out data-[state=open]:animate-pop-in',
              className,
            )}
            style={style}
          >
            {children}
          </Primitive.Content>
        </Primitive.Overlay>
      </Primitive.Portal>
    </Primitive.Root>
  );
}

export function DialogCloseButton({ label }: { label: string }) {
  return (
    <Primitive.Close
      aria-label={label}
      className="absolute top-3.5 right-3.5 grid size-8 place-items-center rounded-control text-faint transition-colors hover:bg-control-hover hover:text-ink"
    >
      <XIcon size={16} />
    </Primitive.Close>
  );
}

export const DialogTitle = Primitive.Title;
export const DialogDescription = Primitive.Description;

interface DialogProps {
  open: boolean;
  onOpenChange(open: boolean): void;
  title: ReactNode;
  description?: ReactNode;
  children?: ReactNode;
  /** Buttons, the one that acts last. */
  footer?: ReactNode;
  size?: keyof typeof widths;
  /** A cross in the corner; leave it out where an answer is needed. */
  closeLabel?: string;
  className?: string;
}

export function Dialog({
  open,
  onOpenChange,
  title,
  description,
  children,
  footer,
  size = 'sm',
  closeLabel,
  className,
}: DialogProps) {
  return (
    <DialogFrame
      open={open}
      onOpenChange={onOpenChange}
      hasDescription={Boolean(description)}
      // Where nothing is to be filled in, Enter gives the answer that the dialog proposes.
      findFirstFocus={(dialog) =>
        children ? null : dialog.querySelector('[data-answers] > :last-child')
      }
      className={classNames(
        'flex max-h-[calc(var(--window-height)-48px)] flex-col p-5',
        widths[size],
        className,
      )}
    >
      <DialogTitle className="pr-8 text-lg font-semibold text-balance">{title}</DialogTitle>
      {description && (
        <DialogDescription className="mt-1.5 text-base text-pretty text-muted">
          {description}
        </DialogDescription>
      )}
      {children && (
        // Scrolls in a low window, so that title and buttons stay. The padding shows focus marks whole.
        <div className="-mx-5 mt-3 -mb-1 flex min-h-0 flex-col overflow-y-auto px-5 py-1">
          {children}
        </div>
      )}
      {footer && (
        <div data-answers className="mt-5 flex justify-end gap-2">
          {footer}
        </div>
      )}
      {closeLabel && <DialogCloseButton label={closeLabel} />}
    </DialogFrame>
  );
}
