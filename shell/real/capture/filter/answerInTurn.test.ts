/*
 * Checks over a real message channel that `answerInTurn` keeps the order of requests.
 */
import { once } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import { MessageChannel } from 'node:worker_threads';
import { expect, test } from 'vitest';
import { answerInTurn } from './answerInTurn';

test('a quick answer does not overtake a slow one', async () => {
  const { port1: asking, port2: answering } = new MessageChannel();
  answerInTurn(answering, async (ms: number) => {
    await sleep(ms);
    return ms;
  });
  // Answered side by side, the second would be ready some 30 ms before the first.
  asking.postMessage(30);
  asking.postMessage(0);
  expect(await once(asking, 'message')).toEqual([30]);
  expect(await once(asking, 'message')).toEqual([0]);
  asking.close();
});
