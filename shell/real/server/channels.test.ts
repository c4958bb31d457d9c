/*
 * Tries the two ways into a window's channels, the synchronous call over HTTP and the socket, with
 * callers that differ from the real page in one respect each. Only the page itself may get
 * through, and a refused call must not have reached the handler.
 */
import { once } from 'node:events';
import { request } from 'node:http';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';
import { pageOrigin, type ShellWindow } from '../../index';
import { encodeMessage } from '../../wire/messages';
import { Channels } from './channels';
import { PageServer } from './pageServer';

const host = new URL(pageOrigin).host;

test.each([
  ['another secret', { path: '/~shell/guessed/' }, 404],
  ['another page', { origin: 'http://evil.example' }, 403],
  ['no page at all', { origin: undefined }, 403],
  ['another name for this machine', { host: 'localhost' }, 404],
  ['the page itself', {}, 200],
])(
  'a call from %s',
  async (_, caller: { path?: string; origin?: string; host?: string }, status) => {
    const server = new PageServer();
    onTestFinished(() => server.close());
    const port = await server.listen();
    const channels = new Channels(server);
    const calls: unknown[] = [];
    channels.handleSync('settings', () => calls.push('settings'));
    // The line needs no more of a window than its id.
    const line = channels.openLine({ id: 1 } as ShellWindow);

    // Each case overrides only what it names. An `origin` of undefined overrides too, and the
    // header is then left out altogether.
    const { path, origin } = {
      path: new URL(line.address).pathname,
      origin: pageOrigin,
      ...caller,
    };
    const headers = { host: caller.host ?? host, ...(origin && { origin }) };
    // The connection goes to the local address whatever the `host` header says, so that header can
    // be varied by itself.
    const call = request({ host: '127.0.0.1', port, path: `${path}sync`, method: 'POST', headers });
    call.end(encodeMessage({ kind: 'request', id: 0, channel: 'settings', args: [] }));
    const [answer] = await once(call, 'response');
    answer.resume();
    expect(answer.statusCode).toBe(status);
    expect(calls).toHaveLength(status === 200 ? 1 : 0);

    const socket = new WebSocket(`ws://127.0.0.1:${port}${path}channels`, { headers });
    const outcome = await new Promise((resolve) => {
      // Whether the server answers with a status or just cuts the connection, the client sees an
      // error.
      socket.on('open', () => resolve('open'));
      socket.on('error', () => resolve('refused'));
    });
    socket.terminate();
    expect(outcome).toBe(status === 200 ? 'open' : 'refused');
  },
);
