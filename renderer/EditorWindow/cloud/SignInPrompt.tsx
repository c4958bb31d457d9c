/*
 * Shows why an account is needed next to the button that starts the sign-in. The caller decides
 * when to show it and supplies `reason` already translated; the button's two labels are translated
 * here.
 */
import { UserCircleIcon } from '@phosphor-icons/react';
import { SignInButton } from '../../account/SignInButton';
import { useI18n } from '../../locales/i18n';

/** Stands in a panel that needs an account. */
export function SignInPrompt({ reason }: { reason: string }) {
  const { t } = useI18n();
  return (
    <div className="flex flex-col gap-4 rounded-panel bg-control p-4">
      <UserCircleIcon size={28} weight="duotone" className="text-accent-text" />
      <p className="text-base text-pretty text-muted">{reason}</p>
      <SignInButton
        label={t('cloud.account.signInToQuillary')}
        waiting={t('cloud.account.waiting')}
      />
    </div>
  );
}
