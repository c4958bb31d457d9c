import { afterEach, expect, test, vi } from 'vitest';
import type { AccountState, CloudResult, Wallet } from '../../bridge/records/cloud';
import { createCloudAccount } from './createCloudAccount';

afterEach(() => {
  globalThis.quillaryBridge = undefined;
});

const failed = (code: string, message = '', details: Record<string, unknown> | null = null) =>
  ({ ok: false, error: { status: 0, code, message, details } }) as const;

function follow(signIn: () => Promise<CloudResult<AccountState>>) {
  let announce = (_account: AccountState) => {};
  const wallet = { totalAvailable: 5 } as Wallet;
  const getWallet = vi.fn(async () => ({ ok: true, value: wallet }) as const);
  globalThis.quillaryBridge = {
    quillary: {
      getAccount: async () => ({ signedIn: false, userId: null }),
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
  const account = createCloudAccount({ success: say, error: say }, true);
  account.connect();
  return { ...account, messages, getWallet, announce: (state: AccountState) => announce(state) };
}

test('a sign-in brings the credits once, and they go with the account', async () => {
  const signedIn = { signedIn: true, userId: 'u' };
  const { signIn, announce, state, getWallet, messages } = follow(async () => {
    announce(signedIn);
    return { ok: true, value: signedIn };
  });
  const signing = signIn();
  expect(state.getState().signingIn).toBe(true);
  await signing;
  await expect.poll(() => state.getState().wallet?.totalAvailable).toBe(5);
  expect([getWallet.mock.calls.length, messages]).toEqual([1, ['Signed in to Quillary']]);
  announce({ signedIn: false, userId: null });
  expect(state.getState()).toMatchObject({ signingIn: false, wallet: null });
});

test('a session that the service ends is told, and not what a user stops by signing out', async () => {
  const { announce, reportError, messages } = follow(async () => failed('INTERNAL'));
  announce({ signedIn: true, userId: 'u' });
  announce({ signedIn: false, userId: null });
  reportError(failed('UNAUTHORIZED').error);
  expect(messages).toEqual([]);
  announce({ signedIn: true, userId: 'u' });
  announce({ signedIn: false, userId: null, hasEnded: true });
  expect(messages).toEqual(['Your Quillary session ended. Sign in again.']);
});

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
])('%o is told in words', async (reply, told) => {
  const { signIn, messages } = follow(async () => reply);
  await signIn();
  expect(messages).toEqual(told);
});
