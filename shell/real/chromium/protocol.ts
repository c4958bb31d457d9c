import type { Readable, Writable } from 'node:stream';
import type { Unsubscribe } from '../../index';

interface Answer {
  id?: number;
  result?: unknown;
  error?: { message: string };
  method?: string;
  params?: unknown;
  sessionId?: string;
}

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
    for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(params as never);
  }
}

/** The browser's debugging protocol over the pipe of its process: JSON texts, each ended by a 0. */
export class Protocol {
  readonly browser: ProtocolSession;
  readonly #output: Writable;
  readonly #sessions = new Map<string | undefined, ProtocolSession>();
  readonly #pending = new Map<
    number,
    { sessionId: string | undefined; resolve(result: unknown): void; reject(error: Error): void }
  >();
  #lastId = 0;
  #isClosed = false;
  #unfinished: Buffer[] = [];

  constructor(output: Writable, input: Readable) {
    this.#output = output;
    this.browser = this.#open(undefined);
    output.on('error', () => {});
    input.on('data', (data: Buffer) => this.#read(data));
    input.on('close', () => this.#close());
    input.on('error', () => this.#close());
  }

  session(id: string): ProtocolSession {
    return this.#sessions.get(id) ?? this.#open(id);
  }

  #open(id: string | undefined): ProtocolSession {
    const session = new ProtocolSession(id, (method, params) => this.#request(id, method, params));
    this.#sessions.set(id, session);
    return session;
  }

  #request(sessionId: string | undefined, method: string, params: object): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.#isClosed) {
        reject(new Error('The browser has ended'));
        return;
      }
      this.#lastId += 1;
      this.#pending.set(this.#lastId, { sessionId, resolve, reject });
      this.#output.write(`${JSON.stringify({ id: this.#lastId, method, params, sessionId })}\0`);
    });
  }

  #read(data: Buffer): void {
    let start = 0;
    for (let end = data.indexOf(0); end !== -1; end = data.indexOf(0, start)) {
      const text = Buffer.concat([...this.#unfinished, data.subarray(start, end)]).toString();
      this.#unfinished = [];
      start = end + 1;
      this.#receive(JSON.parse(text) as Answer);
    }
    if (start < data.length) this.#unfinished.push(data.subarray(start));
  }

  #receive({ id, result, error, method, params, sessionId }: Answer): void {
    if (id === undefined) {
      if (method === 'Target.detachedFromTarget') {
        this.#forget((params as { sessionId: string }).sessionId);
      }
      this.#sessions.get(sessionId)?.emit(method!, params);
      return;
    }
    const pending = this.#pending.get(id);
    this.#pending.delete(id);
    if (error) pending?.reject(new Error(error.message));
    else pending?.resolve(result);
  }

  /** A page that has gone answers nothing any more. */
  #forget(sessionId: string): void {
    this.#sessions.delete(sessionId);
    for (const [id, pending] of this.#pending) {
      if (pending.sessionId !== sessionId) continue;
      this.#pending.delete(id);
      pending.reject(new Error('The page has gone'));
    }
  }

  #close(): void {
    this.#isClosed = true;
    for (const { reject } of this.#pending.values()) reject(new Error('The browser has ended'));
    this.#pending.clear();
  }
}
