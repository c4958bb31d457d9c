import { type CloudError, type CloudResult, isAnswerLost } from '../../../bridge/records/cloud';

type Kind =
  'voiceover' | 'article' | 'articleChange' | 'translation' | 'playlist' | 'playlistEntry';

const keyOf = (kind: Kind, sessionId: string) => `quillary.asked.${kind}.${sessionId}`;
const timeKeyOf = (kind: Kind, sessionId: string) => `${keyOf(kind, sessionId)}.at`;

/** No work takes the service longer. */
const longestWorkMs = 15 * 60_000;

/**
 * Remembers what the service was asked for and may have charged for. The answer can get lost with the
 * connection or the window, while the service finishes its work; then it only has to be fetched.
 * `before` names what there was until then.
 */
function rememberAskedFor(kind: Kind, sessionId: string, before: string): void {
  window.localStorage.setItem(keyOf(kind, sessionId), before);
  window.localStorage.setItem(timeKeyOf(kind, sessionId), String(Date.now()));
}

/** What there was before; null when everything that was asked for has come. */
export function readAskedFor(kind: Kind, sessionId: string): string | null {
  return window.localStorage.getItem(keyOf(kind, sessionId));
}

export function forgetAskedFor(kind: Kind, sessionId: string): void {
  window.localStorage.removeItem(keyOf(kind, sessionId));
  window.localStorage.removeItem(timeKeyOf(kind, sessionId));
}

/**
 * Ends the waiting for something that still isn't there, if it would have to be by now: then the service
 * has never begun with it. True when it has ended.
 */
export function giveUpAskedFor(kind: Kind, sessionId: string): boolean {
  const askedAt = Number(window.localStorage.getItem(timeKeyOf(kind, sessionId)));
  if (Date.now() - askedAt < longestWorkMs) return false;
  forgetAskedFor(kind, sessionId);
  return true;
}

/** Statuses of a gateway that has given up waiting, which the service doesn't know of. */
const hasGivenUp = ({ status }: CloudError) => [408, 504, 524].includes(status);
/** How long the service may need for the rest, and how often it is asked. */
const restMs = 5 * 60_000;
const askEveryMs = 5000;

const nobodyWaits: CloudResult<never> = {
  ok: false,
  error: { status: 0, code: 'CANCELLED', message: '', details: null },
};

interface Order<Value> {
  /** What the service has of it; null where there is nothing yet. */
  find(): Promise<CloudResult<Value | null>>;
  order(): Promise<CloudResult<Value>>;
  /**
   * False when the user has stopped waiting, and nothing more may be ordered. Missing for what the
   * service does at once.
   */
  isAwaited?(): boolean;
}

/**
 * Orders something that costs credits or would be there twice. If the answer to the same order was lost
 * before, the service may have it ready, so that is looked for first. `before` tells one order from the
 * next. Whoever takes the answer calls `forgetAskedFor`.
 */
export async function orderOnce<Value>(
  kind: Kind,
  sessionId: string,
  before: string,
  { find, order, isAwaited }: Order<Value>,
): Promise<CloudResult<Value>> {
  const findIt = async (): Promise<CloudResult<Value> | null> => {
    const reply = await find();
    if (!reply.ok) return reply;
    return reply.value === null ? null : { ok: true, value: reply.value };
  };
  const isRepeated = readAskedFor(kind, sessionId) === before;
  rememberAskedFor(kind, sessionId, before);
  if (isRepeated) {
    // Where it can't be looked for, it may be there.
    const earlier = await findIt();
    if (earlier) return earlier;
    if (isAwaited?.() === false) return nobodyWaits;
  }
  const reply = await order();
  if (reply.ok) return reply;
  if (!isAnswerLost(reply.error)) {
    forgetAskedFor(kind, sessionId);
    return reply;
  }
  const end = Date.now() + (hasGivenUp(reply.error) ? restMs : 0);
  for (;;) {
    const late = await findIt();
    if (late?.ok) return late;
    if (Date.now() >= end || !isAwaited?.()) return reply;
    await new Promise((resolve) => setTimeout(resolve, askEveryMs));
  }
}
