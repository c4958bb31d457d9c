import type { CloudResult } from '../../../bridge/records/cloud';

type Kind = 'voiceover' | 'article' | 'articleChange' | 'translation';

const keyOf = (kind: Kind, sessionId: string) => `quillary.asked.${kind}.${sessionId}`;

/**
 * Remembers what the service was asked for and may have charged for. The answer can get lost with the
 * connection or the window, while the service finishes its work; then it only has to be fetched.
 * `before` names what there was until then.
 */
function rememberAskedFor(kind: Kind, sessionId: string, before: string): void {
  window.localStorage.setItem(keyOf(kind, sessionId), before);
}

/** What there was before; null when everything that was asked for has come. */
export function readAskedFor(kind: Kind, sessionId: string): string | null {
  return window.localStorage.getItem(keyOf(kind, sessionId));
}

export function forgetAskedFor(kind: Kind, sessionId: string): void {
  window.localStorage.removeItem(keyOf(kind, sessionId));
}

/** After any other failure there is nothing to wait for. */
const isAnswerLost = ({ code }: { code: string }) => code === 'NETWORK' || code === 'TIMEOUT';

/**
 * Orders something that costs credits. If the answer to the same order was lost before, the service may
 * have it ready: `find` looks there first, and answers null where there is nothing yet. `before` tells
 * one order from the next. Whoever takes the answer calls `forgetAskedFor`.
 */
export async function orderOnce<Value>(
  kind: Kind,
  sessionId: string,
  before: string,
  {
    find,
    order,
  }: {
    find(): Promise<CloudResult<Value | null>>;
    order(): Promise<CloudResult<Value>>;
  },
): Promise<CloudResult<Value>> {
  const findIt = async (): Promise<CloudResult<Value> | null> => {
    const reply = await find();
    if (!reply.ok) return reply;
    return reply.value === null ? null : { ok: true, value: reply.value };
  };
  const isRepeated = readAskedFor(kind, sessionId) === before;
  rememberAskedFor(kind, sessionId, before);
  const earlier = isRepeated ? await findIt() : null;
  const reply = earlier ?? (await order());
  if (reply.ok) return reply;
  if (!isAnswerLost(reply.error)) {
    forgetAskedFor(kind, sessionId);
    return reply;
  }
  const late = await findIt();
  return late?.ok ? late : reply;
}
