import type { Rect } from '../../index';
import type { CaptureView, DisplayCookie } from './captureView';
import { createMessageStream, type Message } from './messageStream';
import { screenProfile } from './screenProfile';

/**
 * Chromium's capture code asks for the source 0 when nobody has picked one in Chromium's own
 * dialog. X11 knows no such monitor and no such window, so the filter puts the wanted one there.
 */
const wantedSource = 0;

/** Far outside of every screen: the pointer is drawn nowhere. */
const nowhere = -30_000;

const requests = {
  changeWindowAttributes: 2,
  getWindowAttributes: 3,
  getGeometry: 14,
  queryTree: 15,
  internAtom: 16,
  getProperty: 20,
  queryPointer: 38,
  translateCoordinates: 40,
  getImage: 73,
  queryExtension: 98,
};

const aboutOneWindow = new Set([
  requests.changeWindowAttributes,
  requests.getWindowAttributes,
  requests.getGeometry,
  requests.queryTree,
  requests.getProperty,
  requests.queryPointer,
  requests.translateCoordinates,
  requests.getImage,
]);

/** Requests of extensions that begin with a window, by their minor number. */
const extensionRequestsAboutOneWindow: Record<string, number[]> = {
  Composite: [1, 2, 3, 4, 6],
  'MIT-SHM': [4],
  XFIXES: [3],
};

const getMonitors = 42;

/** They hand over file descriptors, which can't be passed on from here. */
const hiddenExtensions = new Set(['DRI2', 'DRI3']);

/** CreateNotify to CirculateRequest: two windows, the one that was listened to and its subject. */
const windowEvents = { first: 16, last: 27 };

/** The screen's colour profile, by which the browser names the colours of what it captures. */
const profileProperty = '_ICC_PROFILE';
const cardinal = 6;

type ChangeReply = (reply: Buffer) => Buffer;

const padded = (length: number) => (length + 3) & ~3;

function withCookie(setup: Buffer, cookie: DisplayCookie): Buffer {
  const name = Buffer.from(cookie.name, 'latin1');
  const data = Buffer.from(cookie.data, 'latin1');
  const changed = Buffer.alloc(12 + padded(name.length) + padded(data.length));
  setup.copy(changed, 0, 0, 6);
  changed.writeUInt16LE(name.length, 6);
  changed.writeUInt16LE(data.length, 8);
  name.copy(changed, 12);
  data.copy(changed, 12 + padded(name.length));
  return changed;
}

function movePointerAway(reply: Buffer): Buffer {
  for (const offset of [16, 18, 20, 22]) reply.writeInt16LE(nowhere, offset);
  return reply;
}

function denyExtension(reply: Buffer): Buffer {
  return reply.fill(0, 8, 12);
}

/** What InternAtom and QueryExtension ask for. */
function readName(request: Buffer): string {
  return request.toString('latin1', 8, 8 + request.readUInt16LE(4));
}

/** Without a profile the browser says that the colours are those of old television sets. */
function answerProfile(reply: Buffer): Buffer {
  const answer = Buffer.alloc(32 + padded(screenProfile.length));
  reply.copy(answer, 0, 0, 4);
  answer.writeUInt8(8, 1);
  answer.writeUInt32LE(padded(screenProfile.length) / 4, 4);
  answer.writeUInt32LE(cardinal, 8);
  answer.writeUInt32LE(screenProfile.length, 16);
  screenProfile.copy(answer, 32);
  return answer;
}

