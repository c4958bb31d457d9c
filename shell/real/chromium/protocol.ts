/*
 * Speaks the browser's debugging protocol over two streams and shares the one connection among
 * many sessions. A session's request goes through `ask`, which numbers it and keeps its callback
 * until the answer with that number comes in. Messages without a number are events: they go to the
 * listeners of the session they name, then to the witnesses. When a page detaches or the input
 * closes, requests still waiting get an error instead of waiting on.
 */
import type { Readable, Writable } from 'node:stream';
import type { Unsubscribe } from '../../index';

/** What the browser says: an answer, or an event of a session. */
export interface Answer {
  /**
   * Repeats the number of the request that this answers; an event has none.
   */
  id?: number;
  result?: unknown;
  error?: { message: string };
  method?: string;
  params?: unknown;
  sessionId?: string;
}

export interface Request {
  method: string;
  params?: object;
  /** The browser itself is asked without one. */
  sessionId?: string;
}

/** On a pipe, messages are JSON texts, each ended by a 0. */
export function writeMessage(output: Writable, message: object): void {
  output.write(`${JSON.stringify(message)}\0`);
}

export function readMessages<Message>(input: Readable, receive: (message: Message) => void): void {
  // The start of a message whose 0 hasn't come yet. After the chunks `{"a":1}\0{"b"` and `:2}\0`
  // the first message has been received at once, and `{"b"` waits here for the rest.
  let unfinished: Buffer[] = [];
  input.on('data', (data: Buffer) => {
    let start = 0;
    for (let end = data.indexOf(0); end !== -1; end = data.indexOf(0, start)) {
      // Joined as bytes before decoding, since a chunk may end in the middle of a character.
      const text = Buffer.concat([...unfinished, data.subarray(start, end)]).toString();
      unfinished = [];
      start = end + 1;
      receive(JSON.parse(text) as Message);
    }
    if (start < data.length) unfinished.push(data.subarray(start));
  });
}

/**
 * With `never`, listeners for any type of params fit into one map; nothing checks at run time that
 * the params match.
 */
type EventListener = (params: never) => void;

/** A conversation with one page, or with the browser itself. */
export class ProtocolSession {
  readonly #listeners = new Map<string, Set<EventListener>>();
  readonly #send: (method: string, params: object) => Promise<unknown>;

  constructor(
    readonly id: string | undefined,
    send: (method: string, params: object) => Promise<unknown>,
  ) {
    this.#send = send;
  }

  send<Result = unknown>(method: string, params: object = {}): Promise<Result> {
    return this.#send(method, params) as Promise<Result>;
  }

  /** For what may fail because the page has gone meanwhile. */
  tell(method: string, params: object = {}): void {
    this.#send(method, params).catch(() => {});
  }

  on<Params>(event: string, listener: (params: Params) => void): Unsubscribe {
    const listeners = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, listeners);
    listeners.add(listener as EventListener);
    return () => {
      listeners.delete(listener as EventListener);
    };
  }

  emit(event: string, params: unknown): void {
    // Goes through a copy, so that listeners may add or remove others meanwhile.
    for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(params as never);
  }
}

/** The browser's debugging protocol over the pipe of its process. */
export class Protocol {
  readonly browser: ProtocolSession;
  readonly #output: Writable;
  /**
   * The browser's own session has the key undefined, which is also what an event without a
   * `sessionId` looks up.
   */
  readonly #sessions = new Map<string | undefined, ProtocolSession>();
  readonly #pending = new Map<number, { sessionId?: string; answer(answer: Answer): void }>();
  readonly #witnesses = new Set<(event: Answer) => void>();
  #lastId = 0;
  #isClosed = false;

  constructor(output: Writable, input: Readable) {
    this.#output = output;
    this.browser = this.#open(undefined);
    // An unheard error event would end the program; that the browser has gone is learnt from the
    // input.
    output.on('error', () => {});
    readMessages<Answer>(input, (answer) => this.#receive(answer));
    input.on('close', () => this.#close());
    input.on('error', () => this.#close());
  }

  session(id: string): ProtocolSession {
    return this.#sessions.get(id) ?? this.#open(id);
  }

  /** `answer` is called in the order in which the browser speaks, between its events. */
  ask({ sessionId, method, params = {} }: Request, answer: (answer: Answer) => void): void {
    if (this.#isClosed) {
      answer({ error: { message: 'The browser has ended' } });
      return;
    }
    this.#lastId += 1;
    this.#pending.set(this.#lastId, { ...(sessionId ? { sessionId } : {}), answer });
    writeMessage(this.#output, { id: this.#lastId, method, params, sessionId });
  }

  /** Hears the events of all sessions. */
  witness(listener: (event: Answer) => void): Unsubscribe {
    this.#witnesses.add(listener);
    return () => void this.#witnesses.delete(listener);
  }

  #open(id: string | undefined): ProtocolSession {
    const session = new ProtocolSession(id, (method, params) => {
      return new Promise((resolve, reject) => {
        const request = { method, params, ...(id ? { sessionId: id } : {}) };
        this.ask(request, ({ result, error }) => {
          if (error) reject(new Error(error.message));
          else resolve(result);
        });
      });
    });
    this.#sessions.set(id, session);
    return session;
  }

  #receive(message: Answer): void {
    const { id, method, params, sessionId } = message;
    if (id !== undefined) {
      const pending = this.#pending.get(id);
      this.#pending.delete(id);
      pending?.answer(message);
      return;
    }
    if (method === 'Target.detachedFromTarget') {
      // Done first, so that the session's waiting requests have failed before anyone hears of the
      // event.
      this.#forget((params as { sessionId: string }).sessionId);
    }
    this.#sessions.get(sessionId)?.emit(method!, params);
    for (const listener of this.#witnesses) listener(message);
  }

  /** A page that has gone answers nothing any more. */
  #forget(sessionId: string): void {
    this.#sessions.delete(sessionId);
    for (const [id, pending] of this.#pending) {
      if (pending.sessionId !== sessionId) continue;
      this.#pending.delete(id);
      pending.answer({ error: { message: 'The page has gone' } });
    }
  }

  #close(): void {
    // Set before the callbacks run: one that asks again gets its error at once and adds nothing to
    // the map being emptied. A second call, after both an error and a close, finds nothing left to
    // answer.
    this.#isClosed = true;
    for (const { answer } of this.#pending.values()) {
      answer({ error: { message: 'The browser has ended' } });
    }
    this.#pending.clear();
  }
}
