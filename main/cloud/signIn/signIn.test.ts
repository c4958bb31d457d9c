/*
 * Plays the browser's part in a sign-in: the tests post accounts over HTTP to the local callback
 * and check both the status that the page gets and how the attempt's result settles. The server
 * and its table of states outlast a single test, so a finished state stays known until an attempt
 * with the same state begins. The last test goes one level up, to createSignIn, and checks which
 * of two overlapping attempts opens a page.
 */
import { once } from 'node:events';
import { type AddressInfo, connect } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { sendOddRequests } from '../../../tests/tools/oddRequests';
import { runAsStranger } from '../../../tests/tools/runAsStranger';
import type { SignInCredentials } from '../account/accountSession';
import { createSignIn } from './createSignIn';
import { startLoopbackSignIn } from './startLoopbackSignIn';

const userId = '0b6f7a52-8c1d-4e6a-9b1e-3f1f2a7c9d10';

/**
 * Starts an attempt under the fixed state 'right', which options can replace, and reads the
 * callback address out of the login URL as the website would. Cancelling at the end also clears
 * the timer of an attempt that is still open, and changes nothing for a settled one.
 */
async function begin(options = {}) {
  const attempt = await startLoopbackSignIn('https://studio.quillary.example/', {
    state: 'right',
    ...options,
  });
  onTestFinished(attempt.cancel);
  const callback = new URL(attempt.loginUrl).searchParams.get('redirect_uri')!;
  const post = async (body: unknown, type = 'application/json') => {
    // A string goes out as it is, so that a test can send broken JSON.
    const text = typeof body === 'string' ? body : JSON.stringify(body);
    const request = { method: 'POST', headers: { 'Content-Type': type }, body: text };
    return (await fetch(callback, request)).status;
  };
  return { ...attempt, callback, post };
}

test('a sign-in goes on through whatever other pages send, until the right one comes', async () => {
  const { loginUrl, callback, post, result } = await begin();
  expect(loginUrl).toBe(
    `https://studio.quillary.example/desktop-login?redirect_uri=${encodeURIComponent(callback)}&state=right&session_handoff=1`,
  );
  await sendOddRequests(Number(new URL(callback).port));
  const page = await fetch(`${callback}?from=browser`);
  expect(page.headers.get('cache-control')).toBe('no-store');
  expect(await page.text()).toContain('Signing you in');
  expect((await fetch(callback.replace('/callback', '/'))).status).toBe(404);

  const account = { state: 'right', auth_token: 'token', user_id: userId };
  // None of these refusals ends the attempt. The wrong type is turned away before the body is
  // read; a wrong state, a missing one and unreadable JSON all lead to a state that no attempt
  // has.
  expect(await post(account, 'text/plain')).toBe(405);
  expect(await post({ ...account, state: 'guessed' })).toBe(400);
  expect(await post({ auth_token: 'token', user_id: userId })).toBe(400);
  expect(await post('{')).toBe(400);
  // The account with an empty padding takes 100 bytes, which leaves 65,436 for the padding. One
  // more makes 65,537 bytes and is refused, while exactly 65,536 are accepted.
  const padding = 64 * 1024 - JSON.stringify({ ...account, padding: '' }).length;
  expect(await post({ ...account, padding: 'x'.repeat(padding + 1) })).toBe(400);
  expect(await post({ ...account, padding: 'x'.repeat(padding) })).toBe(204);
  expect(await result).toEqual({ authToken: 'token', refreshToken: '', userId });
});

// Runs only as root; on a system without getuid it is skipped.
test.runIf(process.getuid?.() === 0)(
  'another user of the computer can’t sign this one in, even with the right state',
  async () => {
    const { callback, post, result } = await begin();
    const account = { state: 'right', auth_token: 'token', user_id: userId };
    const port = Number(new URL(callback).port);
    // Stays open while the other user connects, so that both connections have the same pair of
    // ports at the same time.
    const browser = connect(port, '127.0.0.1');
    onTestFinished(() => void browser.destroy());
    await once(browser, 'connect');
    // He takes the port of the user's browser, at another address of the same computer.
    const { port: localPort } = browser.address() as AddressInfo;
    const request = {
      ...{ port, host: '127.0.0.1', localAddress: '127.0.0.5', localPort },
      ...{ path: '/callback', method: 'POST', headers: { 'Content-Type': 'application/json' } },
    };
    // He is refused or cut off, whichever comes first.
    await runAsStranger(
      `const leave = () => process.exit();
      require('http').request(${JSON.stringify(request)}, leave).on('error', leave)
        .end(${JSON.stringify(JSON.stringify(account))})`,
    );
    // Had the stranger's account been taken, the attempt would be over and this would answer 410.
    expect(await post({ ...account, auth_token: 'mine' })).toBe(204);
    expect(await result).toMatchObject({ authToken: 'mine' });
  },
);

// The first row has full credentials, yet its error wins. The second lacks a user id, which counts
// as a failure of its own.
test.each([
  [{ error: 'No licence', auth_token: 'token', user_id: userId }, 'Sign-in failed: No licence'],
  [{ auth_token: 'token' }, 'Sign-in failed: missing_credentials'],
])('a sign-in that the website refuses fails: %o', async (answer, message) => {
  const { post, result } = await begin();
  // The same status as for a wrong state, but here the state is right, so the attempt ends and its
  // result rejects.
  expect(await post({ state: 'right', ...answer })).toBe(400);
  await expect(result).rejects.toThrow(message);
});

test('a sign-in that nobody finishes keeps its port, where a late account gets nowhere', async () => {
  // Both finished attempts need states of their own: beginning again under the same state would
  // open it once more.
  const late = await begin({ state: 'late', timeoutMs: 50 });
  await expect(late.result).rejects.toThrow('Sign-in timed out');
  const left = await begin({ state: 'left' });
  left.cancel();
  const { callback, post, result } = await begin();
  const account = { auth_token: 'token', user_id: userId };
  // The ended state is still known, hence 410 and not 400. The equal callback addresses show that
  // the port was kept.
  expect([await post({ state: 'late', ...account }), left.callback]).toEqual([410, callback]);
  expect(await post({ state: 'left', ...account })).toBe(410);
  expect(await post({ state: 'right', ...account })).toBe(204);
  expect(await result).toMatchObject({ userId });
});

test('a newer sign-in or a cancel ends the one before, also while that one still starts', async () => {
  const opened: string[] = [];
  const account = { signIn: async (given: SignInCredentials) => ({ signedIn: true, ...given }) };
  const { signIn, cancelSignIn } = createSignIn(account, 'https://studio.example', async (url) => {
    opened.push(url);
  });
  const first = signIn();
  // Called before the first attempt has its loopback. When that is ready, the first finds itself
  // replaced, cancels it and opens no page.
  const second = signIn();
  await expect(first).rejects.toThrow('Sign-in cancelled');
  // Waits for the second page, so that the cancel below meets an attempt that is already in the
  // browser.
  await expect.poll(() => opened.length).toBe(1);
  cancelSignIn();
  await expect(second).rejects.toThrow('Sign-in cancelled');
  expect(opened).toHaveLength(1);
});
