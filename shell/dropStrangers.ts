import type { Server, Socket } from 'node:net';
import { isForeignConnection } from './isOwnConnection';

/** Players open connection after connection, and most have ended before they would be looked up. */
const lookAfterMs = 200;

async function dropStranger(socket: Socket): Promise<void> {
  if (!socket.destroyed && (await isForeignConnection(socket))) socket.resetAndDestroy();
}

/** Other users of the computer get nothing from a server, and must not hold what our own pages need. */
export function dropStrangers(server: Server): void {
  server.on('connection', (socket) => setTimeout(dropStranger, lookAfterMs, socket).unref());
}
