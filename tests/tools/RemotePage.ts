import { once } from 'node:events';
import { WebSocket } from 'ws';

interface Answer {
  result?: unknown;
  error?: Error;
}

/** A page of the program, spoken to directly: nothing watches it and keeps what it loads. */
export class RemotePage {
  #lastId = 0;
  readonly #waiting = new Map<number, (answer: Answer) => void>();

  private constructor(private readonly socket: WebSocket) {
    socket.on('message', (data: Buffer) => {
      const answer = JSON.parse(data.toString());
      this.#waiting.get(answer.id)?.(answer);
      this.#waiting.delete(answer.id);
    });
    socket.on('close', () => {
      const error = new Error('The page ended before it answered');
      for (const answer of this.#waiting.values()) answer({ error });
    });
  }

  static async connect(url: string): Promise<RemotePage> {
    const socket = new WebSocket(url);
    await once(socket, 'open');
    return new RemotePage(socket);
  }

  async send<T>(method: string, params: object = {}): Promise<T> {
    const id = ++this.#lastId;
    this.socket.send(JSON.stringify({ id, method, params }));
    const { result, error } = await new Promise<Answer>((resolve) =>
      this.#waiting.set(id, resolve),
    );
    if (error) throw new Error(`${method}: ${error.message}`);
    return result as T;
  }

  /** Runs code in the page and answers what it gives. */
  async evaluate<T = unknown>(expression: string): Promise<T> {
    const params = { expression, awaitPromise: true, returnByValue: true, userGesture: true };
    const { result, exceptionDetails } = await this.send<{
      result: { value: T };
      exceptionDetails?: { exception: { description: string } };
    }>('Runtime.evaluate', params);
    if (exceptionDetails) throw new Error(exceptionDetails.exception.description);
    return result.value;
  }

  close(): void {
    this.socket.close();
  }
}
