/*
 * Runs an HTTP and WebSocket server on a free local port that plays the online service, and hands
 * out its address, its state and a log of requests. A request is logged first, then may meet a
 * queued interruption, and otherwise goes to the upload, file or page code, or past the token
 * check to the GraphQL or REST answers. Those share one `CloudServiceState` with the background
 * processing, which reports its progress over the sockets. Uploaded files stay in a temporary
 * folder until `stop` removes it.
 */
import { once } from 'node:events';
import { createWriteStream } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { WebSocketServer } from 'ws';
import { exportArticle, spokenText, writeScript } from './documents';
import { graphqlAnswers } from './graphql';
import { restAnswers, uploadSignature } from './rest';
import { ProcessingSockets, serveSpeech } from './sockets';
import { examine, speak, takePicture, voices } from './speech';
import { CloudServiceState, ServiceFailure } from './state';
import { signInPage, studioPage } from './studioPages';

interface SeenRequest {
  /** Method and path, as in "GET /api/billing/wallet". */
  what: string;
  headers: IncomingMessage['headers'];
  body: unknown;
}

/**
 * In place of what the service would answer. "hang up" ends the connection at once, "cut off" in the
 * middle of the answer, and "silent" leaves it open and never says anything. With `isDone`, the service
 * does its work first, and only its answer is lost, as by a gateway.
 */
export type Interruption =
  | { status: number; body?: unknown; type?: string; isDone?: boolean }
  | 'hang up'
  | 'cut off'
  | 'silent';

/** A small online service on this machine, which answers all that the program asks of the real one. */
interface CloudService {
  readonly url: string;
  /** Variables that make the program use this service. */
  readonly env: Record<string, string>;
  readonly state: CloudServiceState;
  readonly sockets: ProcessingSockets;
  readonly requests: SeenRequest[];
  /** How often a call was made whose method and path contain the text. */
  count(what: string): number;
  /** Answers the next calls whose method and path contain the text. */
  interrupt(what: string, ...answers: Interruption[]): void;
  stop(): Promise<void>;
}

const languageNames = { en: 'English' };
const mediaTypes: Record<string, string> = { md: 'text/markdown', rtf: 'application/rtf' };

function send(response: ServerResponse, status: number, body: unknown, type?: string) {
  const isFile = Buffer.isBuffer(body) || type !== undefined;
  response.writeHead(status, {
    'Content-Type': type ?? 'application/json',
    'Access-Control-Allow-Origin': '*',
  });
  response.end(isFile ? body : JSON.stringify(body));
}

/** What is written, spoken or translated. */
const takesTime = /\/(generate-\w+|translate|chat)$/;

interface CloudServiceOptions {
  /** The time between two steps of the processing; other work takes eight of them. */
  paceMs?: number;
}

