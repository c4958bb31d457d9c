import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { isOwnConnection } from '../../../shell/isOwnConnection';
import { createLastingServer } from '../../servers/lastingServer';
import { say, sayForService } from '../../texts/say';
import type { SignInCredentials } from '../account/accountSession';
import { isStructured } from '../errors';
import { writeCallbackPage } from './callbackPage';

/** One attempt to sign in, while the user is in the browser. */
export interface LoopbackSignIn {
  /** To be opened in the system's browser. */
  loginUrl: string;
  result: Promise<SignInCredentials>;
  cancel(): void;
}

const patienceMs = 10 * 60 * 1000;
const longestBodyBytes = 64 * 1024;
type Outcome = SignInCredentials | Error;

/** What ends each attempt of this run, by the state that its page has to know; null once it is over. */
const attempts = new Map<string, ((outcome: Outcome) => void) | null>();

function readOutcome(read: (name: string) => string): Outcome {
  const [authToken, userId] = [read('auth_token'), read('user_id')];
  const reason = read('error') || (authToken && userId ? '' : 'missing_credentials');
  if (!reason) return { authToken, refreshToken: read('refresh_token'), userId };
  const isByUser = reason === 'access_denied';
  return new Error(
    isByUser ? say('Sign-in was refused') : sayForService(`Sign-in failed: ${reason}`),
  );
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

/** Answers the status of what a page hands over. Only one that knows an attempt's state changes anything. */
async function takeCallback(request: IncomingMessage): Promise<number> {
  const body = await readCallbackBody(request);
  const read = (name: string) => {
    const value = isStructured(body) ? body[name] : null;
    return typeof value === 'string' ? value : '';
  };
  const state = read('state');
  // Everybody can send something, and looking up who it was costs more than all the rest.
  if (!attempts.has(state) || !(await isOwnConnection(request.socket))) return 400;
  const end = attempts.get(state);
  if (!end) return 410;
  const outcome = readOutcome(read);
  end(outcome);
  return outcome instanceof Error ? 400 : 204;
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

/**
 * Keeps its port until the program ends. A tab whose sign-in was cancelled can still bring an account
 * there, and once the port was free, any user of this computer could wait for it.
 */
const server = createLastingServer('Sign-in server', answer);

/** Waits on this machine for the account that the website hands over. */
export async function startLoopbackSignIn(
  studioUrl: string,
  { state = randomBytes(24).toString('base64url'), timeoutMs = patienceMs } = {},
): Promise<LoopbackSignIn> {
  const redirectUri = encodeURIComponent(`${await server.start()}/callback`);
  let end: (outcome: Outcome) => void = () => {};
  const result = new Promise<SignInCredentials>((resolve, reject) => {
    end = (outcome) => {
      attempts.set(state, null);
      clearTimeout(timer);
      if (outcome instanceof Error) reject(outcome);
      else resolve(outcome);
    };
  });
  // It may fail before anybody waits for it.
  result.catch(() => undefined);
  const timer = setTimeout(() => end(new Error(say('Sign-in timed out'))), timeoutMs);
  attempts.set(state, end);

  const query = `redirect_uri=${redirectUri}&state=${encodeURIComponent(state)}&session_handoff=1`;
  return {
    loginUrl: `${studioUrl.replace(/\/+$/, '')}/desktop-login?${query}`,
    result,
    cancel: () => end(new Error('Sign-in cancelled')),
  };
}
