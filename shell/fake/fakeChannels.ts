/*
 * Connects pages and the application by channel name without any transport. Towards a window,
 * `send` and `broadcast` append to its `received`; from a page, `request` and `requestSync` reach
 * the one handler of a channel, and `tell` reaches its listeners. Asynchronous and synchronous
 * handlers are kept apart, so a name may have one of each.
 */
import type { ShellChannels, ShellWindow, Unsubscribe } from '../index';
import type { FakeWindow } from './fakeWindow';

type Handler = (sender: ShellWindow, ...args: unknown[]) => unknown;

/** Routes named messages within the process, copying what travels as the real transport does. */
export class FakeChannels implements ShellChannels {
  readonly #handlers = new Map<string, Handler>();
  readonly #syncHandlers = new Map<string, Handler>();
  readonly #listeners = new Map<string, Set<Handler>>();
  readonly #windows: () => FakeWindow[];

  constructor(windows: () => FakeWindow[]) {
    this.#windows = windows;
  }

  handle(channel: string, handler: Handler): Unsubscribe {
    return register(this.#handlers, channel, handler);
  }

  handleSync(channel: string, handler: Handler): Unsubscribe {
    return register(this.#syncHandlers, channel, handler);
  }

  on(channel: string, listener: Handler): Unsubscribe {
    const listeners = this.#listeners.get(channel) ?? new Set<Handler>();
    this.#listeners.set(channel, listeners);
    const own: Handler = (sender, ...args) => listener(sender, ...args);
    listeners.add(own);
    return () => listeners.delete(own);
  }

  send(target: ShellWindow, channel: string, ...payload: unknown[]) {
    // Looked up by id among the present windows; a message to one that is gone is dropped
    // silently.
    const window = this.#windows().find(({ id }) => id === target.id);
    // Copied now, so what the sender changes later doesn't show in what was received. A payload
    // that can't be cloned, such as a function, throws here.
    window?.received.push({ channel, payload: structuredClone(payload) });
  }

  broadcast(channel: string, ...payload: unknown[]) {
    for (const window of this.#windows()) this.send(window, channel, ...payload);
  }

  /** A page asks and waits for the answer; a handler's error fails the call. */
  async request(sender: ShellWindow, channel: string, ...args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    // Both the arguments and the answer are copied, so neither side can change the other's
    // objects.
    return structuredClone(await handler(sender, ...structuredClone(args)));
  }

  requestSync(sender: ShellWindow, channel: string, ...args: unknown[]): unknown {
    const handler = this.#syncHandlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    // The answer isn't awaited: a handler that returns a promise fails here, as promises can't be
    // cloned.
    return structuredClone(handler(sender, ...structuredClone(args)));
  }

  /** A page sends a message that has no answer. */
  tell(sender: ShellWindow, channel: string, ...args: unknown[]) {
    for (const listener of [...(this.#listeners.get(channel) ?? [])]) {
      // Cloned for each listener, so one can't alter what the next one gets.
      listener(sender, ...structuredClone(args));
    }
  }

  /** Every channel that would answer a page now. */
  registered(): string[] {
    return [...this.#handlers.keys(), ...this.#syncHandlers.keys(), ...this.#listeners.keys()];
  }
}

function register(handlers: Map<string, Handler>, channel: string, handler: Handler): Unsubscribe {
  if (handlers.has(channel)) throw new Error(`'${channel}' has a handler already`);
  handlers.set(channel, handler);
  return () => {
    // Removes only its own handler: an unsubscribe called a second time, after another handler
    // took the channel, leaves that one in place.
    if (handlers.get(channel) === handler) handlers.delete(channel);
  };
}
