/*
 * Shows the app's name, the one place of the navigation, the account and the way to the about
 * dialog. The profile comes from the parent, while the state of the account is read from the
 * provider.
 */
import { HouseIcon } from '@phosphor-icons/react';
import { useState } from 'react';
import type { AccountProfile } from '../../bridge/records/cloud';
import { useCloudAccountState } from '../account/CloudAccountProvider';
import { useI18n } from '../locales/i18n';
import { Button } from '../ui/Button';
import { AboutDialog } from './AboutDialog';
import { SidebarAccount } from './SidebarAccount';

export function HomeSidebar({ profile }: { profile: AccountProfile | null }) {
  const { t } = useI18n();
  // Until it is known whether someone is signed in, the account's place stays empty, so a
  // signed-in user doesn't first see the signed-out state.
  const isAccountKnown = useCloudAccountState((state) => state.isKnown);
  // Held here because the button opens the dialog and the dialog closes itself through the same
  // state.
  const [isAboutOpen, setIsAboutOpen] = useState(false);
  return (
    <aside className="flex w-56 shrink-0 flex-col border-r border-line bg-panel p-3">
      <p className="flex items-center gap-2.5 px-2 py-2.5 text-lg font-semibold tracking-tight">
        <img src="/app-icons/quillary-128.png" alt="" width={28} height={28} />
        {t('common.app.name')}
      </p>
      <nav aria-label={t('home.navigation')} className="mt-4 grow">
        <span
          aria-current="page"
          className="flex h-9 items-center gap-2.5 rounded-control bg-control-hover px-2.5 text-base font-medium"
        >
          <HouseIcon size={18} weight="fill" className="text-accent-text" />
          {t('home.home')}
        </span>
      </nav>
      {isAccountKnown && <SidebarAccount profile={profile} />}
      <Button variant="ghost" size="sm" className="self-start" onClick={() => setIsAboutOpen(true)}>
        {t('home.about.open')}
      </Button>
      <AboutDialog open={isAboutOpen} onOpenChange={setIsAboutOpen} />
    </aside>
  );
}
