import { subscribe } from 'node:diagnostics_channel';
import { errorMessage } from '../../bridge/errorMessage';
import type { CloudError, CloudResult } from '../../bridge/records/cloud';
import { adviseOnFile } from '../ground/fileFailures';
import { say, sayForService } from '../texts/say';

type Details = Record<string, unknown> | null;

/** A call to the service has failed; its message is for the user. */
export class QuillaryApiError extends Error {
  /** The service itself has told the reason, and no gateway on the way. */
  isExplained = false;

  constructor(
    /** HTTP status; 0 when there is none. */
    readonly status: number,
    readonly code: string,
    message: string,
    readonly details: Details = null,
  ) {
    super(message);
    this.name = 'QuillaryApiError';
  }

  toJSON(): CloudError {
    const { status, code, message, details } = this;
    return { status, code, message, details };
  }
}

/** The service could not process an upload. */
export class PipelineError extends Error {
  constructor(
    message: string,
    readonly code: string | null = null,
  ) {
    super(message);
    this.name = 'PipelineError';
  }

  get isForSilence(): boolean {
    return /no speech/i.test(this.message);
  }
}

const codes: Partial<Record<number, string>> = {
  400: 'VALIDATION',
  401: 'UNAUTHORIZED',
  402: 'CREDIT_INSUFFICIENT',
  403: 'FORBIDDEN',
  404: 'NOT_FOUND',
  409: 'CONFLICT',
  429: 'QUOTA_EXCEEDED',
  502: 'UPSTREAM_FAILURE',
  504: 'TIMEOUT',
};

type Structured = Record<string, unknown>;

export function isStructured(value: unknown): value is Structured {
  return typeof value === 'object' && value !== null;
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** What a refused request means; the service may name the reason in one of two forms, or not at all. */
export function toApiError(status: number, body: unknown): QuillaryApiError {
  const code = codes[status] ?? 'INTERNAL';
  const explain = (reason?: string) => {
    const own = status === 429 ? '' : say('Request failed ({{status}})', { status: `${status}` });
    const message = reason ?? own;
    // Why a wish was refused helps the user also in English; what has broken there does not.
    return status < 500 ? message : sayForService(message);
  };
  if (!isStructured(body)) return new QuillaryApiError(status, code, explain());
  const { error } = body;
  if (isStructured(error)) {
    const failure = new QuillaryApiError(
      status,
      typeof error.code === 'string' ? error.code : code,
      explain(typeof error.message === 'string' ? error.message : undefined),
      isStructured(error.details) ? error.details : null,
    );
    return Object.assign(failure, { isExplained: true });
  }
  return new QuillaryApiError(status, code, explain([body.message, error].find(isText)));
}

export function toCloudError(error: unknown): CloudError {
  if (error instanceof QuillaryApiError) return error.toJSON();
  const message = errorMessage(error);
  if (error instanceof PipelineError) {
    const code = error.isForSilence ? 'NO_SPEECH' : (error.code ?? 'PIPELINE');
    return { status: 0, code, message: sayForService(message), details: null };
  }
  // What the system says of a file is not for the user; without a message, the page tells what has failed.
  const isOfSystem = error instanceof Error && 'syscall' in error;
  const advice = isOfSystem ? adviseOnFile(error) : null;
  const told = isOfSystem ? '' : message;
  return { status: 0, code: 'INTERNAL', message: advice ? say(advice) : told, details: null };
}

/** Errors lose their fields on the way to a page, so that it gets them as a reply. */
export async function wrapCloudResult<Value>(
  operation: () => Value | Promise<Value>,
): Promise<CloudResult<Value>> {
  try {
    return { ok: true, value: await operation() };
  } catch (error) {
    return { ok: false, error: toCloudError(error) };
  }
}

/** Some replies have their content in a member of that name. */
export function unwrapData(body: unknown): unknown {
  return isStructured(body) && 'data' in body ? body.data : body;
}

/** The error of a request that was cancelled, which is no matter of the network. */
export function isAbort(error: unknown): boolean {
  return error instanceof Error && error.name === 'AbortError';
}

export function networkError(what: string, reason: string, cause?: unknown): QuillaryApiError {
  return Object.assign(new QuillaryApiError(0, 'NETWORK', `${what}: ${reason}`), { cause });
}

export function lateError(): QuillaryApiError {
  const message = say('Quillary takes too long to answer. Try again later.');
  return new QuillaryApiError(0, 'TIMEOUT', message);
}

/** Why connections could not be made. Nothing was sent over them. */
const connectFailures = new WeakSet<object>();
subscribe('undici:client:connectError', (message) => {
  connectFailures.add((message as { error: Error }).error);
});

/**
 * Whether the service may have done what it was asked for all the same: the connection has broken, or a
 * gateway on the way has answered in its place. With 503 a gateway says that it has passed nothing on.
 */
export function isAnswerLost(error: unknown): boolean {
  if (!(error instanceof QuillaryApiError)) return false;
  const { status, code, cause, isExplained } = error;
  if (code === 'NETWORK') {
    return cause instanceof Error && !connectFailures.has(cause.cause as Error);
  }
  return code === 'TIMEOUT' || (!isExplained && ([408, 502].includes(status) || status > 503));
}
