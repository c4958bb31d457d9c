import { useScopedTranslation } from '../../locales/i18n';
import { Spinner } from '../../ui/Spinner';

export function FinalizingNotice() {
  const t = useScopedTranslation('launch');
  return (
    // As wide as the controls that it follows: the bar keeps its outline.
    <div role="status" className="flex w-139 items-center justify-center gap-3.5">
      <span className="text-accent-text">
        <Spinner size={22} />
      </span>
      <span>
        <span className="block text-base font-semibold">{t('recording.preparing')}</span>
        <span className="block text-sm text-muted">{t('recording.preparingSubtitle')}</span>
      </span>
    </div>
  );
}
