import {
  CheckCircleIcon,
  InfoIcon,
  WarningCircleIcon,
  WarningIcon,
  XIcon,
} from '@phosphor-icons/react';
import { type ComponentProps, type CSSProperties, useEffect } from 'react';
import { toast as announce, Toaster as Host, useSonner } from 'sonner';
import { Spinner } from './Spinner';

/** Why something failed takes longer to read than that it went well. */
const failureMs = 10_000;

const error: typeof announce.error = (message, options) =>
  announce.error(message, { duration: failureMs, closeButton: true, ...options });

/** Each toast appears after a moment; taken back before that, it would stay. */
const dismiss: typeof announce.dismiss = (id) => {
  setTimeout(() => announce.dismiss(id));
  return id!;
};

/** `toast('…')`, `toast.success('…', { description })`, `toast.error('…')`. */
export const toast: typeof announce = Object.assign(
  (...args: Parameters<typeof announce>) => announce(...args),
  announce,
  { error, dismiss },
);

/** The host that a window's toasts appear in; one a window. */
export function Toaster({
  label,
  closeLabel,
  position = 'bottom-right',
  offset = 24,
}: {
  /** For screen readers. */
  label: string;
  closeLabel: string;
  position?: 'top-center' | 'bottom-center' | 'bottom-right' | 'top-right';
  /** From the edges of the window. */
  offset?: ComponentProps<typeof Host>['offset'];
}) {
  const { toasts } = useSonner();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new toast is a new element
  useEffect(() => {
    for (const element of document.querySelectorAll('[data-sonner-toast]')) {
      element.setAttribute('data-window-shape', '');
    }
  }, [toasts]);
  return (
    <Host
      containerAriaLabel={label}
      position={position}
      offset={offset}
      gap={8}
      // Over dialogs and below menus, since in a small window both have the same place.
      style={{ '--width': '340px', zIndex: 45 } as CSSProperties}
      icons={{
        success: <CheckCircleIcon size={18} weight="fill" className="text-success" />,
        error: <WarningCircleIcon size={18} weight="fill" className="text-danger" />,
        warning: <WarningIcon size={18} weight="fill" className="text-warning" />,
        info: <InfoIcon size={18} weight="fill" className="text-accent-text" />,
        loading: <Spinner size={16} />,
        close: <XIcon size={14} />,
      }}
      toastOptions={{
        closeButtonAriaLabel: closeLabel,
        unstyled: true,
        classNames: {
          toast:
            'pointer-events-auto flex w-full items-start gap-2.5 rounded-popover bg-raised p-3.5 font-sans text-base text-ink shadow-popover',
          icon: 'mt-px shrink-0',
          content: 'min-w-0 grow',
          title: 'font-medium text-pretty',
          description: 'mt-0.5 text-sm text-pretty text-muted',
          closeButton:
            'order-last -m-1 grid size-6 shrink-0 place-items-center rounded-tag text-faint hover:text-ink',
          actionButton:
            'shrink-0 self-center rounded-control bg-control px-2.5 py-1 text-sm font-medium text-ink hover:bg-control-hover',
          cancelButton:
            'shrink-0 self-center rounded-control px-2.5 py-1 text-sm text-muted hover:text-ink',
        },
      }}
    />
  );
}
