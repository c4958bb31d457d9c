import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import type { AddressInfo, Server } from 'node:net';
import { firstDisplayPort } from '../../x11/connectToDisplay';

const attempts = 100;

/**
 * Makes a server the display 127.0.0.1:N, and answers N. A port belongs to whoever has opened it, while
 * several programs can listen where clients look for the socket of a display without an address.
 */
export async function listenAsDisplay(server: Server): Promise<number> {
  // The system knows which ports are free.
  let port = 0;
  for (let attempt = 1; ; attempt += 1) {
    try {
      await once(server.listen(port, '127.0.0.1'), 'listening');
      const number = (server.address() as AddressInfo).port - firstDisplayPort;
      if (number >= 0) return number;
      // Somebody has set the system to choose among lower ones.
      await once(server.close(), 'close');
    } catch (error) {
      if (attempt === attempts) throw error;
    }
    port = randomInt(firstDisplayPort, 2 ** 16);
  }
}
