import type { MessagePort } from 'node:worker_threads';

/**
 * Whoever asks tells the answers apart by their order alone, so a quick one waits for those before
 * it. `answer` must not fail.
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
