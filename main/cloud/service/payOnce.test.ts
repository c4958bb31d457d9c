/*
 * Runs `createPayOnce` against a simulated service on a fake clock, where hours pass at once. A
 * call of `generate` goes through the running program to `#speak`, which counts the payment, and
 * the result then lands on the timeline of a window. The notes in `#stored` and the voiceovers in
 * `#spoken` outlive a restart, while orders in memory don't. The first three tests play single
 * stories; the last one plays random ones and checks payments and mix-ups after each.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { JsonObject } from '../../ground/jsonFileStore';
import { networkError, QuillaryApiError } from '../errors';
import { createPayOnce } from './payOnce';

// Fake timers move `Date.now` too, by which `payOnce` measures the age of an order.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const minuteMs = 60_000;

/** A service that speaks texts for money, one line to it, and a program with two windows. */
class Voiceovers {
  account = 'first';
  text = 0;
  /** What becomes of the next order. */
  fate: 'done' | 'refused' | 'forgotten' = 'done';
  /** How long a voiceover takes. */
  minutes = 4;
  /** How often each wish was paid for. */
  readonly paid = new Map<string, number>();
  /** Who got somebody else's, or another text. */
  readonly mixedUp: string[] = [];
  readonly #stored: JsonObject = {};
  /** The latest of each account, by a name that no other has, and of which text the service believes it to be. */
  readonly #spoken = new Map<string, { text: number; name: string }>();
  /** What each window has on its timeline, by account. */
  readonly #placed: Record<string, string>[] = [{}, {}];
  #line = new AbortController();
  #program = this.#start();

