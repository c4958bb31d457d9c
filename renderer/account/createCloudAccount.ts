import { createStore, type StoreApi } from 'zustand/vanilla';
import { getBridge } from '../../bridge/page';
import {
  type AccountState,
  type CloudError,
  type CloudResult,
  OTHER_ACCOUNT,
  type Wallet,
} from '../../bridge/records/cloud';
import type { MessageKey } from '../locales/messages';
import { say } from '../locales/say';
import { describeCloudError } from './describeCloudError';

export interface CloudAccountState {
  /** False until it is known whether the user is signed in. Nobody is asked to sign in before. */
  isKnown: boolean;
  account: AccountState;
  /** Null while it isn't known. */
  wallet: Wallet | null;
  /** The user is in the browser. */
  signingIn: boolean;
}

/** The user's account with the online service, as one window sees it. */
export interface CloudAccount {
  /** Without a service, nothing that needs one is shown. */
  readonly hasService: boolean;
  readonly state: StoreApi<CloudAccountState>;
  /** Settles when the user is done in the browser. */
  signIn(): Promise<void>;
  cancelSignIn(): void;
  signOut(): Promise<void>;
  refreshWallet(): Promise<void>;
  /** Tells the user of a failed call; the fallback is for one that gives no reason. */
  reportError(error: CloudError, fallback?: string): CloudError;
  /** The value of a call that went well; else the user is told, and it is null. */
  unwrap<Value>(result: CloudResult<Value>, fallback: string): Value | null;
  /**
   * Hears that the account has gone, and with it everything that was shown, typed or awaited for it;
   * also that one has come. Returns the way to stop.
   */
  onChange(listener: () => void): () => void;
  /** Starts to follow the account; returns the way to stop. */
  connect(): () => void;
}

interface Message {
  /** A message with the id of one that is shown takes its place. */
  id?: string;
  description?: string;
  action?: { label: string; onClick(): void };
}

type NotifyAccount = Record<'success' | 'error', (text: string, message?: Message) => unknown>;

/** Set while all windows know that a session has ended. */
const END_IS_TOLD = 'quillary.sessionEndIsTold';

/** What the user can do about an error on the website. */
const studioLabels: Partial<Record<string, MessageKey>> = {
  CREDIT_INSUFFICIENT: 'cloud.errors.buyCredits',
  QUOTA_EXCEEDED: 'cloud.account.openStudio',
};

const signedOut: AccountState = { signedIn: false, userId: null };

export function createCloudAccount(notify: NotifyAccount, hasService: boolean): CloudAccount {
  const state = createStore<CloudAccountState>(() => ({
    isKnown: false,
    account: signedOut,
    wallet: null,
    signingIn: false,
  }));

  const readUserId = () => state.getState().account.userId;

  function tellSessionEnded() {
    window.localStorage.setItem(END_IS_TOLD, '1');
    notify.error(say('cloud.errors.sessionEnded'), { id: 'session-ended' });
  }

  async function refreshWallet() {
    const userId = readUserId();
    const reply = await getBridge().quillary.getWallet();
    if (userId !== null && userId === readUserId())
      state.setState({ wallet: reply.ok ? reply.value : null });
  }

  /** A window that opens later finds things as they are; what has changed is news for each. */
  function follow(account: AccountState, isNews = true) {
    const { userId, hasEnded: wasEnded } = state.getState().account;
    const isAnother = account.userId !== userId;
    state.setState({ isKnown: true, account, ...(isAnother && { wallet: null }) });
    if (account.signedIn) window.localStorage.removeItem(END_IS_TOLD);
    const isToldNow = isNews || window.localStorage.getItem(END_IS_TOLD) === null;
    if (account.hasEnded && !wasEnded && isToldNow) tellSessionEnded();
    if (account.signedIn && isAnother) void refreshWallet();
  }

  function reportError(error: CloudError, fallback?: string): CloudError {
    // It was asked for by somebody who isn't here any more.
    if (error.code === OTHER_ACCOUNT) return error;
    if (error.code === 'UNAUTHORIZED') {
      const { isKnown, account } = state.getState();
      // Whoever has signed out knows why nothing is done any more.
      const hasLeft = isKnown && !account.signedIn && !account.hasEnded;
      if (!hasLeft) tellSessionEnded();
      return error;
    }
    const label = studioLabels[error.code];
    const action = label && {
      label: say(label),
      onClick: () => void getBridge().quillary.openStudio('/dashboard'),
    };
    notify.error(describeCloudError(error, fallback), { action });
    return error;
  }

  return {
    hasService,
    state,
    refreshWallet,
    reportError,
    unwrap(result, fallback) {
      if (result.ok) return result.value;
      reportError(result.error, fallback);
      return null;
    },
    async signIn() {
      state.setState({ signingIn: true });
      try {
        const reply = await getBridge().quillary.signIn();
        if (reply.ok) {
          follow(reply.value);
          const isForgotten = reply.value.isRemembered === false;
          const description = isForgotten ? say('cloud.account.notRemembered') : undefined;
          notify.success(say('cloud.account.signedIn'), { description });
        } else if (!/cancelled/i.test(reply.error.message)) {
          reportError(reply.error, say('cloud.errors.signIn'));
        }
      } finally {
        state.setState({ signingIn: false });
      }
    },
    cancelSignIn: () => void getBridge().quillary.cancelSignIn(),
    async signOut() {
      await getBridge().quillary.signOut();
      follow(signedOut);
    },
    onChange: (listener) =>
      state.subscribe((now, before) => {
        if (now.account.userId !== before.account.userId) listener();
      }),
    connect() {
      if (!hasService) return () => {};
      const { getAccount, onAccountChanged } = getBridge().quillary;
      let isHeard = false;
      const stop = onAccountChanged((account) => {
        isHeard = true;
        follow(account);
      });
      void getAccount()
        .catch(() => signedOut)
        .then((account) => {
          // An event that arrived while this was asked for is newer than the answer.
          if (!isHeard) follow(account, false);
        });
      return () => {
        isHeard = true;
        stop();
      };
    },
  };
}
