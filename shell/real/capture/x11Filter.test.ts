/*
 * Feeds hand-made X11 messages through the filter in both directions and compares the bytes that
 * come out. The helpers build requests, replies and monitors in little-endian order, and `pass`
 * plays a whole conversation twice, with different piece sizes. Requests are numbered from 1 after
 * the setup, and each reply has to carry the number of the request that it answers.
 */
import { expect, test } from 'vitest';
import type { CaptureView } from './captureView';
import { createX11Filter } from './x11Filter';

const randr = 140;
const composite = 142;
/**
 * The lengths of the cookie's name and data, at bytes 6 and 8, are 0, so the filter puts in its
 * own cookie.
 */
const setup = Buffer.from([0x6c, 0, 11, 0, 0, 0, 0, 0, 0, 0, 0, 0]);
/**
 * The 1 at byte 6 announces one more word after the first eight bytes: 12 in all.
 */
const serverSetup = Buffer.from([1, 0, 11, 0, 0, 0, 1, 0, 9, 9, 9, 9]);

function request(opcode: number, minor: number, ...values: number[]): Buffer {
  const bytes = Buffer.alloc(4 + values.length * 4);
  // The length counts words, the head included, and only its low byte is written: enough for up to
  // 255 words.
  bytes.set([opcode, minor, 1 + values.length]);
  for (const [index, value] of values.entries()) bytes.writeUInt32LE(value, 4 + index * 4);
  return bytes;
}

function queryExtension(name: string): Buffer {
  // Names are filled up to whole words: "RANDR" has 5 letters and takes 8 bytes, while the length
  // sent stays 5.
  const padded = Buffer.alloc((name.length + 3) & ~3);
  padded.write(name);
  const words = Array.from({ length: padded.length / 4 }, (_, i) => padded.readUInt32LE(i * 4));
  return request(98, 0, name.length, ...words);
}

function reply(sequence: number, fields: number[], rest: Buffer = Buffer.alloc(0)): Buffer {
  const head = Buffer.alloc(32);
  head.set([1, 0, sequence & 0xff, sequence >> 8]);
  // Counts the words beyond the first 32 bytes, so `rest` has to be a multiple of four long.
  head.writeUInt32LE(rest.length / 4, 4);
  head.set(fields, 8);
  return Buffer.concat([head, rest]);
}

function monitor(name: number, x: number, width: number): Buffer {
  const bytes = Buffer.alloc(28);
  bytes.writeUInt32LE(name, 0);
  // One output, whose id fills the last four bytes: 24 + 4 * 1 = 28.
  bytes.writeUInt16LE(1, 6);
  bytes.writeInt16LE(x, 8);
  bytes.writeUInt16LE(width, 12);
  bytes.writeUInt16LE(1080, 14);
  return bytes;
}

/** Passes both sides through, first in one piece and then byte by byte: the result is the same. */
function pass(view: CaptureView | null, client: Buffer[], server: Buffer[]) {
  const [atOnce, inBytes] = [1e9, 1].map((size) => {
    // Each round needs a new filter, as it counts requests and remembers extensions.
    const filter = createX11Filter(view, { name: 'MIT-MAGIC-COOKIE-1', data: 'secret' });
    const outputs: { toServer: Buffer[]; toClient: Buffer[] } = { toServer: [], toClient: [] };
    const feed = (messages: Buffer[], through: (data: Buffer) => Buffer, out: Buffer[]) => {
      const data = Buffer.concat(messages);
      for (let at = 0; at < data.length; at += size) {
        out.push(through(Buffer.from(data.subarray(at, at + size))));
      }
    };
    // An answer follows its request.
    for (const [index, message] of client.entries()) {
      feed([message], filter.fromClient, outputs.toServer);
      // The filter learns an extension's opcode from the reply, so that has to arrive before the
      // next request uses it. Answers are paired by index: a list longer than the client's would
      // lose its end.
      feed(server.slice(index, index + 1), filter.fromServer, outputs.toClient);
    }
    return {
      toServer: Buffer.concat(outputs.toServer),
      toClient: Buffer.concat(outputs.toClient),
    };
  });
  expect(inBytes).toEqual(atOnce);
  return atOnce!;
}

