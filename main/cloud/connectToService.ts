import type { Agent } from 'undici';
import { workLimitMs } from './exchange';
import type { Fetch } from './networkLog';

/**
 * Each request has a limit of its own, and the client's must not come before it. The client is loaded
 * with the first request.
 */
export function createPatientFetch(): Fetch {
  let agent: Agent | undefined;
  return async (url, options) => {
    const undici = await import('undici');
    const limit = 2 * workLimitMs;
    agent ??= new undici.Agent({ headersTimeout: limit, bodyTimeout: limit });
    const request = { ...options, dispatcher: agent } as import('undici').RequestInit;
    return (await undici.fetch(url, request)) as unknown as Response;
  };
}
