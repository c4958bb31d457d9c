/*
 * Gives a page four ways to use a named channel: a promised reply, no reply, an immediate reply,
 * or repeated payloads until unsubscribed.
 */
import type { Unsubscribe } from './page';

/** The page's end of the transport. */
export interface PageConnection {
  request(channel: string, ...args: unknown[]): Promise<unknown>;
  post(channel: string, ...args: unknown[]): void;
  requestSync(channel: string, ...args: unknown[]): unknown;
  subscribe(channel: string, listener: (...payload: unknown[]) => void): Unsubscribe;
}
