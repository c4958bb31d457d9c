import { setTimeout as sleep } from 'node:timers/promises';
import type { WebSocket } from 'ws';

/** The connections of programs that follow the processing of a recording. */
export class ProcessingSockets {
  readonly #sockets = new Map<string, Set<WebSocket>>();
  /** What the program has said, oldest first. */
  readonly heard: Record<string, unknown>[] = [];
  /** How large each piece of live speech was. */
  readonly spokenBytes: number[] = [];

  /** Closes a socket that starts with another token than the current one. */
  add(sessionId: string, socket: WebSocket, readToken: () => string): void {
    const sockets = this.#sockets.get(sessionId) ?? new Set();
    this.#sockets.set(sessionId, sockets.add(socket));
    socket.on('message', (data) => {
      const message = JSON.parse(data.toString());
      this.heard.push(message);
      if (message.type === 'START' && message.token !== readToken()) socket.close(4401);
    });
    socket.on('close', () => sockets.delete(socket));
  }

  tell(sessionId: string, type: string, data: Record<string, unknown>): void {
    for (const socket of this.#sockets.get(sessionId) ?? []) {
      socket.send(JSON.stringify({ type, data }));
    }
  }

  /** As if the network had gone for a moment. */
  drop(): void {
    for (const sockets of this.#sockets.values()) for (const socket of sockets) socket.terminate();
  }
}

const heardWords = 'Welcome! Here is what we are going to look at today.'.split(' ');

/** Writes down what is said: a word for each second of sound that arrives. */
export function serveSpeech(socket: WebSocket, spokenBytes: number[]): void {
  let chunks = 0;
  let told = 0;
  const tell = (words: string[], isFinal: boolean) =>
    socket.send(
      JSON.stringify({
        type: 'Results',
        is_final: isFinal,
        channel: {
          alternatives: [
            {
              transcript: words.join(' '),
              words: words.map((word, index) => ({
                word: word.toLowerCase(),
                punctuated_word: word,
                start: told + index,
                end: told + index + 0.8,
              })),
            },
          ],
        },
      }),
    );
  socket.on('message', async (data, isBinary) => {
    if (isBinary) {
      spokenBytes.push((data as Buffer).length);
      chunks += 1;
      const heard = heardWords.slice(told, Math.floor(chunks / 4));
      if (heard.length === 0) return;
      const isFinal = heard.length === 5;
      tell(heard, isFinal);
      if (isFinal) told += heard.length;
    } else if (JSON.parse(data.toString()).type === 'CloseStream') {
      const heard = heardWords.slice(told, Math.floor(chunks / 4));
      if (heard.length > 0) tell(heard, true);
      await sleep(20);
      socket.close();
    }
  });
}
