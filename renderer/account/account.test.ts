// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import type { AccountState, CloudResult, Wallet } from '../../bridge/records/cloud';
import { createCloudAccount } from './createCloudAccount';

// The mark that a session's end was told lives in the page's storage. Left there, it would silence
// the message in a later test.
afterEach(() => {
  globalThis.quillaryBridge = undefined;
  window.localStorage.clear();
});

/**
 * Builds the reply of a failed call. By default it has neither message nor details, which leads to
 * the fallback texts.
 */
const failed = (code: string, message = '', details: Record<string, unknown> | null = null) =>
  ({ ok: false, error: { status: 0, code, message, details } }) as const;

/**
 * Installs a fake bridge, creates an account on it and connects it, as a window would. Successes
 * and errors land in the same list, so the tests see the number and order of messages but not
 * their kind.
 */
function follow(
  signIn: () => Promise<CloudResult<AccountState>>,
  account: AccountState = { signedIn: false, userId: null },
) {
  // Does nothing until connect subscribes; from then on it is the account's own listener, through
  // which a test plays the main process.
  let announce = (_account: AccountState) => {};
  const wallet = { totalAvailable: 5 } as Wallet;
  const getWallet = vi.fn(async () => ({ ok: true, value: wallet }) as const);
  globalThis.quillaryBridge = {
    quillary: {
      // Answers asynchronously, so an event that a test announces right after follow comes first,
      // and this answer is then ignored.
      getAccount: async () => account,
      getWallet,
      signIn,
      onAccountChanged: (listener: typeof announce) => {
        announce = listener;
        return () => {};
      },
    } as never,
  };
  const messages: string[] = [];
  const say = (message: string) => messages.push(message);
  const cloudAccount = createCloudAccount({ success: say, error: say }, true);
  cloudAccount.connect();
  return {
    ...cloudAccount,
    messages,
    getWallet,
    announce: (state: AccountState) => announce(state),
  };
}

// The event arrives before the reply to signIn, so the same account is followed twice. The second
// time its user id is no longer new, and the wallet isn't fetched again.
test('a sign-in brings the credits once, and they go with the account', async () => {
  const signedIn = { signedIn: true, userId: 'u' };
  const { signIn, announce, state, getWallet, messages } = follow(async () => {
    announce(signedIn);
    return { ok: true, value: signedIn };
  });
  const signing = signIn();
  // The flag is set before signIn first awaits, so it can be read without waiting.
  expect(state.getState().signingIn).toBe(true);
  await signing;
  await expect.poll(() => state.getState().wallet?.totalAvailable).toBe(5);
  expect([getWallet.mock.calls.length, messages]).toEqual([1, ['Signed in to Quillary']]);
  announce({ signedIn: false, userId: null });
  expect(state.getState()).toMatchObject({ signingIn: false, wallet: null });
});

test('an answer about one account’s credits isn’t shown to the next', async () => {
  const { announce, state, getWallet } = follow(async () => failed('INTERNAL'));
  let answerLate = (_: { ok: true; value: Wallet }) => {};
  // Holds back the answer for the first user until the second has signed in.
  getWallet.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)));
  announce({ signedIn: true, userId: 'first' });
  announce({ signedIn: false, userId: null });
  // The second user's question is never answered, so only the late answer could fill the wallet.
  getWallet.mockReturnValueOnce(new Promise(() => {}));
  announce({ signedIn: true, userId: 'second' });
  answerLate({ ok: true, value: { totalAvailable: 7 } as Wallet });
  // Lets the waiting promise callbacks run first; without it the check for null would pass too
  // early.
  await new Promise((resolve) => setTimeout(resolve));
  expect(state.getState().wallet).toBeNull();
});

test('that a session has ended is told once, not by each window that opens later', async () => {
  const ended = { signedIn: false, userId: null, hasEnded: true };
  // Each call stands for another window: it has a state of its own but shares the storage with the
  // others.
  const open = async () => {
    const window = follow(async () => failed('INTERNAL'), ended);
    await expect.poll(() => window.state.getState().isKnown).toBe(true);
    return window;
  };
  const first = await open();
  expect(first.messages).toHaveLength(1);
  expect((await open()).messages).toEqual([]);
  // Signing in removes the mark from the storage. The end that follows is told again and sets the
  // mark anew, which keeps the last window silent.
  first.announce({ signedIn: true, userId: 'u' });
  first.announce(ended);
  expect(first.messages).toHaveLength(2);
  expect((await open()).messages).toEqual([]);
});

test('a session that the service ends is told, and not what a user stops by signing out', async () => {
  const { announce, reportError, messages } = follow(async () => failed('INTERNAL'));
  announce({ signedIn: true, userId: 'u' });
  announce({ signedIn: false, userId: null });
  // A call refused after a sign-out gives no message, because the account is known to be signed
  // out without having been ended by the service.
  reportError(failed('UNAUTHORIZED').error);
  expect(messages).toEqual([]);
  announce({ signedIn: true, userId: 'u' });
  announce({ signedIn: false, userId: null, hasEnded: true });
  expect(messages).toEqual(['Your Quillary session ended. Sign in again.']);
});

// Cancelling is recognized by the message in either case of letters and isn't told. Missing
// credits are named with figures only if the details bring them, and the limit's reason gets its
// full stop before the advice is added.
test.each([
  [failed('INTERNAL', 'Sign-in Cancelled'), []],
  [
    failed('NETWORK', 'ECONNREFUSED'),
    ["Can't reach Quillary. Check your internet connection and try again."],
  ],
  [failed('VALIDATION'), ['Sign-in failed']],
  [
    failed('CREDIT_INSUFFICIENT', '', { required: 120, available: 35 }),
    ['Not enough credits: this needs 120, you have 35.'],
  ],
  [failed('CREDIT_INSUFFICIENT'), ['Not enough Quillary credits.']],
  [
    failed('QUOTA_EXCEEDED', 'You have reached 20 translations this month'),
    ['You have reached 20 translations this month. Try again later, or choose a larger plan.'],
  ],
])('%o is told in words', async (reply, told) => {
  const { signIn, messages } = follow(async () => reply);
  await signIn();
  expect(messages).toEqual(told);
});
