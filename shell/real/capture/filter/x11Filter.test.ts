/*
 * Feeds hand-made X11 messages through a filter in both directions and checks the bytes that come
 * out. The builders make requests and replies, and `pass` sends each request before the server
 * message of the same index, because the filter learns extension numbers and reply changes from
 * that order. The tests then find their messages by counting bytes from the start or the end of
 * the joined output.
 */
import { expect, test } from 'vitest';
import type { CapturedPicture } from '../picture/capturedPicture';
import { createX11Filter } from './x11Filter';

const randr = 140;
const setup = Buffer.from([0x6c, 0, 11, 0, 0, 0, 0, 0, 0, 0, 0, 0]);
/**
 * The 1 at byte 6 counts four-byte words after the first 8 bytes, so the filter takes 8 + 4 = 12
 * bytes as the setup.
 */
const serverSetup = Buffer.from([1, 0, 11, 0, 0, 0, 1, 0, 9, 9, 9, 9]);

/**
 * Byte 2 holds the length in four-byte words, header included: two values give 3 words, or 12
 * bytes.
 */
function request(opcode: number, minor: number, ...values: number[]): Buffer {
  const bytes = Buffer.alloc(4 + values.length * 4);
  bytes.set([opcode, minor, 1 + values.length]);
  for (const [index, value] of values.entries()) bytes.writeUInt32LE(value, 4 + index * 4);
  return bytes;
}

function queryExtension(name: string): Buffer {
  const padded = Buffer.alloc((name.length + 3) & ~3);
  padded.write(name);
  const words = Array.from({ length: padded.length / 4 }, (_, i) => padded.readUInt32LE(i * 4));
  return request(98, 0, name.length, ...words);
}

/**
 * The sequence number has to match the request's place after the setup, which isn't counted: the
 * first request is 1. `fields` begin at byte 8.
 */
function reply(sequence: number, fields: number[], rest: Buffer = Buffer.alloc(0)): Buffer {
  const head = Buffer.alloc(32);
  head.set([1, 0, sequence & 0xff, sequence >> 8]);
  head.writeUInt32LE(rest.length / 4, 4);
  head.set(fields, 8);
  return Buffer.concat([head, rest]);
}

const root = 5;
const picture: CapturedPicture = {
  size: { width: 2560, height: 1080 },
  root,
  rootVisual: 33,
  showsPointer: false,
  // If this were true, a 32-byte event would follow each picture reply and shift the offsets
  // below.
  hasEnded: () => false,
  prepare: async () => ({ drawable: 0x800001, x: 1920, y: 10 }),
  locate: ({ x, y }) => ({ x: x - 1920, y }),
  close() {},
};

/** Passes both sides through, first in one piece and then byte by byte: the result is the same. */
async function pass(captured: CapturedPicture | null, client: Buffer[], server: Buffer[]) {
  const passInPieces = async (size: number) => {
    const filter = createX11Filter(captured);
    const outputs: { toServer: Buffer[]; toClient: Buffer[] } = { toServer: [], toClient: [] };
    const feed = async (
      data: Buffer,
      through: (data: Buffer) => Promise<Buffer>,
      out: Buffer[],
    ) => {
      for (let at = 0; at < data.length; at += size) {
        // The filter changes requests and replies in place, so it gets copies; otherwise the
        // second run would start from messages the first had altered.
        out.push(await through(Buffer.from(data.subarray(at, at + size))));
      }
    };
    // An answer follows its request.
    for (const [index, message] of client.entries()) {
      await feed(message, filter.fromClient, outputs.toServer);
      await feed(server[index] ?? Buffer.alloc(0), filter.fromServer, outputs.toClient);
    }
    return {
      toServer: Buffer.concat(outputs.toServer),
      toClient: Buffer.concat(outputs.toClient),
    };
  };
  const atOnce = await passInPieces(1e9);
  expect(await passInPieces(1)).toEqual(atOnce);
  return atOnce;
}

