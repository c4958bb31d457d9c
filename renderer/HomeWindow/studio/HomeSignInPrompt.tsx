/*
 * Shows one row with an icon, a reason to sign in and the shared sign-in button. It holds no state
 * and only hands the button its two texts, one as the label and one for waiting.
 */
import { CloudIcon } from '@phosphor-icons/react';
import { SignInButton } from '../../account/SignInButton';
import { useI18n } from '../../locales/i18n';

/** Stands where a signed-in user finds the videos of the website. */
export function HomeSignInPrompt() {
  const { t } = useI18n();
  return (
    <section className="flex items-center gap-4 rounded-panel bg-panel px-5 py-4 shadow-[inset_0_0_0_1px_var(--line)]">
      <CloudIcon size={24} weight="duotone" className="shrink-0 text-accent-text" />
      <p className="min-w-0 grow text-base text-muted">{t('home.studio.signInReason')}</p>
      <SignInButton
        label={t('cloud.account.signInToQuillary')}
        waiting={t('home.studio.waiting')}
      />
    </section>
  );
}
