import { isStructured } from '../errors';

/** A signed-in account; times are in milliseconds since 1970. */
export interface AccountSession {
  authToken: string;
  /** Empty when the session can't be refreshed. */
  refreshToken: string;
  userId: string;
  tokenExpiry: number;
  sessionStart: number;
}

/** What the website hands over at a sign-in. */
export interface SignInCredentials {
  authToken: string;
  refreshToken: string;
  userId: string;
}

const hour = 60 * 60 * 1000;
const longestSessionMs = 7 * 24 * hour;
const refreshWithinMs = hour;
const assumedTokenLifetimeMs = 24 * hour;

function isUuid(text: string): boolean {
  return /^[\da-f]{8}-([\da-f]{4}-){3}[\da-f]{12}$/i.test(text);
}

/** The claims of a token, unverified: only the service can tell whether they are true. */
export function decodeJwtPayload(token: string): Record<string, unknown> | null {
  try {
    const payload: unknown = JSON.parse(
      Buffer.from(token.split('.')[1]!, 'base64url').toString('utf8'),
    );
    return isStructured(payload) && !Array.isArray(payload) ? payload : null;
  } catch {
    return null;
  }
}

export function expiryOf(token: string, receivedAt: number): number {
  const exp = decodeJwtPayload(token)?.exp;
  return typeof exp === 'number' && Number.isFinite(exp)
    ? exp * 1000
    : receivedAt + assumedTokenLifetimeMs;
}

export function createAccountSession(
  { authToken, refreshToken, userId }: SignInCredentials,
  now: number,
): AccountSession {
  if (authToken.trim() === '') throw new Error('Missing auth token');
  if (!isUuid(userId)) throw new Error('Invalid user id');
  return {
    authToken,
    refreshToken,
    userId,
    tokenExpiry: expiryOf(authToken, now),
    sessionStart: now,
  };
}

export function isAccountSession(value: unknown): value is AccountSession {
  return (
    isStructured(value) &&
    typeof value.authToken === 'string' &&
    typeof value.refreshToken === 'string' &&
    typeof value.userId === 'string' &&
    isUuid(value.userId) &&
    typeof value.tokenExpiry === 'number' &&
    typeof value.sessionStart === 'number'
  );
}

/** However fresh its token is: after a week the user signs in again. */
export function isSessionTooOld({ sessionStart }: AccountSession, now: number): boolean {
  return now - sessionStart >= longestSessionMs;
}

export function isNearExpiry({ tokenExpiry }: AccountSession, now: number): boolean {
  return tokenExpiry - now <= refreshWithinMs;
}
