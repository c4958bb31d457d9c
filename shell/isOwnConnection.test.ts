/*
 * Looks up who holds the other end of real loopback connections, and measures what endless lookups
 * cost.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, Socket } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { isForeignConnection, isOwnConnection } from './isOwnConnection';

// The second form lists the client in the table of IPv6, with a prefix that the lookup must strip.
test.each(['127.0.0.1', '::ffff:127.0.0.1'])(
  'a program of the same user is known, also when it connects to %s',
  async (host) => {
    const server = createServer().listen(0, '127.0.0.1');
    onTestFinished(() => void server.close());
    await once(server, 'listening');
    const client = connect((server.address() as AddressInfo).port, host);
    const [socket] = (await once(server, 'connection')) as [Socket];
    expect([await isOwnConnection(socket), await isForeignConnection(socket)]).toEqual([
      true,
      false,
    ]);
    client.destroy();
    // Without reading, the socket would not reach its end and close.
    await once(socket.resume(), 'close');
    expect([await isOwnConnection(socket), await isForeignConnection(socket)]).toEqual([
      false,
      false,
    ]);
  },
);

test('however often somebody has to be looked up, that takes little of the time', async () => {
  const start = performance.now();
  const before = process.cpuUsage();
  // Each round waits for a reading of the table, and 500 ms of rest follow each reading.
  while (performance.now() < start + 500) await isOwnConnection(new Socket());
  const { user, system } = process.cpuUsage(before);
  // CPU time comes in microseconds: 100,000 of them within 500 ms give 0.2.
  expect((user + system) / 1000 / (performance.now() - start)).toBeLessThan(0.4);
});
