/*
 * Trades the refresh token of a session for a new access token with one GraphQL request and
 * returns a changed copy of the session. Each failure becomes a `TokenRefreshError`, whose
 * `permanent` flag separates a refusal by the service from trouble on the way. The body is read
 * defensively, since it may come from something other than the service.
 */
import { isStructured } from '../errors';
import { exchange } from '../exchange';
import type { Fetch } from '../networkLog';
import { type AccountSession, expiryOf } from './accountSession';

export class TokenRefreshError extends Error {
  constructor(
    message: string,
    /** True when the service rejects the refresh token itself, so that asking again can't help. */
    readonly permanent: boolean,
  ) {
    super(message);
    this.name = 'TokenRefreshError';
  }
}

const document = `mutation RefreshTokenV5($refresh_token: String!, $user_id: uuid!) {
  refreshToken_v5(refresh_token: $refresh_token, user_id: $user_id) {
    auth_token
    refresh_token
    status
    id
  }
}`;

/**
 * Consulted for the text of an error when the answer has no status: "Token expired" is final,
 * "Database is busy" is not.
 */
const refusal = /invalid|expired|revoked|not found|unauthori[sz]ed/i;

function readAnswer(body: unknown) {
  const data = isStructured(body) ? body.data : null;
  const answer = isStructured(data) ? data.refreshToken_v5 : null;
  return isStructured(answer) ? answer : null;
}

/**
 * Null for an empty list too, as its first element is then undefined.
 */
function readFirstError(body: unknown): string | null {
  const errors = isStructured(body) ? body.errors : null;
  const first: unknown = Array.isArray(errors) ? errors[0] : null;
  return isStructured(first) && typeof first.message === 'string' ? first.message : null;
}

/** The session with a new token; fails with a `TokenRefreshError`. */
export async function refreshAccessToken(
  session: AccountSession,
  graphqlUrl: string,
  fetch: Fetch,
  now: number,
): Promise<AccountSession> {
  const variables = { refresh_token: session.refreshToken, user_id: session.userId };
  const { status, isOk, body } = await exchange(fetch, {
    url: graphqlUrl,
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ operationName: 'RefreshTokenV5', query: document, variables }),
  }).catch((error) => {
    throw new TokenRefreshError(`Network error during token refresh: ${error}`, false);
  });
  // Not even a 401 counts as a verdict on the refresh token here; only a readable body can give
  // one.
  if (!isOk) throw new TokenRefreshError(`Token refresh HTTP ${status}`, false);
  const answer = readAnswer(body);
  const authToken = answer?.status === 'success' ? answer.auth_token : null;
  if (typeof authToken !== 'string' || authToken === '') {
    // A status such as `expired` makes the failure permanent. An empty object leaves both values
    // null, which gives "invalid response" and allows another attempt.
    const verdict = typeof answer?.status === 'string' ? answer.status : null;
    const error = readFirstError(body);
    throw new TokenRefreshError(
      `Token refresh rejected: ${error ?? verdict ?? 'invalid response'}`,
      // An answer without a status and without a reason may come from elsewhere, such as a hotel's
      // network that wants a login.
      verdict !== null || refusal.test(error ?? ''),
    );
  }
  // The service may replace the refresh token; without a new one the old one is kept, or the
  // session could not be renewed again.
  const refreshToken = answer?.refresh_token;
  // `sessionStart` is carried over, so renewals don't lengthen the week that a session may last.
  return {
    ...session,
    authToken,
    refreshToken:
      typeof refreshToken === 'string' && refreshToken ? refreshToken : session.refreshToken,
    tokenExpiry: expiryOf(authToken, now),
  };
}
