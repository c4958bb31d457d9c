/*
 * Draws a centred card with the app's icon, name and subtitle. It takes no props and keeps no
 * state of its own; the texts come from the translations.
 */
import { useI18n } from './locales/i18n';

/** What a page shows that is no known window. */
export function SplashCard() {
  const { t } = useI18n();
  const name = t('common.app.name');
  return (
    <main className="grid h-full place-items-center">
      <div className="flex flex-col items-center text-center">
        <img src="/app-icons/quillary-128.png" alt={name} width={88} height={88} />
        <h1 className="mt-5 text-2xl font-semibold tracking-tight">{name}</h1>
        <p className="mt-1 text-lg text-muted">{t('common.app.subtitle')}</p>
      </div>
    </main>
  );
}
