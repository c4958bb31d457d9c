import { say } from '../texts/say';
import { isAbort, lateError, networkError, QuillaryApiError } from './errors';
import type { Fetch } from './networkLog';

/** For what the service only has to look up or to keep. */
const answerLimitMs = 30_000;
/** For what it has to think about, such as speech or an article. */
export const workLimitMs = 15 * 60_000;
/** The script of a whole day has a few megabytes. */
const longestReplyBytes = 16 * 2 ** 20;

/** The answer makes no sense, or is far too much of it. */
export function unreadableReply(): QuillaryApiError {
  const message = say('Quillary’s answer can’t be read. Try again later.');
  return new QuillaryApiError(502, 'UPSTREAM_FAILURE', message);
}

export interface Deadline {
  /** Ends the request when the time is over, or when it is cancelled. */
  readonly signal: AbortSignal;
  /** Gives as much time again: something has moved. */
  renew(): void;
  end(): void;
  /** Why the request has failed: it was cancelled, took too long, or never got there. */
  explain(what: string, error: unknown, describe?: (error: unknown) => string): unknown;
}

export function createDeadline(limitMs: number, cancelled?: AbortSignal | null): Deadline {
  const late = new AbortController();
  const timer = setTimeout(() => late.abort(lateError()), limitMs);
  return {
    signal: cancelled ? AbortSignal.any([cancelled, late.signal]) : late.signal,
    renew: () => timer.refresh(),
    end: () => clearTimeout(timer),
    explain(what, error, describe = String) {
      if (late.signal.aborted && !cancelled?.aborted) return late.signal.reason;
      if (isAbort(error) || error instanceof QuillaryApiError) return error;
      return networkError(what, describe(error), error);
    },
  };
}

async function readText({ body }: Response): Promise<string> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of (body ?? []) as AsyncIterable<Uint8Array>) {
    size += chunk.length;
    if (size > longestReplyBytes) throw unreadableReply();
    chunks.push(chunk);
  }
  return new TextDecoder().decode(Buffer.concat(chunks));
}

export interface Reply {
  status: number;
  isOk: boolean;
  /** Parsed; null when there is none, and the text itself when it is no JSON. */
  body: unknown;
}

interface Question extends RequestInit {
  url: string;
  /** For the whole answer. */
  limitMs?: number;
}

/** Asks the service something and reads all that it answers, in a time and a size that make sense. */
export async function exchange(
  fetch: Fetch,
  { url, limitMs = answerLimitMs, signal, ...options }: Question,
  unreachable = 'Cannot reach Quillary',
): Promise<Reply> {
  const deadline = createDeadline(limitMs, signal);
  try {
    const response = await fetch(url, { ...options, signal: deadline.signal });
    const text = await readText(response);
    // Such as the page of a network that wants a login first.
    const isWebPage = /html/i.test(response.headers.get('content-type') ?? '');
    if (response.ok && isWebPage) throw unreadableReply();
    return { status: response.status, isOk: response.ok, body: parse(text) };
  } catch (error) {
    throw deadline.explain(unreachable, error);
  } finally {
    deadline.end();
  }
}

function parse(text: string): unknown {
  try {
    return text ? JSON.parse(text) : null;
  } catch {
    return text;
  }
}
