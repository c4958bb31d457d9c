import { useI18n } from '../../locales/i18n';
import { Spinner } from '../../ui/Spinner';

/** Covers the preview until it has a picture: a black one would be taken for the recording. */
export function LoadingNotice() {
  const { t } = useI18n();
  return (
    <div className="absolute inset-0 grid place-items-center bg-control">
      {/* Most recordings are there before anyone could read it. */}
      <p
        role="status"
        className="flex animate-fade-in items-center gap-2 text-base text-muted [animation-delay:300ms] [animation-fill-mode:both]"
      >
        <Spinner />
        {t('editor.messages.loadingVideo')}
      </p>
    </div>
  );
}
