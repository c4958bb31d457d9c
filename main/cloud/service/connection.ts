/*
 * Gives the service calls their common connection, tolerant readers for replies of unknown shape,
 * and the database query. The readers answer a fallback instead of throwing, so they can be nested
 * without checks between them. `queryGraphql` uses them on its reply, and leaves the session and
 * the one retry to `sendForAccount`.
 */
import type { CloudEndpoints } from '../../../bridge/records/cloudService';
import { sayForService } from '../../texts/say';
import type { AccountSessionManager } from '../account/AccountSessionManager';
import type { AccountSession } from '../account/accountSession';
import { isStructured, QuillaryApiError } from '../errors';
import { exchange, type Reply, unreadableReply } from '../exchange';
import type { Fetch } from '../networkLog';
import { type CloudApiClient, sendForAccount } from './CloudApiClient';

/** What every call to the service is made with. */
export interface ServiceConnection {
  readonly api: CloudApiClient;
  readonly account: AccountSessionManager;
  readonly endpoints: CloudEndpoints;
  readonly fetch: Fetch;
}

/** A text as it came, or null for one that says nothing. */
export function optionalText(value: unknown): string | null {
  return typeof value === 'string' && value.trim() !== '' ? value : null;
}

export function count(value: unknown): number {
  // NaN, infinity and numbers sent as text, such as `'12'`, all give 0.
  return typeof value === 'number' && Number.isFinite(value) ? value : 0;
}

/** The member of an object that may not be one. */
export function member(value: unknown, name: string): unknown {
  return isStructured(value) ? value[name] : undefined;
}

/** The rows that an answer has under a name. */
export function rowsOf(data: unknown, name: string): unknown[] {
  const rows = member(data, name);
  return Array.isArray(rows) ? rows : [];
}

function isTokenRefused({ status, body }: Reply): boolean {
  const [error] = rowsOf(body, 'errors');
  // The database can refuse a token in the body, so the status alone isn't enough: a 200 whose
  // first error has the code `invalid-jwt` counts as refused and brings on the retry.
  return status === 401 || member(member(error, 'extensions'), 'code') === 'invalid-jwt';
}

/** Asks the service's database; answers the reply's data. */
export async function queryGraphql(
  { account, endpoints, fetch }: ServiceConnection,
  query: string,
  variables: Record<string, unknown>,
): Promise<unknown> {
  const send = ({ authToken }: AccountSession) =>
    exchange(fetch, {
      url: endpoints.hasuraUrl,
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${authToken}` },
      body: JSON.stringify({ query, variables }),
    });
  const reply = await sendForAccount(account, send, isTokenRefused);
  const { status, isOk, body } = reply;
  if (isOk && typeof body === 'string') throw unreadableReply();
  const [error] = rowsOf(body, 'errors');
  const data = member(body, 'data');
  // Data that comes along with an error is not used; the call fails as a whole.
  if (isOk && error === undefined && data) return data;

  const isRefused = isTokenRefused(reply);
  // A refusal is reported as 401 even if it came with status 200. `readCompanyName` relies on the
  // code `UNAUTHORIZED` to tell it from other failures.
  throw new QuillaryApiError(
    isRefused ? 401 : status,
    isRefused ? 'UNAUTHORIZED' : 'UPSTREAM_FAILURE',
    sayForService(optionalText(member(error, 'message')) ?? 'Quillary request failed.'),
  );
}
