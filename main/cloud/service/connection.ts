import type { CloudEndpoints } from '../../../bridge/records/cloudService';
import type { AccountSessionManager } from '../account/AccountSessionManager';
import { isStructured, networkError, QuillaryApiError } from '../errors';
import type { Fetch } from '../networkLog';
import { type CloudApiClient, signInFirst } from './CloudApiClient';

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

/** Asks the service's database; answers the reply's data. */
export async function queryGraphql(
  { account, endpoints, fetch }: ServiceConnection,
  query: string,
  variables: Record<string, unknown>,
): Promise<unknown> {
  const session = await account.getValidSession();
  if (!session) throw signInFirst();
  let response: Response;
  try {
    response = await fetch(endpoints.hasuraUrl, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        Authorization: `Bearer ${session.authToken}`,
      },
      body: JSON.stringify({ query, variables }),
    });
  } catch (error) {
    throw networkError('Cannot reach Quillary', error);
  }
  const body: unknown = await response.json().catch(() => null);
  const [error] = rowsOf(body, 'errors');
  const data = member(body, 'data');
  if (response.ok && error === undefined && data) return data;

  const isRefused =
    response.status === 401 || member(member(error, 'extensions'), 'code') === 'invalid-jwt';
  throw new QuillaryApiError(
    isRefused ? 401 : response.status,
    isRefused ? 'UNAUTHORIZED' : 'UPSTREAM_FAILURE',
    optionalText(member(error, 'message')) ?? 'Quillary request failed.',
  );
}
