/*
 * Puts an icon button in front of a popover whose body follows the cloud account store: `signedIn`
 * alone picks between the wallet with its account actions and the sign-in prompt. Opening it while
 * signed in asks for a wallet refresh, and the result comes back through the store that `SignedIn`
 * reads, not through props. Signing in or out therefore swaps the body in place, while the open
 * state stays local to the popover.
 */
import { UserCircleIcon } from '@phosphor-icons/react';
import { useState } from 'react';
import { getBridge } from '../../../bridge/page';
import { useCloudAccount, useCloudAccountState } from '../../account/CloudAccountProvider';
import { SignInButton } from '../../account/SignInButton';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { IconButton } from '../../ui/IconButton';
import { Popover } from '../../ui/Popover';

function SignedIn() {
  const { t, locale } = useI18n();
  const { signOut } = useCloudAccount();
  // The dash depends on the wallet being there, not on the number, so a balance of 0 is shown as 0
  // and only a missing wallet gives the dash. An empty plan name drops the plan line.
  const wallet = useCloudAccountState((state) => state.wallet);
  return (
    <>
      <dl className="flex items-baseline justify-between text-base">
        <dt className="text-muted">{t('cloud.account.credits')}</dt>
        <dd className="font-semibold tabular-nums">
          {wallet ? wallet.totalAvailable.toLocaleString(locale) : '—'}
        </dd>
      </dl>
      {wallet?.planName && (
        <p className="text-sm text-muted">{t('cloud.account.plan', { plan: wallet.planName })}</p>
      )}
      <div className="mt-1 flex gap-2 *:grow">
        <Button onClick={() => void getBridge().quillary.openStudio('/dashboard')}>
          {t('cloud.account.openStudio')}
        </Button>
        <Button variant="ghost" onClick={() => void signOut()}>
          {t('cloud.account.signOut')}
        </Button>
      </div>
    </>
  );
}

function SignedOut() {
  const { t } = useI18n();
  return (
    <>
      <p className="text-sm text-pretty text-muted">{t('cloud.account.reason')}</p>
      <SignInButton label={t('cloud.account.signIn')} waiting={t('cloud.account.waiting')} />
    </>
  );
}

/** The account with the online service, at the foot of the rail. */
export function AccountPopover() {
  const { t } = useI18n();
  const { refreshWallet } = useCloudAccount();
  // The two are used separately: `userId` only decides whether the header has a second line, so a
  // missing id doesn't affect the body.
  const { signedIn, userId } = useCloudAccountState((state) => state.account);
  const [isOpen, setOpen] = useState(false);
  const title = t('cloud.account.title');
  return (
    <Popover
      open={isOpen}
      onOpenChange={(open) => {
        setOpen(open);
        // Closing also comes through here, with `open` false, and must not refresh. The call isn't
        // awaited, so the popover opens at once with the last known credits.
        if (open && signedIn) void refreshWallet();
      }}
      side="right"
      align="end"
      className="w-64"
      trigger={
        <IconButton
          label={title}
          tooltipSide="right"
          className="relative size-9! rounded-tile!"
          icon={
            <>
              <UserCircleIcon size={20} weight={signedIn ? 'fill' : 'regular'} />
              {signedIn && (
                <span className="absolute top-1.5 right-1.5 size-2 rounded-full bg-success ring-2 ring-panel" />
              )}
            </>
          }
        />
      }
    >
      <div className="flex flex-col gap-2">
        <header>
          <h2 className="text-base font-semibold">{title}</h2>
          {userId && <p className="truncate text-xs text-faint">{userId}</p>}
        </header>
        {signedIn ? <SignedIn /> : <SignedOut />}
      </div>
    </Popover>
  );
}
