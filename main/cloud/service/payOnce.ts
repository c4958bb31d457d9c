import { createHash } from 'node:crypto';
import type { JsonFileStore } from '../../ground/jsonFileStore';
import { isAnswerLost, lateError } from '../errors';
import { workLimitMs } from '../exchange';

/** How often the service is asked for work whose answer was lost. */
const askEveryMs = 5000;

interface Order<Result> {
  /** What is wished for, and what the user has of it so far: this tells one order from the next. */
  wish: unknown;
  /** The version that the service has already, and that isn't what is ordered now. */
  before?: string;
  versionOf?(result: Result): string;
  /** What the service has made of it; null while that is nothing. */
  find(before?: string): Promise<Result | null>;
  place(): Promise<Result>;
}

/** What is kept of an order. */
interface Note {
  /** 0 once it was fulfilled. */
  orderedAt: number;
  before?: string;
  /** The version that has fulfilled it. */
  made?: string;
}

/**
 * Has the service do what costs credits. What was ordered and not refused is waited for or fetched, and
 * never ordered again: not after its answer was lost, nor by another window, nor by the next run of the
 * program. It goes on when nobody waits for it any more.
 */
export type PayOnce = <Result>(order: Order<Result>) => Promise<Result>;

/** `store` keeps a note of each wish. `readOwner` tells for whose account something is done. */
export function createPayOnce(
  store: JsonFileStore,
  readOwner: () => Promise<string | null>,
): PayOnce {
  const running = new Map<string, Promise<unknown>>();
  // The clock may have been put right since.
  const isAtWork = ({ orderedAt }: Note) => Math.abs(Date.now() - orderedAt) < workLimitMs;

  async function carryOut<Result>(
    key: string,
    { before, versionOf, find, place }: Order<Result>,
  ): Promise<Result> {
    const write = (note: Note | undefined) => store.update({ [key]: note });
    const writeOutcome = (note: Note | undefined) =>
      write(note).catch((error) => console.warn('[quillary] An order was not noted:', error));

    const noteMade = (result: Result) => writeOutcome({ orderedAt: 0, made: versionOf?.(result) });

    async function take(note: Note): Promise<Result | null> {
      const found = await find(note.before);
      if (found !== null) await noteMade(found);
      return found;
    }

    /** Fails at once where the service can't be asked. */
    async function waitFor(note: Note): Promise<Result> {
      for (;;) {
        const found = await take(note);
        if (found !== null) return found;
        if (!isAtWork(note)) throw lateError();
        await new Promise((resolve) => setTimeout(resolve, askEveryMs));
      }
    }

    const earlier = (await store.read())[key] as Note | undefined;
    if (earlier && isAtWork(earlier)) return waitFor(earlier);
    // The service keeps only the latest, which may have been made of another text since.
    const isReplaced = earlier?.orderedAt === 0 && earlier.made !== before;
    const late = earlier && !isReplaced ? await take(earlier) : null;
    if (late !== null) return late;

    const note = { orderedAt: Date.now(), before };
    await write(note);
    try {
      const result = await place();
      await noteMade(result);
      return result;
    } catch (error) {
      if (isAnswerLost(error)) return waitFor(note);
      await writeOutcome(earlier);
      throw error;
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