export async function startCloudService({
  paceMs = 1,
}: CloudServiceOptions = {}): Promise<CloudService> {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-service-'));
  const state = new CloudServiceState();
  const sockets = new ProcessingSockets();
  const requests: SeenRequest[] = [];
  const interruptions: { what: string; answer: Interruption }[] = [];

  function stumble(response: ServerResponse, given: Interruption) {
    if (given === 'silent') return;
    if (given === 'hang up') response.socket?.destroy();
    else if (given === 'cut off') {
      // The header promises 1000 bytes but only 19 follow, so the client can tell that the answer
      // is incomplete. The connection ends once they are written.
      response.writeHead(200, { 'Content-Type': 'application/json', 'Content-Length': 1000 });
      response.write('{ "title": "Half of', () => response.socket?.destroy());
    } else send(response, given.status, given.body ?? null, given.type);
  }

  const server = createServer((request, response) => {
    answer(request, response).catch((error: unknown) => {
      if (error instanceof ServiceFailure) {
        const { status, code, message, details } = error;
        send(response, status, { error: { code, message, details } });
      } else send(response, 500, { message: String(error) });
    });
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  // Two stages of four steps each wait `paceMs` before a report, so a recording takes eight of
  // them. Without sound it ends at the third step with an error, and no script is stored.
  async function process(id: string) {
    const session = state.session(id);
    const report = (stage: string, percent: number, message: string) =>
      sockets.tell(id, 'progress', { stage, percent, message });
    // A file that can't be examined counts as ten seconds with sound, and the processing goes on.
    const { seconds, hasSound } = await examine(session.file!).catch(() => ({
      seconds: 10,
      hasSound: true,
    }));
    const steps = [
      ['transcribing', 'Listening to your recording'],
      ['writing', 'Writing the script'],
    ] as const;
    for (const [stage, message] of steps) {
      for (const percent of [0, 35, 70, 100]) {
        await sleep(paceMs);
        report(stage, percent, message);
        if (stage === 'transcribing' && percent === 70 && !hasSound) {
          sockets.tell(id, 'error', { message: 'No speech was detected', code: 'SILENCE' });
          return;
        }
      }
    }
    // Stored before the last report, so that a program which asks for the script on "complete"
    // finds it.
    session.instructions = writeScript(id, seconds);
    report('complete', 100, 'Done');
  }

  async function serveFile(path: string, response: ServerResponse) {
    const [, kind, id = '', name = ''] = path.split('/');
    if (path === '/voices.json') {
      const catalog = voices.map((voice) => ({
        ...voice,
        language: 'en',
        description: 'Made on this computer',
        previewUrl: `${url}/cdn/preview/${voice.id}/hello.mp3`,
      }));
      send(response, 200, {
        defaultVoiceId: 'slt',
        languageNames,
        languageDefaults: { en: 'slt' },
        voices: catalog,
      });
    } else if (kind === 'preview') {
      send(response, 200, await speak('Hello! This is how I sound.', id), 'audio/mpeg');
    } else if (kind === 'narration') {
      const script = state.script(id);
      const voice = script.narrations?.[0]?.voiceId ?? '';
      send(response, 200, await speak(spokenText(script), voice), 'audio/mpeg');
    } else if (kind === 'picture') {
      // For `/picture/abc/3.50.jpg`, `name` is `3.50.jpg`, of which `parseFloat` reads 3.5 and
      // ignores the rest.
      const picture = await takePicture(state.session(id).file!, Number.parseFloat(name));
      send(response, 200, picture, 'image/jpeg');
    } else if (kind === 'exports') {
      // An `id` of `abc.md` gives session `abc` and format `md`, sent as `text/markdown`; a format
      // that `mediaTypes` lacks goes out as HTML.
      const [session = '', format = ''] = id.split('.');
      const text = exportArticle(state.session(session).article!, format);
      send(response, 200, text, mediaTypes[format] ?? 'text/html');
    } else send(response, 404, { message: 'No such file' });
  }

  async function signIn(
    query: URLSearchParams,
    request: IncomingMessage,
    response: ServerResponse,
  ) {
    const redirectUri = query.get('redirect_uri') ?? '';
    // Each sign-in replaces both tokens in the state, so those of an earlier one no longer work.
    // The `state` from the query goes back unchanged.
    const given = { state: query.get('state') ?? '', ...state.signIn() };
    // A program without a browser asks for this page itself, and can't follow its link.
    if (!request.headers.accept?.includes('text/html')) {
      await fetch(redirectUri, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify(given),
      });
    }
    const page = signInPage(`${redirectUri}#${new URLSearchParams(given)}`);
    send(response, 200, page, 'text/html');
  }

  function answerDatabase(operation: string, variables: never) {
    const data = graphqlAnswers[operation]?.(state, variables);
    return data ? { data } : { errors: [{ message: `No operation ${operation}` }] };
  }

  function answerRest(method: string, path: string, body: { sessionId?: string } | null) {
    for (const [pattern, handler] of Object.entries(restAnswers)) {
      // For `GET /api/session/:id/instructions` the pattern becomes `^GET
      // /api/session/([^/]+)/instructions$`. No match sets `id` to null; a match without `:id` in
      // the pattern leaves it undefined, and then the body is asked for the session.
      const [, id] = `${method} ${path}`.match(`^${pattern.replace(':id', '([^/]+)')}$`) ?? [
        null,
        null,
      ];
      if (id === null) continue;
      const sessionId = id ?? body?.sessionId ?? '';
      // An unknown session, or one without an owner, counts as the current user's. That lets calls
      // without a session through, and handlers that look one up in the state get its 404.
      const owner = state.sessions.get(sessionId)?.ownerId ?? state.userId;
      if (owner !== state.userId) {
        throw new ServiceFailure(403, 'FORBIDDEN', 'This recording belongs to somebody else');
      }
      return handler({
        state,
        url,
        id: sessionId,
        body,
        // Not awaited: the call is answered while the processing goes on, and progress follows
        // over the sockets.
        process: (sessionId) => void process(sessionId),
      });
    }
    throw new ServiceFailure(404, 'NOT_FOUND', `There is no ${path}`);
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method = 'GET', headers } = request;
    const { pathname, searchParams } = new URL(request.url ?? '', url);
    const what = `${method} ${pathname}`;
    const isUpload = pathname.startsWith('/storage/');
    // An upload must stay unread here, because its stream is piped into a file further down. A
    // body that is no JSON counts as null.
    const body = isUpload || method === 'GET' ? null : await json(request).catch(() => null);
    // Logged before any interruption, so `count` also includes calls that got no proper answer.
    requests.push({ what, headers, body });

    // The oldest entry that fits is taken out of the queue, so it serves one request only.
    const place = interruptions.findIndex((each) => what.includes(each.what));
    const interruption = place < 0 ? undefined : interruptions.splice(place, 1)[0]!.answer;
    // With `isDone`, a GraphQL or REST call still does its work below, and only the reply is
    // replaced.
    const isDone = typeof interruption === 'object' && interruption.isDone;
    if (interruption && !isDone) return stumble(response, interruption);
    if (isUpload) {
      // The signature in the address takes the place of the token, which is checked only further
      // down.
      if (searchParams.get('signature') !== uploadSignature) {
        throw new ServiceFailure(403, 'FORBIDDEN', 'Nobody may put a file here');
      }
      const session = state.session(pathname.split('/')[2]!);
      const file = join(folder, `${session.id}.mp4`);
      await pipeline(request, createWriteStream(file));
      // Set only after the whole file has arrived, so a broken upload leaves the session as it
      // was.
      session.file = file;
      response.end();
      return;
    }
    if (pathname.startsWith('/cdn/')) return serveFile(pathname.slice('/cdn'.length), response);
    if (pathname === '/studio/desktop-login') return signIn(searchParams, request, response);
    if (pathname.startsWith('/studio/')) {
      return send(response, 200, studioPage(pathname), 'text/html');
    }
    const { query = '', variables } = (body ?? {}) as { query?: string; variables: never };
    const operation = query.match(/(?:query|mutation) (\w+)/)?.[1] ?? '';
    const isDatabase = pathname === '/graphql';
    // A refresh replaces a token that is no longer valid, so it comes without one.
    if (!(isDatabase && operation === 'RefreshTokenV5')) {
      const isKnown = headers.authorization === `Bearer ${state.accessToken}`;
      // REST calls must also name the signed-in user in `x-user-id`; for GraphQL the token is
      // enough.
      if (!isKnown || (!isDatabase && headers['x-user-id'] !== state.userId)) {
        throw new ServiceFailure(401, 'UNAUTHORIZED', 'This token is not valid');
      }
    }
    if (takesTime.test(pathname)) await sleep(8 * paceMs);
    const reply = isDatabase
      ? answerDatabase(operation, variables)
      : answerRest(method, pathname, body as null);
    if (interruption) stumble(response, interruption);
    else send(response, 200, reply);
  }

  const socketServer = new WebSocketServer({ server });
  socketServer.on('connection', (socket, { url: path = '' }) => {
    // Any other path ends with the session to follow. The token is passed as a function, so a
    // START message is compared with the one that is valid when it arrives.
    if (path.startsWith('/speech')) serveSpeech(socket, sockets.spokenBytes);
    else sockets.add(path.split('/').at(-1)!, socket, () => state.accessToken);
  });

  return {
    url,
    env: {
      QUILLARY_API_URL: url,
      QUILLARY_HASURA_URL: `${url}/graphql`,
      QUILLARY_CDN_URL: `${url}/cdn`,
      QUILLARY_STUDIO_URL: `${url}/studio`,
      QUILLARY_VOICES_URL: `${url}/cdn/voices.json`,
    },
    state,
    sockets,
    requests,
    count: (what) => requests.filter((request) => request.what.includes(what)).length,
    // Each answer serves one matching call, in the given order: after `interrupt('wallet', 'hang
    // up', { status: 503 })` the first call loses its connection, the second gets 503 and the
    // third the real answer.
    interrupt(what, ...answers) {
      for (const given of answers) interruptions.push({ what, answer: given });
    },
    async stop() {
      // `closeAllConnections` leaves out connections that have become WebSockets, so these are
      // ended here. It then ends the HTTP ones, among them those left silent.
      for (const socket of socketServer.clients) socket.terminate();
      socketServer.close();
      server.closeAllConnections();
      server.close();
      await rm(folder, { recursive: true, force: true });
    },
  };
}
