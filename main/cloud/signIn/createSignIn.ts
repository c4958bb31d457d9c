import type { AccountState } from '../../../bridge/records/cloud';
import type { AccountSessionManager } from '../account/AccountSessionManager';
import { type LoopbackSignIn, startLoopbackSignIn } from './startLoopbackSignIn';

interface SignIn {
  /** Settles when the user is done in the browser; a newer sign-in takes the place of this one. */
  signIn(): Promise<AccountState>;
  cancelSignIn(): void;
}

export function createSignIn(
  account: Pick<AccountSessionManager, 'signIn'>,
  studioUrl: string,
  openSignInPage: (url: string) => Promise<void>,
): SignIn {
  /**
   * The running attempt. One that is still starting looks here whether another one has replaced it.
   */
  let current: { loopback?: LoopbackSignIn } | null = null;

  function cancelSignIn() {
    current?.loopback?.cancel();
    current = null;
  }

  return {
    cancelSignIn,
    async signIn() {
      cancelSignIn();
      const attempt: NonNullable<typeof current> = {};
      current = attempt;
      try {
        const loopback = await startLoopbackSignIn(studioUrl);
        attempt.loopback = loopback;
        if (current !== attempt) loopback.cancel();
        else {
          await openSignInPage(loopback.loginUrl).catch((error) => {
            loopback.cancel();
            throw error;
          });
        }
        return await account.signIn(await loopback.result);
      } finally {
        if (current === attempt) current = null;
      }
    },
  };
}
