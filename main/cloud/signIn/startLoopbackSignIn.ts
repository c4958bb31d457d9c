import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { startLoopbackServer } from '../../../shell/loopbackServer';
import { say, sayForService } from '../../texts/say';
import type { SignInCredentials } from '../account/accountSession';
import { isStructured } from '../errors';
import { writeCallbackPage } from './callbackPage';
import { isOwnConnection } from './isOwnConnection';

/** One attempt to sign in, while the user is in the browser. */
export interface LoopbackSignIn {
  /** To be opened in the system's browser. */
  loginUrl: string;
  result: Promise<SignInCredentials>;
  cancel(): void;
}

const patienceMs = 10 * 60 * 1000;
const longestBodyBytes = 64 * 1024;
/** The browser still has to get its answer. */
const closingDelayMs = 250;

type Callback =
  | { kind: 'foreign' }
  | { kind: 'refused'; reason: string }
  | { kind: 'signed-in'; credentials: SignInCredentials };

/** What a page that knows the attempt's state says; any other page changes nothing. */
function parseSignInCallback(body: unknown, state: string): Callback {
  const read = (name: string) => {
    const value = isStructured(body) ? body[name] : null;
    return typeof value === 'string' ? value : '';
  };
  if (read('state') !== state) return { kind: 'foreign' };
  const [reason, authToken, userId] = [read('error'), read('auth_token'), read('user_id')];
  if (reason) return { kind: 'refused', reason };
  if (!authToken || !userId) return { kind: 'refused', reason: 'missing_credentials' };
  const credentials = { authToken, refreshToken: read('refresh_token'), userId };
  return { kind: 'signed-in', credentials };
}

/** Null for a text that is longer than any real answer, and for anything that isn't JSON. */
async function readCallbackBody(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = [];
  let size = 0;
  try {
    // Left open, so that a page that has sent too much is still told.
    for await (const chunk of request.iterator({ destroyOnReturn: false })) {
      size += chunk.length;
      if (size > longestBodyBytes) return null;
      chunks.push(chunk);
    }
    return JSON.parse(Buffer.concat(chunks).toString('utf8'));
  } catch {
    return null;
  }
}

/** Waits on this machine for the account that the website hands over. */
export async function startLoopbackSignIn(
  studioUrl: string,
  { state = randomBytes(24).toString('base64url'), timeoutMs = patienceMs } = {},
): Promise<LoopbackSignIn> {
  let resolve: (credentials: SignInCredentials) => void = () => {};
  let reject: (error: Error) => void = () => {};
  const result = new Promise<SignInCredentials>((...settle) => {
    [resolve, reject] = settle;
  });
  // It may fail before anybody waits for it.
  result.catch(() => undefined);

  async function takeCallback(request: IncomingMessage): Promise<number> {
    if (!isOwnConnection(request.socket)) return 400;
    const callback = parseSignInCallback(await readCallbackBody(request), state);
    if (callback.kind === 'signed-in') end(() => resolve(callback.credentials));
    if (callback.kind === 'refused') {
      const isByUser = callback.reason === 'access_denied';
      fail(
        isByUser ? say('Sign-in was refused') : sayForService(`Sign-in failed: ${callback.reason}`),
      );
    }
    return callback.kind === 'signed-in' ? 204 : 400;
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method, url = '', headers } = request;
    if (url.split('?')[0] !== '/callback') {
      response.writeHead(404).end();
      return;
    }
    response.setHeader('Cache-Control', 'no-store').setHeader('Referrer-Policy', 'no-referrer');
    if (method === 'GET') {
      response.setHeader('Content-Type', 'text/html; charset=utf-8').end(writeCallbackPage());
      return;
    }
    // Other websites can't send this type without asking, and are refused when they ask.
    const isHandover = method === 'POST' && headers['content-type']?.startsWith('application/json');
    response.writeHead(isHandover ? await takeCallback(request) : 405).end();
  }

  const server = await startLoopbackServer('Sign-in server', { request: answer });

  let hasEnded = false;
  function end(settle: () => void) {
    if (hasEnded) return;
    hasEnded = true;
    clearTimeout(timer);
    setTimeout(server.close, closingDelayMs);
    settle();
  }
  const fail = (message: string) => end(() => reject(new Error(message)));
  const timer = setTimeout(() => fail(say('Sign-in timed out')), timeoutMs);

  const redirectUri = encodeURIComponent(`http://127.0.0.1:${server.port}/callback`);
  const query = `redirect_uri=${redirectUri}&state=${encodeURIComponent(state)}&session_handoff=1`;
  return {
    loginUrl: `${studioUrl.replace(/\/+$/, '')}/desktop-login?${query}`,
    result,
    cancel: () => fail('Sign-in cancelled'),
  };
}
