import type { Agent } from 'undici';
import type { Fetch } from './networkLog';

/** Some calls, such as making speech, are answered only when all of their work is done. */
const answerLimitMs = 45 * 60 * 1000;

/** Requests that may take long. The client is loaded with the first of them. */
export function createPatientFetch(): Fetch {
  let agent: Agent | undefined;
  return async (url, options) => {
    const undici = await import('undici');
    agent ??= new undici.Agent({ headersTimeout: answerLimitMs, bodyTimeout: answerLimitMs });
    const request = { ...options, dispatcher: agent } as import('undici').RequestInit;
    return (await undici.fetch(url, request)) as unknown as Response;
  };
}