test('a client sees one screen with the size of the picture, and no pointer', async () => {
  const { toClient } = await pass(
    picture,
    [setup, queryExtension('RANDR'), request(randr, 42, root, 1), request(38, 0, root)],
    [
      serverSetup,
      reply(1, [1, randr]),
      reply(2, [0, 0, 0, 0, 2, 0, 0, 0, 2], Buffer.alloc(56, 7)),
      reply(3, [5, 0, 0, 0, 6, 0, 0, 0, 44, 1, 55, 1]),
    ],
  );
  // Skips the setup and the 32-byte extension reply. The new monitor answer has 32 + 24 = 56 bytes
  // instead of the server's 88, so the pointer reply begins 56 bytes later.
  const monitors = toClient.subarray(serverSetup.length + 32);
  expect(monitors.readUInt32LE(12)).toBe(1);
  const name = monitors.readUInt32LE(32);
  const place = [40, 42, 44, 46].map((at) => monitors.readUInt16LE(at));
  expect([name, ...place]).toEqual([0, 0, 0, 2560, 1080]);
  const pointer = monitors.subarray(56);
  expect(pointer.readInt16LE(16)).toBeLessThan(-10_000);
  expect(pointer.length).toBe(32);
});

test('the picture is read where it lies ready', async () => {
  // Width and height share one word: 0x0a00 is 2560 and 0x0438 is 1080.
  const getImage = request(73, 2, root, 0, 0x04380a00, 0xffffffff);
  const { toServer, toClient } = await pass(
    picture,
    [setup, getImage, request(14, 0, root), request(14, 0, 77)],
    [
      serverSetup,
      reply(1, []),
      reply(2, [0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8]),
      reply(3, [0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8]),
    ],
  );
  // The two geometry requests after it take 8 bytes each, hence 16.
  const changed = toServer.subarray(-getImage.length - 16);
  expect(changed.readUInt32LE(4)).toBe(0x800001);
  expect([changed.readInt16LE(8), changed.readInt16LE(10)]).toEqual([1920, 10]);
  const sizes = [1, 2, 3].map((index) => {
    const answer = toClient.subarray(serverSetup.length + (index - 1) * 32);
    return [answer.readUInt16LE(16), answer.readUInt16LE(18)];
  });
  // Drawable 77 isn't the root, so its size stays as the server sent it: bytes 5, 6 and 7, 8.
  expect(sizes.slice(1)).toEqual([
    [2560, 1080],
    [0x0605, 0x0807],
  ]);
});

test('a picture that is in the client’s shared memory already isn’t read once more', async () => {
  const shm = 130;
  const [segment, memoryId, offset] = [0x600001, 17, 64];
  const { width, height } = picture.size;
  const asked: unknown[] = [];
  const filling: CapturedPicture = {
    ...picture,
    async prepare(memory) {
      asked.push(memory);
      return null;
    },
  };
  const wholeImage = request(shm, 4, root, 0, width + height * 65536, ~0 >>> 0, 2, segment, offset);
  // Attaching memory has no reply but still uses number 2, so the picture's reply carries 3.
  const { toServer, toClient } = await pass(
    filling,
    [setup, queryExtension('MIT-SHM'), request(shm, 1, segment, memoryId, 0), wholeImage],
    [serverSetup, reply(1, [1, shm]), Buffer.alloc(0), reply(3, [1, 2, 3, 4, 0, 0, 0, 0])],
  );
  expect(asked[0]).toEqual({ id: memoryId, offset });
  // With `prepare` answering null, width and height are set to 0, while the reply still reports
  // the full 2560 * 1080 * 4 bytes.
  expect(toServer.subarray(-wholeImage.length).readUInt32LE(12)).toBe(0);
  expect(toClient.subarray(-32).readUInt32LE(12)).toBe(width * height * 4);
});

test('extensions that hand over file descriptors are not there', async () => {
  const { toClient } = await pass(
    null,
    [setup, queryExtension('DRI3')],
    [serverSetup, reply(1, [1, 149, 90, 150])],
  );
  expect(toClient.subarray(-32)).toEqual(reply(1, [0, 0, 0, 0]));
});
