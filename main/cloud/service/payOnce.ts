import { createHash } from 'node:crypto';
import type { JsonFileStore } from '../../ground/jsonFileStore';
import { isAnswerLost, lateError, toCloudError } from '../errors';
import { workLimitMs } from '../exchange';

/** How often the service is asked for work whose answer was lost. */
const askEveryMs = 5000;

interface Order<Result> {
  /** What is wished for, and what the user has of it so far: this tells one order from the next. */
  wish: unknown;
  /** What the service has made of it; null while that is nothing. */
  find(): Promise<Result | null>;
  place(): Promise<Result>;
}

/**
 * Has the service do what costs credits. What was ordered and not refused is waited for or fetched, and
 * never ordered again: not after its answer was lost, nor by another window, nor by the next run of the
 * program. It goes on when nobody waits for it any more.
 */
export type PayOnce = <Result>(order: Order<Result>) => Promise<Result>;

/**
 * `store` keeps when each wish was ordered; 0 once it was fulfilled. `readOwner` tells for whose account
 * something is done.
 */
export function createPayOnce(
  store: JsonFileStore,
  readOwner: () => Promise<string | null>,
): PayOnce {
  const running = new Map<string, Promise<unknown>>();
  // The clock may have been put right since.
  const isOver = (orderedAt: number) => Math.abs(Date.now() - orderedAt) >= workLimitMs;

  async function carryOut<Result>(key: string, { find, place }: Order<Result>): Promise<Result> {
    const note = (orderedAt: number | undefined) => store.update({ [key]: orderedAt });
    const noteOutcome = (orderedAt: 0 | undefined) =>
      note(orderedAt).catch((error) => console.warn('[quillary] An order was not noted:', error));

    async function take(): Promise<Result | null> {
      const found = await find();
      if (found !== null) await noteOutcome(0);
      return found;
    }

    async function waitFor(orderedAt: number): Promise<Result> {
      for (;;) {
        const found = await take();
        if (found !== null) return found;
        if (isOver(orderedAt)) {
          await noteOutcome(undefined);
          throw lateError();
        }
        await new Promise((resolve) => setTimeout(resolve, askEveryMs));
      }
    }

    const earlier = (await store.read())[key] as number | undefined;
    if (earlier && !isOver(earlier)) return waitFor(earlier);
    const fulfilled = earlier === undefined ? null : await take();
    if (fulfilled !== null) return fulfilled;

    const orderedAt = Date.now();
    await note(orderedAt);
    try {
      const result = await place();
      await noteOutcome(0);
      return result;
    } catch (error) {
      if (!isAnswerLost(error)) {
        await noteOutcome(undefined);
        throw error;
      }
      if (toCloudError(error).code !== 'NETWORK') return waitFor(orderedAt);
      // The user has to know that the line is down. When he asks again, it is waited for.
      const found = await take();
      if (found === null) throw error;
      return found;
    }
  }

  return async <Result>(order: Order<Result>) => {
    const wish = JSON.stringify([await readOwner(), order.wish]);
    const key = createHash('sha256').update(wish).digest('hex');
    const result = running.get(key) ?? carryOut(key, order).finally(() => running.delete(key));
    running.set(key, result);
    return result as Promise<Result>;
  };
}
