/*
 * Writes raw, often malformed HTTP to a local server, and finds the TCP ports on which a process
 * and its descendants listen. The requests go one after another, each on a connection of its own,
 * and what comes back is not looked at, so a caller has to judge the server's state afterwards.
 * The port search matches the sockets that the processes hold open with the kernel's table of
 * connections.
 */
import { existsSync, readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { connect } from 'node:net';
import { listTree } from './processes';

/**
 * Adds no Content-Length for the body, so a request can contradict what it really carries.
 */
const ask = (line: string, headers: string[] = [], body = '') =>
  `${[`${line} HTTP/1.1`, 'Host: x', ...headers].join('\r\n')}\r\n\r\n${body}`;

/** What any user of the computer can send to a server on it. */
export const oddRequests: Record<string, string | Buffer> = {
  'a trailer without a body': ask('GET /', ['Trailer: a']),
  'chunks with a trailer': ask(
    'GET /',
    ['Transfer-Encoding: chunked'],
    '1\r\na\r\n0\r\nB: c\r\n\r\n',
  ),
  'two lengths': ask('POST /', ['Transfer-Encoding: chunked', 'Content-Length: 5'], '0\r\n\r\n'),
  'a second request as a body': ask('GET /', ['Content-Length: 30'], ask('GET /missing')),
  'letters of no alphabet': Buffer.from(
    ask('GET /\xff', ['Accept: \x80\xff', 'Range: é']),
    'latin1',
  ),
  'a wish for another protocol': ask('GET /', ['Connection: Upgrade', 'Upgrade: websocket']),
  'half a wish for another protocol': ask('GET /~shell/', ['Connection: Upgrade', 'Upgrade: h2c']),
  'a wish that is never met': ask('GET /', ['Expect: wonders', 'Connection: a, b']),
  'a tunnel': ask('CONNECT other:80'),
  'half a request': 'GET / HTTP/1.1\r\nHo',
  'another computer': ask('GET http://other.example/'),
  'a broken percent sign': ask('GET /%') + ask('GET /video?path=%'),
  'no path': ask('GET //') + ask('OPTIONS *'),
  'a path with a zero': ask('GET /%00') + ask('GET /callback%00'),
  'a huge header': ask('GET /', [`A: ${'b'.repeat(100_000)}`]),
  'many on one connection': ask('GET /').repeat(50),
  'another language': Buffer.from('\x16\x03\x01\x02\x00\x01\x00', 'latin1'),
  'a greeting for a display': Buffer.from('l\0\x0b\0\0\0\xff\xff\xff\xff\0\0', 'latin1'),
};

/** Settles when there is an answer, or none to be expected; the connection is then broken off. */
function send(port: number, text: string | Buffer): Promise<void> {
  return new Promise((resolve) => {
    const socket = connect(port, '127.0.0.1', () => socket.write(text));
    const end = () => {
      socket.resetAndDestroy();
      resolve();
    };
    // Several of these may fire for one socket; resolving again changes nothing. Without the error
    // listener, a refused or reset connection would throw.
    socket.on('error', end).on('close', end).once('data', end);
    // Half a request may get no answer at all, so 300 ms of quiet also ends the wait.
    socket.setTimeout(300, end);
  });
}

export async function sendOddRequests(port: number): Promise<void> {
  for (const text of Object.values(oddRequests)) await send(port, text);
}

/** What has ended or been closed meanwhile is left out. */
function* listSockets(pids: number[]) {
  for (const pid of pids) {
    const folder = `/proc/${pid}/fd`;
    for (const name of existsSync(folder) ? readdirSync(folder) : []) {
      try {
        yield readlinkSync(`${folder}/${name}`);
      } catch {}
    }
  }
}

/** The ports on which a program and all that it has started wait for connections. */
export function listOpenPorts(pid: number): number[] {
  const sockets = new Set(listSockets(listTree(pid)));
  const isListening = '0A';
  // Split at blanks, field 1 is the local address, 3 the state and 9 the inode: `0100007F:1F90`
  // gives port 8080. The heading fails the state test. This table lists IPv4 only.
  return readFileSync('/proc/net/tcp', 'utf8')
    .split('\n')
    .map((line) => line.trim().split(/\s+/))
    .filter((fields) => fields[3] === isListening && sockets.has(`socket:[${fields[9]}]`))
    .map(([, address]) => Number.parseInt(address!.split(':')[1]!, 16));
}
