/*
 * Exercises sign-in, saved sessions, token renewal and API calls together, against a test service
 * and a clock that moves only when a test sets it. `start()` stands for one run of the program, so
 * a second call over the same data folder is a restart. Failures are queued with
 * `service.interrupt`, or provoked by changing `service.state` until it no longer fits what the
 * client holds. Renewals are posted to `/graphql`, so counting requests there counts attempts to
 * renew.
 */
import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { connectToTestService } from '../testing';

const hour = 60 * 60 * 1000;

/**
 * Stands for any call that needs an account; no test looks at what it replies.
 */
const wallet = '/api/billing/wallet';

test('an account stays signed in over restarts, encrypted, for a week at most', async () => {
  const { start, credentials, service, userData, shell, clock } = await connectToTestService();
  const first = start();
  expect(await first.account.signIn(credentials())).toMatchObject({ isRemembered: true });
  const file = join(userData, 'quillary-account.bin');
  expect((await stat(file)).mode & 0o777).toBe(0o600);
  // Latin-1 turns each byte into one character, so an id stored in plain text would be found among
  // binary data.
  expect(await readFile(file, 'latin1')).not.toContain(service.state.userId);
  expect(await start().account.initialize()).toEqual({
    signedIn: true,
    userId: service.state.userId,
  });

  // Exactly a week is already too long, as `isSessionTooOld` compares with `>=`.
  clock.now += 7 * 24 * hour;
  expect(await start().account.initialize()).toMatchObject({ signedIn: false });
  await expect(stat(file)).rejects.toThrow();

  shell.secrets.available = false;
  expect(await first.account.signIn(credentials())).toMatchObject({
    signedIn: true,
    isRemembered: false,
  });
  await expect(stat(file)).rejects.toThrow();
});

test('a sign-out while the session is still being saved wins', async () => {
  const { start, credentials, shell } = await connectToTestService();
  const { account } = start();
  let openKeyring = () => {};
  // Holds the save at its first step, the question to the keyring, before anything is written.
  const isAvailable = vi.spyOn(shell.secrets, 'isAvailable').mockImplementation(
    () =>
      new Promise((resolve) => {
        openKeyring = () => resolve(true);
      }),
  );
  const signingIn = account.signIn(credentials());
  // Until the save has got this far, `openKeyring` does nothing and calling it would release
  // nobody.
  await expect.poll(() => isAvailable.mock.calls.length).toBe(1);
  const signingOut = account.signOut();
  // The store makes one change after another, so a `clear` waits for the held save. Hence both
  // promises are awaited only after the keyring has answered.
  openKeyring();
  await Promise.all([signingIn, signingOut]);
  expect(await start().account.initialize()).toMatchObject({ signedIn: false });
});

test('calls that find the token refused or at its end share one new token', async () => {
  const { start, credentials, service, clock } = await connectToTestService();
  const { account, api } = start();
  service.state.tokenLifetimeMs = 2 * hour;
  await account.signIn(credentials());
  await api.request(wallet);
  expect(service.count('/graphql')).toBe(0);

  // Of two hours one is left, and `isNearExpiry` counts exactly one hour as near, so the five
  // calls below all want a new token.
  clock.now += hour;
  const ask = () => Promise.all(Array.from({ length: 5 }, () => api.request(wallet)));
  await ask();
  expect(service.count('/graphql')).toBe(1);
  // The service takes a token back before its time.
  service.state.accessToken = 'another';
  // The token from the first renewal is good for two hours again, so only the refusal can cause
  // the second one.
  await ask();
  expect(service.count('/graphql')).toBe(2);
  expect(account.account().signedIn).toBe(true);
});

test('an account is left only when the service says that it must be', async () => {
  const { start, credentials, service, clock } = await connectToTestService();
  const { account, api } = start();
  const states: boolean[] = [];
  account.onChange(({ signedIn }) => states.push(signedIn));
  // A token that lasts an hour is near its end from the start, so requests try to renew it while
  // it still works.
  service.state.tokenLifetimeMs = hour;
  await account.signIn(credentials());

  // None of these replies says that the refresh token is bad, so `refreshAccessToken` fails with
  // `permanent` false for each. The empty object names neither a status nor a reason.
  service.interrupt('/graphql', 'hang up', { status: 503 }, { status: 200, body: {} });
  await api.request(wallet);
  await api.request(wallet);
  // Now the old token has run out too and can't carry the request, yet the account has to stay.
  clock.now += hour;
  await expect(api.request(wallet)).rejects.toMatchObject({ code: 'NETWORK' });
  expect(account.account().signedIn).toBe(true);

  service.state.refreshToken = 'another';
  await expect(api.request(wallet)).rejects.toThrow('Sign in to Quillary first.');
  // One `true` and one `false`: the failed renewals before the refusal have told listeners
  // nothing.
  expect(states).toEqual([true, false]);

  service.state.tokenLifetimeMs = 24 * hour;
  await account.signIn(credentials());
  // A single 401 would be mended by a renewal and a second try; the other one refuses that try as
  // well.
  service.interrupt(wallet, { status: 401 }, { status: 401 });
  await expect(api.request(wallet)).rejects.toMatchObject({ status: 401 });
  expect(account.account()).toMatchObject({ signedIn: false, hasEnded: true });
  await account.signIn(credentials());
  await account.signOut();
  // `toEqual` would notice `hasEnded: true`, which marks an account that the service ended and not
  // the user.
  expect(account.account()).toEqual({ signedIn: false, userId: null });
});

