import { useEffect, useState } from 'react';
import { getBridge } from '../../bridge/page';
import type { AccountProfile } from '../../bridge/records/cloud';
import { useCloudAccount, useCloudAccountState } from '../account/CloudAccountProvider';

/** Who is signed in. The credits are read again whenever the user comes back. */
export function useAccountProfile(): AccountProfile | null {
  const { refreshWallet } = useCloudAccount();
  const isSignedIn = useCloudAccountState((state) => state.account.signedIn);
  const [profile, setProfile] = useState<AccountProfile | null>(null);
  useEffect(() => {
    if (!isSignedIn) return undefined;
    let isCurrent = true;
    void getBridge()
      .quillary.getProfile()
      .then((reply) => {
        if (isCurrent && reply.ok) setProfile(reply.value);
      });
    const refresh = () => void refreshWallet();
    window.addEventListener('focus', refresh);
    return () => {
      isCurrent = false;
      window.removeEventListener('focus', refresh);
      setProfile(null);
    };
  }, [isSignedIn, refreshWallet]);
  return profile;
}