  /** One that has ended neither writes nor asks any more. */
  #start() {
    const program = { isRunning: true };
    // After `end` the store answers with a promise that never settles, so whatever awaits it stops
    // there, as it would in a process that is gone.
    const inProgram = <Value>(value: () => Value) =>
      program.isRunning ? Promise.resolve(value()) : new Promise<never>(() => {});
    const store = {
      read: () => inProgram(() => ({ ...this.#stored })),
      // A note of `undefined` overwrites the old one under its key, and then reads as no note at
      // all.
      update: (patch: JsonObject) => inProgram(() => void Object.assign(this.#stored, patch)),
    };
    // The account is read in the same turn in which `generate` reads it, so both mean the same one
    // even if it changes while the work is going on.
    const payOnce = createPayOnce(store, async () => this.account);
    return { payOnce, end: () => (program.isRunning = false) };
  }

  restart() {
    this.#program.end();
    this.breakLine();
    this.#program = this.#start();
  }

  breakLine() {
    this.#line.abort();
    // An aborted signal stays aborted, so later orders need a new one.
    this.#line = new AbortController();
  }

  /** The service still names the voiceover of the text before. */
  translate(text = this.text + 1) {
    this.text = text;
    for (const latest of this.#spoken.values()) latest.text = this.text;
  }

  remove(window: number) {
    delete this.#placed[window]![this.account];
  }

  /** Whether the window gets what it wants; it doesn't take it when its user has stopped waiting. */
  async generate(window: number, isCancelled = false): Promise<boolean> {
    const { account, text } = this;
    const placed = this.#placed[window]![account] ?? 'none';
    // Unlike the wish given to `payOnce`, this one names what the window has. Asking for another
    // voiceover of the same text is therefore counted apart, and a count of 2 means that one wish
    // was paid for twice.
    const wish = `${account}, text ${text}, after ${placed}`;
    const name = await this.#program.payOnce({
      wish: text,
      before: this.#spoken.get(account)?.name,
      versionOf: (name) => name,
      find: async (before) => {
        const latest = this.#spoken.get(account);
        // The text alone isn't enough: after `translate(1)`, 'number 1: first 0' counts as text 1,
        // and only its name, which equals `before`, tells that it is the old one.
        const isNew = latest?.text === text && ![before, placed].includes(latest.name);
        return isNew ? latest.name : null;
      },
      place: () => this.#speak(wish, account, text),
    });
    // Compared with the account and text from the start of the call, since both may have changed
    // during the wait. 'number 1: first 0' fits account 'first' and text 0.
    if (!name.endsWith(` ${account} ${text}`)) this.mixedUp.push(`${account} ${text} gets ${name}`);
    if (!isCancelled) this.#placed[window]![account] = name;
    return name === this.#spoken.get(account)?.name;
  }

  #speak(wish: string, account: string, text: number): Promise<string> {
    const { fate } = this;
    // A fate holds for one order only.
    this.fate = 'done';
    return new Promise((resolve, reject) => {
      const lost = networkError('Cannot reach Quillary', '', new Error('The line has broken'));
      this.#line.signal.addEventListener('abort', () => reject(lost));
      if (fate === 'refused') reject(new QuillaryApiError(402, 'CREDIT_INSUFFICIENT', ''));
      // A forgotten order has no timer, so only a broken line ends it.
      if (fate !== 'done') return;
      // A broken line rejects the promise but doesn't stop this timer: the work is still paid for
      // and stored, and only its answer is lost.
      setTimeout(() => {
        this.paid.set(wish, 1 + (this.paid.get(wish) ?? 0));
        const name = `number ${this.paid.size}: ${account} ${text}`;
        this.#spoken.set(account, { text, name });
        resolve(name);
      }, this.minutes * minuteMs);
    });
  }
}

test('what comes after everybody has given up is fetched, and not paid for again', async () => {
  const service = new Voiceovers();
  service.minutes = 17;
  // The rejection comes while the clock is being moved, before anything awaits `given`, so it is
  // caught here at once.
  const given = service.generate(0).catch((error) => error.code);
  await vi.advanceTimersByTimeAsync(minuteMs);
  service.breakLine();
  await vi.advanceTimersByTimeAsync(15 * minuteMs);
  expect(await given).toBe('TIMEOUT');
  await vi.advanceTimersByTimeAsync(2 * minuteMs);
  const late = service.generate(0);
  // Twenty minutes would be enough for another voiceover of 17, so a second order would show.
  // Ordered at 0 and given up by 16, the first one is ready at 17 and is found at 18.
  await vi.advanceTimersByTimeAsync(20 * minuteMs);
  expect([await late, service.paid.size]).toEqual([true, 1]);
});

test('who removes a voiceover while another one is made gets that one', async () => {
  const service = new Voiceovers();
  const get = async () => {
    const given = service.generate(0);
    await vi.advanceTimersByTimeAsync(5 * minuteMs);
    return given;
  };
  await get();
  service.text += 1;
  // The user stops waiting, but the order stays in `running`. The call after `remove` has the same
  // wish and joins it, which makes two payments in all, not three.
  void service.generate(0, true);
  await vi.advanceTimersByTimeAsync(minuteMs);
  service.remove(0);
  expect([await get(), service.paid.size]).toEqual([true, 2]);
  // The service refuses another one. That changes nothing about what it has.
  service.fate = 'refused';
  await expect(service.generate(0)).rejects.toThrow();
  // The refusal has put the earlier note back, so `find` is asked first and returns the second
  // voiceover, now that the window no longer has it.
  service.remove(0);
  expect([await get(), service.paid.size]).toEqual([true, 2]);
});

test('a text that was translated there and back gets a voiceover of its own, and not that of the translation', async () => {
  const service = new Voiceovers();
  // On the second 0 the note says that 'number 1: first 0' was made, while the service names
  // 'number 2: first 1'. They differ, so `payOnce` skips `find`, which would have returned the
  // wrong one, and orders anew.
  for (const text of [0, 1, 0]) {
    service.translate(text);
    service.remove(0);
    const given = service.generate(0);
    await vi.advanceTimersByTimeAsync(5 * minuteMs);
    expect(await given).toBe(true);
  }
  expect(service.mixedUp).toEqual([]);
});

test('what was ordered and not refused is never paid for again, and everything can be had in the end', async () => {
  // A failure prints the seed; setting SEED to it plays the same stories again.
  const seed = Number(process.env.SEED) || Date.now() % 100_000;
  let state = seed;
  const random = (count: number) => {
    // The state stays below 2147483648, so the result lies between 0 and `count - 1`: `random(2)`
    // is 0 for the lower half of the states and 1 for the upper.
    state = (state * 1103515245 + 12345) % 2147483648;
    return Math.floor((count * state) / 2147483648);
  };
  const told: string[] = [];
  for (let run = 0; run < 100; run++) {
    const service = new Voiceovers();
    const story: string[] = [];
    const steps = {
      generate: () => void service.generate(random(2)).catch(() => {}),
      'generate in both windows': () => {
        for (const window of [0, 1]) service.generate(window).catch(() => {});
      },
      cancel: () => void service.generate(random(2), true).catch(() => {}),
      wait: () => vi.advanceTimersByTimeAsync(random(6) * minuteMs),
      'break the line': () => service.breakLine(),
      restart: () => service.restart(),
      'change the text': () => Object.assign(service, { text: service.text + 1 }),
      translate: () => service.translate(),
      remove: () => service.remove(random(2)),
      'change the account': () =>
        Object.assign(service, { account: service.account === 'first' ? 'second' : 'first' }),
      refuse: () => Object.assign(service, { fate: 'refused' }),
      forget: () => Object.assign(service, { fate: 'forgotten' }),
    };
    for (let step = 0; step < 40; step++) {
      const names = Object.keys(steps) as (keyof typeof steps)[];
      // Half of the picks come from the first three steps, which are the ones that order
      // something, so the order of the keys above matters.
      const name = names[random(2) ? random(3) : random(names.length)]!;
      story.push(name);
      await steps[name]();
      await vi.advanceTimersByTimeAsync(1000);
    }
    // The text only ever rises in these stories, so no wish can rightly be paid for a second time.
    const twice = [...service.paid].flatMap(([wish, times]) =>
      times > 1 ? [`${wish}: ${times}`] : [],
    );
    const wrong = [...twice, ...service.mixedUp];
    if (wrong.length > 0) told.push(`${wrong}: ${story.join(', ')}`);
    // Whatever was forgotten or refused doesn't stand in the way.
    service.breakLine();
    await vi.advanceTimersByTimeAsync(16 * minuteMs);
    const get = async (fate: Voiceovers['fate'], window: number) => {
      service.fate = fate;
      const outcome = service.generate(window).catch(() => false);
      await vi.advanceTimersByTimeAsync(5 * minuteMs);
      // An order that is still unsettled after five minutes counts as 'nothing' and fails the
      // check below, where a plain `await` would hang.
      return Promise.race([outcome, 'nothing']);
    };
    await get('refused', 0);
    const last = [await get('done', 0), await get('done', 0), await get('done', 1)];
    if (last.some((isRight) => isRight !== true)) told.push(`${last}: ${story.join(', ')}`);
  }
  expect(told, `SEED=${seed}`).toEqual([]);
});
