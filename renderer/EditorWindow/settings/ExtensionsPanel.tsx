/*
 * Draws a fixed page with a title, an icon and a translated message; it takes no props and changes
 * nothing. The title is its only h2, the level by which the panel's tests recognise a section, so
 * the message is headed by an h3.
 */
import { PuzzlePieceIcon } from '@phosphor-icons/react';
import { useI18n } from '../../locales/i18n';

/** Keeps the place of something that older projects and guides speak of. */
export function ExtensionsPanel() {
  const { t } = useI18n();
  return (
    <section className="flex h-full flex-col">
      <header className="flex h-12 shrink-0 items-center px-4">
        <h2 className="text-base font-semibold">{t('settings.sections.extensions')}</h2>
      </header>
      <div className="flex grow animate-section-in flex-col items-center justify-center gap-2 px-8 pb-16 text-center">
        <PuzzlePieceIcon size={32} weight="duotone" className="mb-1 text-faint" />
        <h3 className="text-base font-medium">{t('settings.extensions.heading')}</h3>
        <p className="text-sm text-pretty text-muted">{t('settings.extensions.text')}</p>
      </div>
    </section>
  );
}
