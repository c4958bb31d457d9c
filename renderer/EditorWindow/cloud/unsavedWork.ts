type Kind = 'script' | 'article';

const keyOf = (kind: Kind, sessionId: string) => `quillary.unsaved.${kind}.${sessionId}`;

/**
 * Keeps unsaved text when the window closes, because there is no time left to send it to the
 * service. `read` answers null when everything is saved. Returns the way to stop.
 */
export function keepUnsavedWork(
  kind: Kind,
  read: () => { sessionId: string; work: unknown } | null,
): () => void {
  const keep = () => {
    const unsaved = read();
    if (!unsaved) return;
    window.localStorage.setItem(keyOf(kind, unsaved.sessionId), JSON.stringify(unsaved.work));
  };
  window.addEventListener('pagehide', keep);
  return () => window.removeEventListener('pagehide', keep);
}

/** What was kept when the window closed, once. */
export function takeUnsavedWork(kind: Kind, sessionId: string): unknown {
  const key = keyOf(kind, sessionId);
  const kept = window.localStorage.getItem(key);
  window.localStorage.removeItem(key);
  return kept === null ? null : JSON.parse(kept);
}
