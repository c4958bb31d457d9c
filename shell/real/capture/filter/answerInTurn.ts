import type { MessagePort } from 'node:worker_threads';

/**
 * Answers requests strictly in their order, because the asking side matches answers to requests by
 * order alone. `answer` must not fail.
 */
export function answerInTurn<Request>(
  port: MessagePort,
  answer: (request: Request) => Promise<unknown>,
): void {
  let answered: Promise<void> = Promise.resolve();
  port.on('message', (request: Request) => {
    answered = answered.then(async () => port.postMessage(await answer(request)));
  });
}
