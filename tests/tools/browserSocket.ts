/*
 * Connects to a browser through a local socket in two ways. `connectToPage` speaks the protocol
 * itself, attaches to one page and hands the socket's closing over to the `RemotePage`;
 * `connectPlaywright` dresses the socket up as a transport and lets Playwright do the talking.
 */
import { once } from 'node:events';
import { connect, type Socket } from 'node:net';
import { type Browser, chromium } from 'playwright-core';
import { Protocol, readMessages, writeMessage } from '../../shell/real/chromium/protocol';
import { RemotePage } from './RemotePage';

async function open(path: string): Promise<Socket> {
  const socket = connect(path);
  await once(socket, 'connect');
  // Node throws an 'error' event that nobody listens to, which would end the test process. A
  // failure to connect is still reported, by `once` above.
  socket.on('error', () => {});
  return socket;
}

interface Target {
  targetId: string;
  type: string;
  url: string;
}

/** The page whose address contains this text; null while there is none. */
export async function connectToPage(path: string, address: string): Promise<RemotePage | null> {
  const socket = await open(path);
  const protocol = new Protocol(socket, socket);
  const close = () => void socket.end();
  try {
    const { targetInfos } = await protocol.browser.send<{ targetInfos: Target[] }>(
      'Target.getTargets',
    );
    const page = targetInfos.find(({ type, url }) => type === 'page' && url.includes(address));
    if (page) {
      const { sessionId } = await protocol.browser.send<{ sessionId: string }>(
        'Target.attachToTarget',
        { targetId: page.targetId, flatten: true },
      );
      return new RemotePage(protocol.session(sessionId), close);
    }
  } catch (error) {
    close();
    throw error;
  }
  // Reached when no page matches. A socket stays open just for a page that was found, whose
  // `close` then ends it.
  close();
  return null;
}

/** What Playwright speaks through in place of an address. */
interface Transport {
  onmessage?: (message: object) => void;
  onclose?: (reason?: string) => void;
  send(message: object): void;
  close(): void;
}

export async function connectPlaywright(path: string): Promise<Browser> {
  const socket = await open(path);
  const transport: Transport = {
    send: (message) => writeMessage(socket, message),
    close: () => void socket.end(),
  };
  // Playwright sets `onmessage` after it gets the transport, hence the `?.`. `setImmediate` lets
  // promises settled by one message run before the next is delivered.
  readMessages<object>(socket, (message) => setImmediate(() => transport.onmessage?.(message)));
  socket.on('close', () => transport.onclose?.());
  // Its types know addresses only.
  return chromium.connectOverCDP(transport as unknown as string);
}
