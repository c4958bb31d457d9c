/*
 * Draws the account corner in one of two forms: a sign-in button while the shared account state
 * says nobody is signed in, otherwise a card with credits, name, email and a sign-out button. The
 * signed-in flag, the sign-in progress and the wallet come from the account provider, but the
 * profile is handed in by the caller and may still be null.
 */
import { UserCircleIcon } from '@phosphor-icons/react';
import type { AccountProfile } from '../../bridge/records/cloud';
import { useCloudAccount, useCloudAccountState } from '../account/CloudAccountProvider';
import { useI18n } from '../locales/i18n';
import { Button } from '../ui/Button';

/** Who is signed in, and what is left of their credits. */
export function SidebarAccount({ profile }: { profile: AccountProfile | null }) {
  const { t, locale } = useI18n();
  const { signIn, signOut } = useCloudAccount();
  const isSignedIn = useCloudAccountState((state) => state.account.signedIn);
  const isSigningIn = useCloudAccountState((state) => state.signingIn);
  const wallet = useCloudAccountState((state) => state.wallet);
  // The hooks stay above this return, because React needs them to run in the same order on each
  // render.
  if (!isSignedIn) {
    return (
      <Button disabled={isSigningIn} onClick={() => void signIn()}>
        {t(isSigningIn ? 'home.account.signingIn' : 'cloud.account.signIn')}
      </Button>
    );
  }
  // Only null or undefined moves on to the next choice, so an empty name would be shown as it is.
  const name = profile?.name ?? profile?.companyName ?? t('home.account.unnamed');
  return (
    <div className="flex flex-col gap-3 rounded-panel bg-control p-3">
      <p className="flex items-baseline justify-between text-sm text-muted">
        {t('cloud.account.credits')}
        <span className="text-base font-semibold text-ink tabular-nums">
          {wallet ? wallet.totalAvailable.toLocaleString(locale) : '—'}
        </span>
      </p>
      <div className="flex items-center gap-2.5">
        <UserCircleIcon size={26} weight="fill" className="shrink-0 text-faint" />
        <span className="min-w-0">
          <span title={name} className="block truncate text-base font-medium">
            {name}
          </span>
          {profile?.email && (
            <span title={profile.email} className="block truncate text-sm text-muted">
              {profile.email}
            </span>
          )}
        </span>
      </div>
      <Button size="sm" onClick={() => void signOut()}>
        {t('cloud.account.signOut')}
      </Button>
    </div>
  );
}
