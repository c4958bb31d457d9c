import type { AccountSessionManager } from '../account/AccountSessionManager';
import { isAbort, isStructured, networkError, QuillaryApiError, toApiError } from '../errors';
import type { Fetch } from '../networkLog';

export interface ApiRequestOptions {
  /** GET without a body, else POST, unless it is named. */
  method?: string;
  /** Sent as JSON. */
  body?: unknown;
  signal?: AbortSignal;
}

export function signInFirst(): QuillaryApiError {
  return new QuillaryApiError(401, 'UNAUTHORIZED', 'Sign in to Quillary first.');
}

/** A cancelled request fails with its abort error, every other one as a matter of the network. */
async function reach<Result>(request: () => Promise<Result>): Promise<Result> {
  try {
    return await request();
  } catch (error) {
    throw isAbort(error) ? error : networkError('Cannot reach Quillary', error);
  }
}

async function parse(response: Response): Promise<unknown> {
  const text = await reach(() => response.text());
  let body: unknown = text || null;
  try {
    if (text) body = JSON.parse(text);
  } catch {
    // A plain text is an answer, too.
  }
  if (!response.ok) throw toApiError(response.status, body);
  if (isStructured(body) && body.success === false) {
    throw toApiError(response.status === 200 ? 400 : response.status, body);
  }
  return body;
}

/** The service's REST calls, made for the account that is signed in. */
export class CloudApiClient {
  readonly #apiUrl: string;
  readonly #account: AccountSessionManager;
  readonly #fetch: Fetch;

  constructor(apiUrl: string, account: AccountSessionManager, fetch: Fetch) {
    this.#apiUrl = apiUrl;
    this.#account = account;
    this.#fetch = fetch;
  }

  /** What the service answers, parsed; fails with a `QuillaryApiError` or when it is cancelled. */
  async request(path: string, options: ApiRequestOptions = {}): Promise<unknown> {
    const first = await this.#send(path, options);
    if (first.response.status !== 401) return parse(first.response);
    await first.response.body?.cancel();
    const second = await this.#send(path, options, first.token);
    if (second.response.status === 401) await this.#account.signOut();
    return parse(second.response);
  }

  async requireUserId(): Promise<string> {
    const session = await this.#account.getValidSession();
    if (!session) throw signInFirst();
    return session.userId;
  }

  async #send(path: string, options: ApiRequestOptions, refusedToken?: string) {
    const { body, method = body === undefined ? 'GET' : 'POST', signal } = options;
    const session = await this.#account.getValidSession(refusedToken);
    if (!session) throw signInFirst();
    const response = await reach(() =>
      this.#fetch(this.#apiUrl + path, {
        method,
        headers: {
          Accept: 'application/json',
          ...(body !== undefined && { 'Content-Type': 'application/json' }),
          Authorization: `Bearer ${session.authToken}`,
          'X-User-ID': session.userId,
        },
        body: body === undefined ? undefined : JSON.stringify(body),
        signal,
      }),
    );
    return { response, token: session.authToken };
  }
}
