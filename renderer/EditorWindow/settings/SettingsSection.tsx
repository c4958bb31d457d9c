import { type ReactNode, useId } from 'react';
import { useI18n } from '../../locales/i18n';

interface SettingsSectionProps {
  title: string;
  /** The value in a word, beside the title. */
  badge?: ReactNode;
  /** At the end of the heading. */
  actions?: ReactNode;
  onReset?(): void;
  children?: ReactNode;
}

/** A panel has several of these buttons, so each is named after its section. */
function Reset({ onReset, titleId }: Pick<SettingsSectionProps, 'onReset'> & { titleId: string }) {
  const { t } = useI18n();
  const id = useId();
  return (
    onReset && (
      <button
        id={id}
        type="button"
        aria-labelledby={`${id} ${titleId}`}
        onClick={onReset}
        className="rounded-tag px-1 text-sm text-accent-text transition-colors hover:text-ink"
      >
        {t('common.actions.reset')}
      </button>
    )
  );
}

const sectionLook = 'flex flex-col gap-2 border-b border-line px-4 py-3.5 last:border-b-0';

/** Settings that need no heading, because each says what it is about. */
export function PlainSection({ children }: { children: ReactNode }) {
  return <div className={sectionLook}>{children}</div>;
}

/** Settings that belong together, under a heading. */
export function SettingsSection({
  title,
  badge,
  actions,
  onReset,
  children,
}: SettingsSectionProps) {
  const titleId = useId();
  return (
    <section aria-labelledby={titleId} className={sectionLook}>
      <header className="flex min-h-6 items-center gap-2">
        <h2 id={titleId} className="text-base font-semibold">
          {title}
        </h2>
        {badge && (
          <span className="rounded-tag bg-accent-soft px-1.5 text-xs font-medium text-accent-text tabular-nums">
            {badge}
          </span>
        )}
        <Reset onReset={onReset} titleId={titleId} />
        <span className="grow" />
        {actions}
      </header>
      {children}
    </section>
  );
}

/** A part of a section with a quiet heading of its own. */
export function SettingsBlock({
  title,
  actions,
  onReset,
  children,
}: Omit<SettingsSectionProps, 'badge'>) {
  const titleId = useId();
  return (
    <section aria-labelledby={titleId} className="mt-1.5 flex flex-col gap-2">
      <header className="flex min-h-5 items-center gap-2">
        <h3 id={titleId} className="text-sm font-medium text-muted">
          {title}
        </h3>
        <Reset onReset={onReset} titleId={titleId} />
        <span className="grow" />
        {actions}
      </header>
      {children}
    </section>
  );
}

/** Shows or hides what few people need. */
export function AdvancedToggle({
  label,
  title,
  isShown,
  onToggle,
}: {
  label: string;
  title: string;
  isShown: boolean;
  onToggle(): void;
}) {
  return (
    <button
      type="button"
      title={title}
      aria-pressed={isShown}
      onClick={onToggle}
      className="rounded-tag px-1 text-sm text-faint transition-colors hover:text-ink aria-pressed:text-accent-text"
    >
      {label}
    </button>
  );
}