test('what one account has begun is not done in the name of the next, and doesn’t end its session', async () => {
  const { start, credentials, service } = await connectToTestService();
  const { account, api } = start();
  await account.signIn(credentials());
  await account.run(async () => {
    service.interrupt(wallet, { status: 401 });
    // Not awaited yet, so that the next account signs in while this request is under way. The
    // expectation is attached at once, which keeps the rejection from going unhandled.
    const refusal = expect(api.request(wallet)).rejects.toMatchObject({ code: 'OTHER_ACCOUNT' });
    service.state.userId = '00000000-0000-4000-8000-000000000002';
    await account.signIn(credentials());
    await refusal;
    await expect(api.request(wallet)).rejects.toMatchObject({ code: 'OTHER_ACCOUNT' });
  });
  // Outside `run` the call belongs to the account that is signed in now, and the earlier 401 must
  // not have ended it.
  await api.request(wallet);
  expect(account.account()).toEqual({ signedIn: true, userId: service.state.userId });
});

test('a network that is gone for a moment doesn’t end an account, and a token that is still good is used', async () => {
  const { start, credentials, service, clock } = await connectToTestService();
  const { account, api } = start();
  await account.signIn(credentials());
  service.state.accessToken = 'another';
  service.interrupt('/graphql', 'hang up');
  await expect(api.request(wallet)).rejects.toMatchObject({ code: 'NETWORK' });
  expect(account.account().signedIn).toBe(true);
  await api.request(wallet);

  clock.now += 23.5 * hour;
  service.interrupt('/graphql', 'silent');
  const refreshes = service.count('/graphql');
  // `setImmediate` stays real, because the loop below needs it to let the actual network traffic
  // go on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const asking = api.request(wallet);
    // Time moves on only after the renewal has reached the service; moved earlier, it could pass
    // before the time limit has begun to run.
    while (service.count('/graphql') === refreshes) await new Promise(setImmediate);
    vi.advanceTimersByTime(5000);
    await asking;
    await api.request(wallet);
    // The second call must not wait for another renewal right after one that got no answer.
    expect(service.count('/graphql')).toBe(refreshes + 1);
  } finally {
    vi.useRealTimers();
  }
});

test('without a refresh token an account ends a minute before its token does', async () => {
  const { start, credentials, clock } = await connectToTestService();
  const { account } = start();
  // A token without a dot has no payload to decode, so `expiryOf` assumes 24 hours from the
  // sign-in.
  await account.signIn({ ...credentials(), refreshToken: '', authToken: 'no claims' });
  // Leaves 60,001 ms, just over a minute; the next millisecond leaves 60,000, which already counts
  // as the end.
  clock.now += 24 * hour - 60_001;
  expect(await account.getValidSession('no claims')).not.toBeNull();
  clock.now += 1;
  expect(await account.getValidSession()).toBeNull();
});

// In turn: a status missing from the table of codes, a code from the service that replaces the one
// for 402, a reason given as plain text, a refusal inside a 200, and no reply at all.
test.each([
  [{ status: 418 }, { code: 'INTERNAL', message: 'Request failed (418)' }],
  [
    { status: 402, body: { error: { code: 'POOR', message: 'Pay', details: { required: 5 } } } },
    { code: 'POOR', message: 'Pay', details: { required: 5 } },
  ],
  [
    { status: 429, body: { error: 'Slowly' } },
    { code: 'QUOTA_EXCEEDED', message: 'Slowly' },
  ],
  [
    { status: 200, body: { success: false } },
    { status: 400, code: 'VALIDATION' },
  ],
  ['hang up' as const, { status: 0, code: 'NETWORK' }],
])('a reply of %o fails in a way that pages can tell', async (reply, failure) => {
  const { start, credentials, service } = await connectToTestService();
  const { account, api } = start();
  await account.signIn(credentials());
  service.interrupt(wallet, reply);
  await expect(api.request(wallet)).rejects.toMatchObject(failure);
});

test('the log tells what was asked and how it ended, and nothing that opens an account', async () => {
  const { start, credentials, service, log } = await connectToTestService();
  const { account, api } = start();
  // With an hour left the renewal is tried before the call itself, so that its failure gets the
  // chance to reach the log.
  service.state.tokenLifetimeMs = hour;
  await account.signIn(credentials());
  const token = service.state.accessToken;
  service.interrupt('/graphql', { status: 500, body: { message: 'graphql secret' } });
  // The word `secret` also stands in the renewal's error and in the query of the address, so one
  // check covers three ways into the log.
  const message = `Refused ${token}\nat https://storage.example/a?signature=secret`;
  service.interrupt('/api', { status: 409, body: { message } });
  await expect(api.request('/api/anything?key=secret', { body: {} })).rejects.toThrow();
  await log.flushed();
  const text = await readFile(log.filePath, 'utf8');
  expect(text).toMatch(/http POST 127\.0\.0\.1:\d+\/api\/anything 409 \d+ms .*Refused \[token\]/);
  expect(text).not.toContain('secret');
  expect(text).not.toContain(token);
});
