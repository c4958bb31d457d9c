/*
 * Keeps a set of listeners for each event, made at its first `on`, and calls them one after
 * another in the order they were added.
 */
import type { Unsubscribe } from './index';

type Listeners<Payload extends unknown[]> = Set<(...payload: Payload) => void>;

/** Typed events; every `on` is a subscription of its own, also for the same function. */
export class Emitter<Events extends { [E in keyof Events]: unknown[] }> {
  readonly #listeners: { [E in keyof Events]?: Listeners<Events[E]> } = {};

  on<E extends keyof Events>(event: E, listener: (...payload: Events[E]) => void): Unsubscribe {
    // A new function each time, as a Set would hold the same listener only once.
    const own = (...payload: Events[E]) => listener(...payload);
    const listeners: Listeners<Events[E]> = this.#listeners[event] ?? new Set();
    this.#listeners[event] = listeners;
    listeners.add(own);
    return () => {
      listeners.delete(own);
    };
  }

  emit<E extends keyof Events>(event: E, ...payload: Events[E]): void {
    // Goes through a copy: a listener added meanwhile waits for the next event.
    for (const listener of [...(this.#listeners[event] ?? [])]) listener(...payload);
  }
}
