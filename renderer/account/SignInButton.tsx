/*
 * Offers the sign-in and, while it runs, a waiting text with a way to cancel. The flag lives in
 * the shared account state, so all such buttons under one provider switch together. Cancelling
 * only asks the bridge to stop; the first button returns when signIn settles and clears the flag.
 */
import { useI18n } from '../locales/i18n';
import { Button } from '../ui/Button';
import { Spinner } from '../ui/Spinner';
import { useCloudAccount, useCloudAccountState } from './CloudAccountProvider';

interface SignInButtonProps {
  label: string;
  /** Shown while the user signs in in the browser. */
  waiting: string;
}

export function SignInButton({ label, waiting }: SignInButtonProps) {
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
      <span className="grow">{waiting}</span>
      <Button size="sm" onClick={cancelSignIn}>
        {t('common.actions.cancel')}
      </Button>
    </div>
  );
}
