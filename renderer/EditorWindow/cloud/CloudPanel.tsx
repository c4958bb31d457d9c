/*
 * Building blocks for panels in the editor window that show requests to the online service. The
 * shell gives a panel its header and scrolling body, and the other pieces are placed inside it as
 * children. None of them holds state or starts a request: texts, progress and actions come from
 * the caller through props.
 */
import type { ReactNode } from 'react';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { ProgressBar } from '../../ui/ProgressBar';
import { ScrollArea } from '../../ui/ScrollArea';
import { Spinner } from '../../ui/Spinner';

/** The frame of the panels that work with the online service. */
export function CloudPanelShell({
  title,
  action,
  children,
}: {
  title: string;
  action?: ReactNode;
  children: ReactNode;
}) {
  // The header keeps its height while the body takes the rest and scrolls, so the title and
  // `action` stay in view however long the content is.
  return (
    <section className="flex h-full flex-col">
      <header className="flex h-12 shrink-0 items-center justify-between gap-2 pr-3 pl-4">
        <h2 className="text-base font-semibold">{title}</h2>
        {action}
      </header>
      <ScrollArea className="grow">
        <div className="flex animate-section-in flex-col gap-4 px-4 pt-1 pb-5">{children}</div>
      </ScrollArea>
    </section>
  );
}

export function CloudPanelSection({ label, children }: { label: string; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-2">
      <h3 className="text-sm font-medium text-muted">{label}</h3>
      {children}
    </section>
  );
}

export function CloudPanelHint({ children }: { children: ReactNode }) {
  return <p className="text-sm text-pretty text-muted">{children}</p>;
}

/** Something that asks for the user's attention, and what can be done about it. */
export function CloudPanelNotice({
  kind,
  text,
  children,
}: {
  kind: 'warning' | 'error';
  text: string;
  /**
   * The buttons or links that answer the notice; they wrap onto further rows when the panel is
   * narrow.
   */
  children: ReactNode;
}) {
  const look = kind === 'warning' ? 'bg-warning-soft' : 'bg-danger-soft';
  return (
    <div className={`flex flex-col gap-2.5 rounded-panel p-3 ${look}`}>
      <p className="text-sm text-pretty text-ink">{text}</p>
      <div className="flex flex-wrap gap-2">{children}</div>
    </div>
  );
}

export function CloudProgressBar({ percent, message }: { percent: number; message: string }) {
  // Keeps the bar within its range: 130 is shown as 100, and -5 as 0. The bar gets the exact value
  // and only the label is rounded, so 99.6 reads 100% just before the bar is full.
  const value = Math.min(100, Math.max(0, percent));
  // An `output` element is a live region, so assistive technology can announce a changed message
  // without moving the focus.
  return (
    <output className="flex flex-col gap-2">
      <span className="flex items-baseline justify-between gap-3 text-base">
        <span className="min-w-0 truncate">{message}</span>
        <span className="text-sm text-muted tabular-nums">{Math.round(value)}%</span>
      </span>
      <ProgressBar label={message} value={value} />
    </output>
  );
}

/** What the service does at the moment; nobody has to wait for it. */
export function CloudPanelWaiting({ text, onCancel }: { text: string; onCancel(): void }) {
  const { t } = useI18n();
  return (
    <div className="flex items-center gap-2 text-sm text-muted">
      <Spinner size={14} />
      <output className="min-w-0 grow">{text}</output>
      <Button size="sm" variant="ghost" onClick={onCancel}>
        {t('common.actions.cancel')}
      </Button>
    </div>
  );
}
