// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CloudResult } from '../../../bridge/records/cloud';
import { forgetAskedFor, orderOnce } from './askedFor';

const refuse = (status: number, code = 'INTERNAL'): CloudResult<never> => ({
  ok: false,
  error: { status, code, message: '', details: null },
});

/** A service that speaks for money, and is asked over a line that may lose its answer. */
function openAccount() {
  // `paid` counts the orders that reached the service, `isReady` says whether a search finds the
  // result, and `isAwaited` can be switched off to play a user who cancels.
  const service = { paid: 0, isReady: false, isAwaited: true };
  const find = vi.fn(
    async (): Promise<CloudResult<string | null>> => ({
      ok: true,
      value: service.isReady ? 'speech' : null,
    }),
  );
  // `answer` is what comes back over the line, and `isDone` is whether the service did the work.
  // They are separate so that a finished order can still look like a failure.
  const order = async (answer?: CloudResult<string>, isDone = true) => {
    const reply = await orderOnce('voiceover', 's', 'v1', {
      find,
      async order() {
        service.paid += 1;
        // What was once finished stays findable, even if a later order does nothing.
        service.isReady ||= isDone;
        return answer ?? { ok: true, value: 'speech' };
      },
      isAwaited: () => service.isAwaited,
    });
    // Only a success clears the memory. After a failure the next call with 'v1' can count as a
    // repetition and search first.
    if (reply.ok) forgetAskedFor('voiceover', 's');
    return reply;
  };
  return { service, find, order };
}

beforeEach(() => {
  // `orderOnce` pauses five seconds between searches, which fake time lets the tests skip.
  vi.useFakeTimers();
  // Remembered orders live in local storage and would otherwise carry over into the next test.
  window.localStorage.clear();
});
afterEach(() => {
  vi.useRealTimers();
});

test.each([
  ['a connection that breaks', refuse(0, 'NETWORK')],
  ['a gateway that reaches nobody', refuse(502, 'UPSTREAM_FAILURE')],
  ['a gateway that is overloaded', refuse(503)],
  ['a gateway that has waited too long', refuse(524)],
])('%s costs nothing twice', async (_, lost) => {
  const { service, order } = openAccount();
  expect(await order(lost)).toEqual({ ok: true, value: 'speech' });
  expect(service.paid).toBe(1);
});

test('what was paid for isn’t ordered again where it can’t be looked for', async () => {
  const { service, find, order } = openAccount();
  find.mockResolvedValueOnce(refuse(0, 'NETWORK'));
  await order(refuse(502));
  // The second call finds the order remembered and searches first. As that search fails too, it
  // returns the error without ordering; the third call finds the speech, so `paid` stays at 1.
  find.mockResolvedValueOnce(refuse(500));
  expect(await order()).toMatchObject({ ok: false });
  expect(await order()).toMatchObject({ ok: true });
  expect(service.paid).toBe(1);
});

test('what was refused or never begun can be ordered at once', async () => {
  const { service, find, order } = openAccount();
  await order(refuse(402), false);
  // A plain refusal such as 402 means that no answer was lost, so there is nothing to search for.
  expect(find).not.toHaveBeenCalled();
  expect(await order(refuse(503), false)).toEqual(refuse(503));
  expect(await order()).toMatchObject({ ok: true });
  expect(service.paid).toBe(3);
});

test('when a gateway gives up, the service is given time for the rest, but not for ever', async () => {
  const { service, order } = openAccount();
  const late = order(refuse(504), false);
  await vi.advanceTimersByTimeAsync(60_000);
  // The result appears just after the search at 60 seconds, so the next one, at 65, brings it.
  service.isReady = true;
  await vi.advanceTimersByTimeAsync(5000);
  expect(await late).toMatchObject({ ok: true });

  service.isReady = false;
  const never = order(refuse(504), false);
  // Six minutes exceed the five for which a search goes on after a 504; then the first error is
  // returned.
  await vi.advanceTimersByTimeAsync(6 * 60_000);
  expect(await never).toEqual(refuse(504));

  // Cancelled while it is looked for: then it isn't ordered, either.
  service.isAwaited = false;
  // The unanswered 504 is still remembered, so this call searches, finds nothing and stops before
  // ordering. `paid` therefore stays at 2.
  expect(await order()).toMatchObject({ error: { code: 'CANCELLED' } });
  expect(service.paid).toBe(2);
});
