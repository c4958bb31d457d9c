import type { CapturedPicture } from '../picture/capturedPicture';
import type { ClientMemory } from '../picture/clientMemory';
import { headLength, setupLength } from './clientSetup';
import { createMessageStream, type Message } from './messageStream';

/**
 * Chromium's capture code asks for the screen 0 when nobody has picked one in Chromium's own
 * dialog. X11 knows no such monitor, so the filter puts the wanted source there.
 */
const wantedSource = 0;

const noWindow = 0;
const configureNotify = 22;

/** Far outside of every screen: the pointer is drawn nowhere. */
const nowhere = { x: -30_000, y: -30_000 };

/** Core requests by their numbers, and those of extensions that matter here by their minor ones. */
const requestNames: Record<string, Record<number, string>> = {
  core: {
    2: 'ChangeWindowAttributes',
    3: 'GetWindowAttributes',
    14: 'GetGeometry',
    38: 'QueryPointer',
    73: 'GetImage',
    98: 'QueryExtension',
  },
  'MIT-SHM': { 0: 'QuerySharedMemory', 1: 'AttachSharedMemory', 4: 'GetSharedImage' },
  RANDR: { 4: 'SelectScreenChanges', 42: 'GetMonitors' },
};

/** These extensions hand over file descriptors, which the filter can't pass on. */
const hiddenExtensions = new Set(['DRI2', 'DRI3']);

/** Says in a ChangeWindowAttributes request that it chooses which events the client wants. */
const eventMaskFlag = 0x800;

type ChangeReply = (reply: Buffer) => Buffer;

/** Changes a request in place, and answers how the reply to it changes. */
type Rule = (request: Buffer) => ChangeReply | undefined | Promise<ChangeReply | undefined>;

const padded = (length: number) => (length + 3) & ~3;

/** What QueryExtension asks for. */
function readName(request: Buffer): string {
  return request.toString('latin1', 8, 8 + request.readUInt16LE(4));
}

function denyExtension(reply: Buffer): Buffer {
  return reply.fill(0, 8, 12);
}

/** An answer of another length, to the same request. */
function createAnswer(reply: Buffer, contentLength: number): Buffer {
  const answer = Buffer.alloc(32 + padded(contentLength));
  reply.copy(answer, 0, 0, 4);
  answer.writeUInt32LE(padded(contentLength) / 4, 4);
  return answer;
}

function denySharedPixmaps(reply: Buffer): Buffer {
  reply.writeUInt8(0, 1);
  return reply;
}

/** An event after which the client looks at its screen again. */
function createScreenChange(reply: Buffer): Buffer {
  const event = Buffer.alloc(32);
  event.writeUInt8(configureNotify, 0);
  reply.copy(event, 2, 2, 4);
  return event;
}

/**
 * The rules for one capture. Its client sees a screen that has the size of the picture and never
 * changes: it wouldn't survive that. It sees a window as a screen too, because it would get new memory
 * for each picture of a window, which takes so long that pictures are missing.
 */
