import {
  createFrameReader,
  decodeTextMessage,
  encodeFrames,
  encodeMessage,
  type MainMessage,
  type PageMessage,
  type SyncAnswer,
} from '../wire/messages';

/**
 * The page's end of the channels. It is part of the script that the desktop layer installs in a
 * page before the page's own code runs; the layer puts `shellConnection` into that script's scope,
 * where the page can't see it.
 */
declare const shellConnection: {
  /** Where the channels are served, with the secret of this window; ends in "/". */
  address: string;
  /** Only what the page declares as parts of its window can be seen. */
  isCut: boolean;
};

export const { isCut: isWindowCut } = shellConnection;

type Listener = (...payload: unknown[]) => void;

interface PendingRequest {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

const maxMessageLength = 2 ** 31 + 2 ** 20;

const pendingRequests = new Map<number, PendingRequest>();
/** One entry a subscription, so that ending one never ends another with the same listener. */
const subscriptions = new Map<string, Set<{ listener: Listener }>>();
let lastRequestId = 0;
let socket = openSocket();
let unsentFrames: Uint8Array<ArrayBuffer>[] = [];

function openSocket(): WebSocket {
  const opened = new WebSocket(`${shellConnection.address.replace(/^http/, 'ws')}channels`);
  const readFrame = createFrameReader(maxMessageLength);
  let wasOpen = false;
  opened.binaryType = 'arraybuffer';
  opened.onopen = () => {
    wasOpen = true;
    for (const frame of unsentFrames) opened.send(frame);
    unsentFrames = [];
  };
  opened.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
    const message = readFrame(new Uint8Array(data));
    if (message) receive(message as MainMessage);
  };
  opened.onclose = () => {
    const lost = new Error('The connection to the main process was lost');
    for (const { reject } of pendingRequests.values()) reject(lost);
    pendingRequests.clear();
    // A connection that never opened isn't tried again: its server is gone.
    if (wasOpen) socket = openSocket();
  };
  return opened;
}

function receive(message: MainMessage): void {
  if (message.kind === 'event') {
    for (const { listener } of [...(subscriptions.get(message.channel) ?? [])]) {
      try {
        listener(...message.payload);
      } catch (error) {
        reportError(error);
      }
    }
    return;
  }
  const pending = pendingRequests.get(message.id);
  pendingRequests.delete(message.id);
  if (message.kind === 'reply') pending?.resolve(message.value);
  else pending?.reject(revive(message.error));
}

function revive({ name, message }: { name: string; message: string }): Error {
  const error = new Error(message);
  error.name = name;
  return error;
}

/** Everything is copied before this returns: the caller may change its arguments at once. */
function send(message: PageMessage): void {
  for (const frame of encodeFrames(message)) {
    if (socket.readyState === WebSocket.OPEN) socket.send(frame);
    else unsentFrames.push(frame);
  }
}

/** Asks the main process; rejects when its handler fails or none is registered. */
export function request(channel: string, ...args: unknown[]): Promise<unknown> {
  return new Promise((resolve, reject) => {
    lastRequestId += 1;
    const id = lastRequestId;
    send({ kind: 'request', id, channel, args });
    pendingRequests.set(id, { resolve, reject });
  });
}

/** Tells the main process something and expects no answer. */
export function post(channel: string, ...args: unknown[]): void {
  send({ kind: 'post', channel, args });
}

/** Asks the main process and blocks the page until it has answered. */
export function requestSync(channel: string, ...args: unknown[]): unknown {
  const call = new XMLHttpRequest();
  call.open('POST', `${shellConnection.address}sync`, false);
  call.send(encodeMessage({ kind: 'request', id: 0, channel, args } satisfies PageMessage));
  if (call.status !== 200) throw new Error(`The main process refused "${channel}"`);
  const answer = decodeTextMessage(call.responseText) as SyncAnswer;
  if (answer.kind === 'failure') throw revive(answer.error);
  return answer.value;
}

/** Each call is a subscription of its own; what it returns ends exactly that one. */
export function subscribe(channel: string, listener: Listener): () => void {
  const listeners = subscriptions.get(channel) ?? new Set();
  subscriptions.set(channel, listeners);
  const subscription = { listener };
  listeners.add(subscription);
  return () => {
    listeners.delete(subscription);
  };
}
