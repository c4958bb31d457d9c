import { rmSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import type { Unsubscribe } from '../../index';
import { type Answer, type Protocol, type Request, readMessages, writeMessage } from './protocol';

async function serveGuest(protocol: Protocol, guest: Socket): Promise<void> {
  // A conversation of its own with the browser: what it switches on doesn't reach the program's.
  const { sessionId: root } = await protocol.browser.send<{ sessionId: string }>(
    'Target.attachToBrowserTarget',
  );
  const sessions = new Set([root]);
  const stopListening = protocol.witness((event) => {
    if (!event.sessionId || !sessions.has(event.sessionId)) return;
    if (event.method === 'Target.attachedToTarget') {
      sessions.add((event.params as { sessionId: string }).sessionId);
    }
    const { sessionId, ...rest } = event;
    writeMessage(guest, sessionId === root ? rest : event);
  });
  guest.once('close', () => {
    stopListening();
    protocol.browser.tell('Target.detachFromTarget', { sessionId: root });
  });
  readMessages<Request & { id: number }>(guest, ({ id, ...request }) => {
    protocol.ask({ ...request, sessionId: request.sessionId ?? root }, ({ result, error }) => {
      const answer: Answer = { id, ...(error ? { error } : { result }) };
      writeMessage(guest, request.sessionId ? { ...answer, sessionId: request.sessionId } : answer);
    });
  });
}

/**
 * Lets tools of the same user speak to the browser through a socket. Whoever can open it can do all
 * that this user can, so it has to lie in a folder that nobody else can enter; a port would be open
 * to everybody on the computer.
 */
export function shareProtocol(protocol: Protocol, path: string): Unsubscribe {
  rmSync(path, { force: true });
  const server = createServer((guest) => {
    guest.on('error', () => {});
    serveGuest(protocol, guest).catch(() => guest.destroy());
  });
  server.on('error', (error) => console.error('No tool can speak to the browser:', error));
  server.listen(path).unref();
  return () => void server.close();
}
