import { useI18n } from '../../locales/i18n';
import { Spinner } from '../../ui/Spinner';

/**
 * Lies over the preview until its first picture: an empty preview would look like an empty
 * recording.
 */
export function LoadingNotice() {
  const { t } = useI18n();
  return (
    <div className="absolute inset-0 grid place-items-center">
      {/* Appears late, since most recordings load before anybody could read it. */}
      <p
        role="status"
        className="flex animate-fade-in items-center gap-2 rounded-control bg-raised px-3.5 py-2 text-base text-ink shadow-popover [animation-delay:300ms] [animation-fill-mode:both]"
      >
        <Spinner />
        {t('editor.messages.loadingVideo')}
      </p>
    </div>
  );
}