function keepMonitor(reply: Buffer, wanted: Rect): Buffer {
  const head = Buffer.from(reply.subarray(0, 32));
  const monitors: Buffer[] = [];
  for (let offset = 32; offset + 24 <= reply.length; ) {
    const length = 24 + 4 * reply.readUInt16LE(offset + 6);
    const monitor = Buffer.from(reply.subarray(offset, offset + length));
    const isWanted =
      monitor.readInt16LE(8) === wanted.x &&
      monitor.readInt16LE(10) === wanted.y &&
      monitor.readUInt16LE(12) === wanted.width &&
      monitor.readUInt16LE(14) === wanted.height;
    if (isWanted && monitors.length === 0) monitors.push(monitor);
    offset += length;
  }
  const [monitor] = monitors;
  monitor?.writeUInt32LE(wantedSource, 0);
  head.writeUInt32LE((monitor?.length ?? 0) / 4, 4);
  head.writeUInt32LE(monitors.length, 12);
  head.writeUInt32LE(monitor?.readUInt16LE(6) ?? 0, 16);
  return Buffer.concat([head, ...monitors]);
}

/** Stands between one client and the X server; without a view it changes no picture. */
export function createX11Filter(view: CaptureView | null, cookie: DisplayCookie | null) {
  const windowId = view?.target.kind === 'window' ? view.target.id : null;
  const extensions = new Map<number, string>();
  const changes = new Map<number, ChangeReply>();
  let sequence = 0;
  let profileAtom: number | null = null;

  function replyChangeFor(request: Buffer, opcode: number): ChangeReply | null {
    if (opcode === requests.queryExtension) {
      const name = readName(request);
      if (hiddenExtensions.has(name)) return denyExtension;
      return (reply) => {
        if (reply[8]) extensions.set(reply[9]!, name);
        return reply;
      };
    }
    if (opcode === requests.internAtom && readName(request) === profileProperty) {
      // Also where no property has that name yet.
      request[1] = 0;
      return (reply) => {
        profileAtom = reply.readUInt32LE(8);
        return reply;
      };
    }
    if (opcode === requests.getProperty && request.readUInt32LE(8) === profileAtom) {
      return answerProfile;
    }
    if (!view) return null;
    if (opcode === requests.queryPointer && !view.showsPointer) return movePointerAway;
    if (extensions.get(opcode) === 'RANDR' && request[1] === getMonitors) {
      const { target } = view;
      if (target.kind === 'monitor') return (reply) => keepMonitor(reply, target.bounds);
    }
    return null;
  }

  function isAboutOneWindow(request: Buffer, opcode: number): boolean {
    const extension = extensions.get(opcode);
    return extension
      ? (extensionRequestsAboutOneWindow[extension]?.includes(request[1]!) ?? false)
      : aboutOneWindow.has(opcode);
  }

  function passRequest(request: Buffer): Buffer {
    const opcode = request[0]!;
    sequence = (sequence + 1) & 0xffff;
    const change = replyChangeFor(request, opcode);
    if (change) changes.set(sequence, change);
    if (windowId !== null && isAboutOneWindow(request, opcode)) {
      if (request.readUInt32LE(4) === wantedSource) request.writeUInt32LE(windowId, 4);
    }
    return request;
  }

  function passWindowEvent(event: Buffer): Buffer {
    for (const offset of [4, 8]) {
      if (event.readUInt32LE(offset) === windowId) event.writeUInt32LE(wantedSource, offset);
    }
    return event;
  }

  let clientIsSetUp = false;
  function readRequestHead(data: Buffer): Message | null {
    if (!clientIsSetUp) {
      if (data.length < 12) return null;
      clientIsSetUp = true;
      const hasCookie = data.readUInt16LE(6) > 0;
      return {
        length: 12 + padded(data.readUInt16LE(6)) + padded(data.readUInt16LE(8)),
        change: cookie && !hasCookie ? (setup) => withCookie(setup, cookie) : null,
      };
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
    if (isReply || isError) {
      const number = data.readUInt16LE(2);
      const change = isReply ? (changes.get(number) ?? null) : null;
      changes.delete(number);
      return { length, change };
    }
    const isWindowEvent = type >= windowEvents.first && type <= windowEvents.last;
    return { length, change: windowId !== null && isWindowEvent ? passWindowEvent : null };
  }

  return {
    fromClient: createMessageStream(readRequestHead),
    fromServer: createMessageStream(readAnswerHead),
  };
}
