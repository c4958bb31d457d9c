/*
 * Reads the profile through the bridge for the current user id. Returning to the window refreshes
 * the wallet each time, but reads the profile again only while no reading has succeeded.
 */
import { useEffect, useState } from 'react';
import { getBridge } from '../../bridge/page';
import type { AccountProfile } from '../../bridge/records/cloud';
import { useCloudAccount, useCloudAccountState } from '../account/CloudAccountProvider';

/** Who is signed in. The credits are read again whenever the user comes back. */
export function useAccountProfile(): AccountProfile | null {
  const { refreshWallet } = useCloudAccount();
  const userId = useCloudAccountState((state) => state.account.userId);
  const [profile, setProfile] = useState<AccountProfile | null>(null);
  useEffect(() => {
    if (userId === null) return undefined;
    let isCurrent = true;
    let isKnown = false;
    const load = async () => {
      const reply = await getBridge().quillary.getProfile();
      // A reply that comes after the cleanup belongs to an earlier user. A failed one leaves
      // isKnown false, so the next focus tries again.
      if (!isCurrent || !reply.ok) return;
      isKnown = true;
      setProfile(reply.value);
    };
    const refresh = () => {
      void refreshWallet();
      if (!isKnown) void load();
    };
    void load();
    window.addEventListener('focus', refresh);
    return () => {
      isCurrent = false;
      window.removeEventListener('focus', refresh);
      // Clears the profile when the user changes or signs out.
      setProfile(null);
    };
  }, [userId, refreshWallet]);
  return profile;
}
