import { OTHER_ACCOUNT } from '../../../bridge/records/cloud';
import type { AccountSessionManager } from '../account/AccountSessionManager';
import type { AccountSession } from '../account/accountSession';
import { isStructured, networkError, QuillaryApiError, toApiError } from '../errors';
import { exchange, type Reply, unreadableReply, workLimitMs } from '../exchange';
import type { Fetch } from '../networkLog';

interface ApiRequestOptions {
  /** GET without a body, else POST, unless it is named. */
  method?: string;
  /** Sent as JSON. */
  body?: unknown;
  signal?: AbortSignal;
  /** For what takes the service longer than looking something up. */
  limitMs?: number;
}

/**
 * The session for a call, whose failure tells why there is none. A token that the service has refused
 * is of no use again, unless there is no way to replace it.
 */
export async function requireSession(
  account: AccountSessionManager,
  refusedToken?: string,
): Promise<AccountSession> {
  const session = await account.getValidSession(refusedToken);
  const isUsable = session?.authToken !== refusedToken || session?.refreshToken === '';
  if (session && isUsable) return session;
  const { signedIn, userId } = account.account();
  const owner = await account.owner();
  if (signedIn && owner !== null && owner !== userId) {
    throw new QuillaryApiError(401, OTHER_ACCOUNT, 'Sign in to Quillary first.');
  }
  // The user is still signed in: a new token could just not be had at this moment.
  if (signedIn) {
    throw networkError('Cannot reach Quillary', 'the session could not be renewed');
  }
  throw new QuillaryApiError(401, 'UNAUTHORIZED', 'Sign in to Quillary first.');
}

/** Sends a call, and once more with a new token when its token is refused; then the session has ended. */
export async function sendForAccount(
  account: AccountSessionManager,
  send: (session: AccountSession) => Promise<Reply>,
  isRefused = ({ status }: Reply) => status === 401,
): Promise<Reply> {
  const session = await requireSession(account);
  const reply = await send(session);
  if (!isRefused(reply)) return reply;
  const renewed = await requireSession(account, session.authToken);
  const secondReply = await send(renewed);
  if (isRefused(secondReply)) await account.endSession(renewed.authToken);
  return secondReply;
}

function bodyOf({ status, isOk, body }: Reply): unknown {
  if (!isOk) throw toApiError(status, body);
  if (isStructured(body) && body.success === false) {
    throw toApiError(status === 200 ? 400 : status, body);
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
    return bodyOf(
      await sendForAccount(this.#account, (session) => this.#send(path, options, session)),
    );
  }

  /** Has the service do something that takes it a while and costs credits. */
  async order(path: string, body: unknown): Promise<unknown> {
    const reply = await this.request(path, { body, limitMs: workLimitMs });
    // Half an answer, or what a gateway says. The work may be done, and must not be taken for refused.
    if (typeof reply === 'string') throw unreadableReply();
    return reply;
  }

  async requireUserId(): Promise<string> {
    return (await requireSession(this.#account)).userId;
  }

  #send(path: string, options: ApiRequestOptions, { authToken, userId }: AccountSession) {
    const { body, method = body === undefined ? 'GET' : 'POST', signal, limitMs } = options;
    return exchange(this.#fetch, {
      url: this.#apiUrl + path,
      method,
      headers: {
        Accept: 'application/json',
        ...(body !== undefined && { 'Content-Type': 'application/json' }),
        Authorization: `Bearer ${authToken}`,
        'X-User-ID': userId,
      },
      body: body === undefined ? undefined : JSON.stringify(body),
      signal,
      limitMs,
    });
  }
}
