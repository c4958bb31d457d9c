import { UserCircleIcon } from '@phosphor-icons/react';
import { useCloudAccount, useCloudAccountState } from '../../account/CloudAccountProvider';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Spinner } from '../../ui/Spinner';

/** Starts a sign-in, and tells that it waits for the browser. */
export function SignInButton({ label }: { label: string }) {
  const { t } = useI18n();
  const { signIn, cancelSignIn } = useCloudAccount();
  const isWaiting = useCloudAccountState((state) => state.signingIn);
  if (!isWaiting) {
    return (
      <Button variant="primary" onClick={() => void signIn()}>
        {label}
      </Button>
    );
  }
  return (
    <div className="flex items-center gap-2.5 text-sm text-muted">
      <Spinner size={14} />
      <span className="grow">{t('cloud.account.waiting')}</span>
      <Button size="sm" onClick={cancelSignIn}>
        {t('common.actions.cancel')}
      </Button>
    </div>
  );
}

/** Stands in a panel that needs an account. */
export function SignInPrompt({ reason }: { reason: string }) {
  const { t } = useI18n();
  return (
    <div className="flex flex-col gap-4 rounded-panel bg-control p-4">
      <UserCircleIcon size={28} weight="duotone" className="text-accent-text" />
      <p className="text-base text-pretty text-muted">{reason}</p>
      <SignInButton label={t('cloud.account.signInToQuillary')} />
    </div>
  );
}