function createPictureRules(picture: CapturedPicture): Record<string, Rule> {
  const { size, root, rootVisual } = picture;
  const isSource = (request: Buffer) => request.readUInt32LE(4) === root;

  /** The system's numbers of the client's shared memory, by the client's own. */
  const memoryIds = new Map<number, number>();

  /** Where the client wants the whole picture; undefined when it asks for something else. */
  function findMemory(request: Buffer): ClientMemory | undefined {
    const [x, y, width, height] = [8, 10, 12, 14].map((at) => request.readUInt16LE(at));
    const isWhole = x === 0 && y === 0 && width === size.width && height === size.height;
    const id = memoryIds.get(request.readUInt32LE(24));
    return isWhole && id !== undefined ? { id, offset: request.readUInt32LE(28) } : undefined;
  }

  async function readPicture(request: Buffer, memory?: ClientMemory) {
    if (!isSource(request)) return undefined;
    const place = await picture.prepare(memory);
    if (place) {
      const { drawable, x, y } = place;
      request.writeUInt32LE(drawable, 4);
      request.writeInt16LE(request.readInt16LE(8) + x, 8);
      request.writeInt16LE(request.readInt16LE(10) + y, 10);
    } else {
      // Nothing is left to be read.
      request.writeUInt32LE(0, 12);
    }
    return (reply: Buffer) => {
      reply.writeUInt32LE(rootVisual, 8);
      if (!place) reply.writeUInt32LE(size.width * size.height * 4, 12);
      return picture.hasEnded() ? Buffer.concat([reply, createScreenChange(reply)]) : reply;
    };
  }

  return {
    GetImage: (request) => readPicture(request).catch(() => undefined),
    AttachSharedMemory(request) {
      memoryIds.set(request.readUInt32LE(4), request.readUInt32LE(8));
      return undefined;
    },
    GetSharedImage: (request) => readPicture(request, findMemory(request)).catch(() => undefined),
    GetGeometry: (request) =>
      isSource(request)
        ? (reply) => {
            reply.writeUInt16LE(size.width, 16);
            reply.writeUInt16LE(size.height, 18);
            return reply;
          }
        : undefined,
    GetWindowAttributes(request) {
      // A client that no longer finds its screen ends the capture.
      if (isSource(request) && picture.hasEnded()) request.writeUInt32LE(noWindow, 4);
      return undefined;
    },
    ChangeWindowAttributes(request) {
      if (request.readUInt32LE(8) === eventMaskFlag) request.writeUInt32LE(0, 12);
      return undefined;
    },
    SelectScreenChanges(request) {
      request.writeUInt16LE(0, 8);
      return undefined;
    },
    GetMonitors: () => (reply) => {
      const answer = createAnswer(reply, 24);
      reply.copy(answer, 8, 8, 12);
      answer.writeUInt32LE(1, 12);
      answer.writeUInt32LE(wantedSource, 32);
      answer.writeUInt16LE(size.width, 44);
      answer.writeUInt16LE(size.height, 46);
      return answer;
    },
    QueryPointer: () => (reply) => {
      const onScreen = { x: reply.readInt16LE(16), y: reply.readInt16LE(18) };
      const { x, y } = picture.showsPointer ? picture.locate(onScreen) : nowhere;
      for (const offset of [16, 20]) {
        reply.writeInt16LE(Math.round(x), offset);
        reply.writeInt16LE(Math.round(y), offset + 2);
      }
      return reply;
    },
  };
}

/** Stands between one client and the X server; without a picture it captures nothing. */
export function createX11Filter(picture: CapturedPicture | null) {
  const extensions = new Map<number, string>();
  const changes = new Map<number, ChangeReply>();
  let sequence = 0;

  const rules: Record<string, Rule> = {
    ...(picture && createPictureRules(picture)),
    QueryExtension(request) {
      const name = readName(request);
      if (hiddenExtensions.has(name)) return denyExtension;
      return (reply) => {
        if (reply[8]) extensions.set(reply[9]!, name);
        return reply;
      };
    },
    // With these a client would copy the picture by requests of another kind.
    QuerySharedMemory: () => denySharedPixmaps,
  };

  async function passRequest(request: Buffer): Promise<Buffer> {
    sequence = (sequence + 1) & 0xffff;
    const number = sequence;
    const [opcode, minor] = request;
    const extension = extensions.get(opcode!);
    const name = requestNames[extension ?? 'core']?.[extension ? minor! : opcode!];
    if (!name) return request;
    const change = await rules[name]?.(request);
    if (change) changes.set(number, change);
    return request;
  }

  let clientIsSetUp = false;
  function readRequestHead(data: Buffer): Message | null {
    if (!clientIsSetUp) {
      if (data.length < headLength) return null;
      clientIsSetUp = true;
      return { length: setupLength(data), change: null };
    }
    if (data.length < 4) return null;
    const length = data.readUInt16LE(2);
    if (length > 0) return { length: length * 4, change: passRequest };
    // A length of 0 says that the real one follows in four bytes.
    return data.length < 8 ? null : { length: data.readUInt32LE(4) * 4, change: passRequest };
  }

  let serverIsSetUp = false;
  function readAnswerHead(data: Buffer): Message | null {
    if (!serverIsSetUp) {
      if (data.length < 8) return null;
      serverIsSetUp = true;
      return { length: 8 + data.readUInt16LE(6) * 4, change: null };
    }
    if (data.length < 32) return null;
    const type = data[0]! & 0x7f;
    const [isError, isReply, isGenericEvent] = [type === 0, type === 1, type === 35];
    const length = isReply || isGenericEvent ? 32 + data.readUInt32LE(4) * 4 : 32;
    if (!isReply && !isError) return { length, change: null };
    const number = data.readUInt16LE(2);
    const change = isReply ? (changes.get(number) ?? null) : null;
    changes.delete(number);
    return { length, change };
  }

  return {
    fromClient: createMessageStream(readRequestHead),
    fromServer: createMessageStream(readAnswerHead),
  };
}
