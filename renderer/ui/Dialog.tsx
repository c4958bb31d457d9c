import { XIcon } from '@phosphor-icons/react';
import { Dialog as Primitive } from 'radix-ui';
import { type ReactNode, useRef } from 'react';
import { classNames } from './classNames';

const widths = { sm: 'w-[380px]', md: 'w-[520px]', lg: 'w-[760px]', xl: 'w-[1040px]' };

export interface DialogProps {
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
  const openerRef = useRef<Element | null>(null);
  return (
    <Primitive.Root open={open} onOpenChange={onOpenChange}>
      <Primitive.Portal>
        <Primitive.Overlay className="fixed inset-0 z-40 grid place-items-center overflow-y-auto bg-black/55 p-6 data-[state=closed]:animate-fade-out data-[state=open]:animate-fade-in">
          <Primitive.Content
            data-modal=""
            // Nothing here knows what has opened the dialog, but it had the focus.
            onOpenAutoFocus={() => {
              openerRef.current = document.activeElement;
            }}
            onCloseAutoFocus={(event) => {
              event.preventDefault();
              if (openerRef.current instanceof HTMLElement) openerRef.current.focus();
            }}
            // Without a description there is nothing to point to.
            {...(!description && { 'aria-describedby': undefined })}
            className={classNames(
              'relative max-w-full rounded-dialog bg-raised p-5 text-ink shadow-dialog outline-none data-[state=closed]:animate-pop-out data-[state=open]:animate-pop-in',
              widths[size],
              className,
            )}
          >
            <Primitive.Title className="pr-8 text-lg font-semibold text-balance">
              {title}
            </Primitive.Title>
            {description && (
              <Primitive.Description className="mt-1.5 text-base text-pretty text-muted">
                {description}
              </Primitive.Description>
            )}
            {children && <div className="mt-4">{children}</div>}
            {footer && <div className="mt-5 flex justify-end gap-2">{footer}</div>}
            {closeLabel && (
              <Primitive.Close
                aria-label={closeLabel}
                className="absolute top-3.5 right-3.5 grid size-8 place-items-center rounded-control text-faint transition-colors hover:bg-control-hover hover:text-ink"
              >
                <XIcon size={16} />
              </Primitive.Close>
            )}
          </Primitive.Content>
        </Primitive.Overlay>
      </Primitive.Portal>
    </Primitive.Root>
  );
}
