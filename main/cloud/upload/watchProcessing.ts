import { WebSocket } from 'ws';
import { say } from '../../texts/say';
import { isStructured, PipelineError } from '../errors';
import { count } from '../service/connection';

export interface ProcessingProgress {
  stage: string;
  percent: number;
  message: string;
}

interface ProcessingWatchOptions {
  wsUrl: string;
  sessionId: string;
  token?: string;
  onProgress(progress: ProcessingProgress): void;
  /** Reports the type of a message that doesn't concern this upload. */
  onEvent(type: string): void;
  onLog(kind: 'ws-open' | 'ws-error' | 'ws-close', url: string): void;
  /** Asks the service whether the work is done, in case the socket doesn't report it. */
  checkDone(): Promise<boolean>;
}

export interface ProcessingWatch {
  /** Settles once the service could be listened to, or couldn't; never fails. */
  ready: Promise<void>;
  /** Fails with a `PipelineError`. */
  done: Promise<void>;
  close(): void;
}

const pingEveryMs = 60_000;
const askEveryMs = 20_000;
const connectWithinMs = 15_000;
const processingLimitMs = 45 * 60 * 1000;

interface Message {
  type: string;
  data: Record<string, unknown>;
}

function parseProcessingMessage(text: string): Message | null {
  let message: unknown;
  try {
    message = JSON.parse(text);
  } catch {
    return null;
  }
  if (!isStructured(message) || typeof message.type !== 'string') return null;
  return { type: message.type, data: isStructured(message.data) ? message.data : {} };
}

/** 2 s after the first connection, then twice as long each time, up to half a minute. */
const reconnectDelayMs = (connections: number) =>
  Math.min(30_000, 1000 * 2 ** Math.min(connections, 5));

/** Follows the service's work on an upload until it ends, over any number of connections. */
export function watchProcessing(options: ProcessingWatchOptions): ProcessingWatch {
  const { wsUrl, sessionId, token, onProgress, onEvent, onLog, checkDone } = options;
  const url = `${wsUrl.replace(/\/+$/, '')}/ws/${encodeURIComponent(sessionId)}`;
  let setReady = () => {};
  const ready = new Promise<void>((resolve) => {
    setReady = resolve;
  });
  let settle: (error?: PipelineError) => void = () => {};
  const done = new Promise<void>((resolve, reject) => {
    settle = (error) => (error ? reject(error) : resolve());
  });
  // It may fail while the upload still goes on and nobody waits for it.
  done.catch(() => undefined);

  let socket: WebSocket | null = null;
  let connections = 0;
  let hasEnded = false;
  const timers: NodeJS.Timeout[] = [];

  function end(error?: PipelineError) {
    if (hasEnded) return;
    hasEnded = true;
    for (const timer of timers) clearTimeout(timer);
    setReady();
    socket?.terminate();
    settle(error);
  }

  async function askWhetherDone() {
    const isDone = await checkDone().catch(() => false);
    if (isDone) end();
  }

  function handle({ type, data }: Message) {
    if (type === 'progress') {
      const { stage = '', message = '' } = data;
      const percent = count(Number(data.percent));
      onProgress({ stage: String(stage), percent, message: String(message) });
      if (stage === 'complete' && percent >= 100) end();
    } else if (type === 'error') {
      const message = String(data.message ?? data.error ?? 'Processing failed');
      end(new PipelineError(message, typeof data.code === 'string' ? data.code : null));
    } else if (type !== 'pong' && type !== 'ACK') onEvent(type);
  }

  function connect() {
    connections += 1;
    const opened = new WebSocket(url, { handshakeTimeout: connectWithinMs });
    socket = opened;
    opened.on('open', () => {
      onLog('ws-open', url);
      setReady();
      opened.send(JSON.stringify({ type: 'START', sessionId, token }));
    });
    opened.on('message', (text) => {
      const message = hasEnded ? null : parseProcessingMessage(text.toString());
      if (message) handle(message);
    });
    opened.on('error', () => {
      if (!hasEnded) onLog('ws-error', url);
    });
    opened.on('close', () => {
      if (hasEnded) return;
      onLog('ws-close', `${url} (reconnecting)`);
      setReady();
      void askWhetherDone();
      timers.push(setTimeout(connect, reconnectDelayMs(connections)));
    });
  }

  connect();
  timers.push(
    setInterval(() => {
      if (socket?.readyState === WebSocket.OPEN) socket.send(JSON.stringify({ type: 'ping' }));
    }, pingEveryMs),
    setInterval(() => void askWhetherDone(), askEveryMs),
    setTimeout(
      () => end(new PipelineError(say('Processing is taking longer than expected.'), 'TIMEOUT')),
      processingLimitMs,
    ),
  );
  return { ready, done, close: () => end(new PipelineError('Cancelled', 'CANCELLED')) };
}