test('a client sees the chosen monitor alone, without the pointer, under the id it asks for', () => {
  const view: CaptureView = {
    target: { kind: 'monitor', bounds: { x: 1920, y: 0, width: 2560, height: 1080 } },
    showsPointer: false,
  };
  const monitors = Buffer.concat([monitor(70, 0, 1920), monitor(71, 1920, 2560)]);
  const { toServer, toClient } = pass(
    view,
    [setup, queryExtension('RANDR'), request(randr, 42, 5, 1), request(38, 0, 5)],
    [
      serverSetup,
      reply(1, [1, randr]),
      reply(2, [0, 0, 0, 0, 2, 0, 0, 0, 2], monitors),
      reply(3, [5, 0, 0, 0, 6, 0, 0, 0, 44, 1, 55, 1]),
    ],
  );
  expect(toServer.includes('MIT-MAGIC-COOKIE-1')).toBe(true);
  const answers = toClient.subarray(serverSetup.length + 32);
  const expected = monitor(0, 1920, 2560);
  // Both counts, of monitors and of their outputs, fall from 2 to 1, and the id 71 becomes 0. The
  // 60 bytes are a head of 32 and one monitor of 28.
  expect(answers.subarray(0, 60)).toEqual(reply(2, [0, 0, 0, 0, 1, 0, 0, 0, 1], expected));
  // The pointer's place was 300 (44 + 256) in the server's reply.
  expect(answers.readInt16LE(60 + 16)).toBeLessThan(-10_000);
  expect(answers.length).toBe(60 + 32);
});

test('a client that asks for no window gets the chosen one, and its events', () => {
  const resized = Buffer.alloc(32);
  resized.set([22]);
  // A window event names two windows, at bytes 4 and 8, and both have to become the id that the
  // client knows.
  resized.writeUInt32LE(0x800001, 4);
  resized.writeUInt32LE(0x800001, 8);
  const { toServer, toClient } = pass(
    { target: { kind: 'window', id: 0x800001 }, showsPointer: false },
    [
      setup,
      queryExtension('Composite'),
      // Its version 0 is no window.
      request(composite, 0, 0, 4),
      request(composite, 6, 0, 77),
      request(14, 0, 0),
      request(14, 0, 5),
    ],
    [serverSetup, reply(1, [1, composite]), resized],
  );
  const requests = [
    request(composite, 0, 0, 4),
    request(composite, 6, 0x800001, 77),
    request(14, 0, 0x800001),
    request(14, 0, 5),
  ];
  // Compares the end alone, as the setup with its cookie and the extension query come before.
  expect(toServer.subarray(-Buffer.concat(requests).length)).toEqual(Buffer.concat(requests));
  const event = toClient.subarray(-32);
  expect([event[0], event.readUInt32LE(4), event.readUInt32LE(8)]).toEqual([22, 0, 0]);
});

test('extensions that hand over file descriptors are not there', () => {
  const { toClient } = pass(
    null,
    [setup, queryExtension('DRI3')],
    [serverSetup, reply(1, [1, 149, 90, 150])],
  );
  // The first zero says that the extension is absent; the opcode and the two numbers after it are
  // cleared as well.
  expect(toClient.subarray(-32)).toEqual(reply(1, [0, 0, 0, 0]));
});

test('every screen has the colours of an ordinary one', () => {
  const name = Buffer.from('_ICC_PROFILE');
  // Twelve letters make exactly three words, so no padding is needed.
  const words = [0, 4, 8].map((at) => name.readUInt32LE(at));
  const onlyIfExists = request(16, 1, name.length, ...words);
  const { toServer, toClient } = pass(
    null,
    [setup, onlyIfExists, request(20, 0, 5, 77, 0, 0, 1e6)],
    [serverSetup, reply(1, [77]), reply(2, [])],
  );
  expect(toServer.includes(request(16, 0, name.length, ...words))).toBe(true);
  const answer = toClient.subarray(serverSetup.length + 32);
  const profile = answer.subarray(32, 32 + answer.readUInt32LE(16));
  // The reply counts its length in words at byte 4 and the profile's in bytes at 16. For the
  // profile of 360 bytes that is 90 words, and 392 bytes with the head.
  expect(answer.length).toBe(32 + answer.readUInt32LE(4) * 4);
  expect(profile.readUInt32BE(0)).toBe(profile.length);
  expect(profile.toString('latin1', 36, 40)).toBe('acsp');
});
