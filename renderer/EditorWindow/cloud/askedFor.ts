type Kind = 'voiceover' | 'article';

const keyOf = (kind: Kind, sessionId: string) => `quillary.asked.${kind}.${sessionId}`;

/**
 * Remembers what the service was asked for and may have charged for. The answer can get lost with the
 * connection or the window, while the service finishes its work; then it only has to be fetched.
 * `before` names what there was until then.
 */
export function rememberAskedFor(kind: Kind, sessionId: string, before: string): void {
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
export const isAnswerLost = ({ code }: { code: string }) =>
  code === 'NETWORK' || code === 'TIMEOUT';
