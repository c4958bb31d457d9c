type Kind = 'script' | 'article';

interface UnsavedWork {
  sessionId: string;
  work: unknown;
}

const keyOf = (kind: Kind, sessionId: string) => `quillary.unsaved.${kind}.${sessionId}`;

/** Keeps unsaved text until its video is opened again. */
export function storeUnsavedWork(kind: Kind, { sessionId, work }: UnsavedWork): void {
  window.localStorage.setItem(keyOf(kind, sessionId), JSON.stringify(work));
}

/** The service has it now. Other text that was kept for the same video stays. */
export function forgetUnsavedWork(kind: Kind, { sessionId, work }: UnsavedWork): void {
  const key = keyOf(kind, sessionId);
  if (window.localStorage.getItem(key) === JSON.stringify(work))
    window.localStorage.removeItem(key);
}

/**
 * Keeps unsaved text when the window closes, because there is no time left to send it to the
 * service. `read` answers null when everything is saved. Returns the way to stop.
 */
export function keepUnsavedWork(kind: Kind, read: () => UnsavedWork | null): () => void {
  const keep = () => {
    const unsaved = read();
    if (unsaved) storeUnsavedWork(kind, unsaved);
  };
  window.addEventListener('pagehide', keep);
  return () => window.removeEventListener('pagehide', keep);
}

/** What was kept, once. */
export function takeUnsavedWork(kind: Kind, sessionId: string): unknown {
  const key = keyOf(kind, sessionId);
  const kept = window.localStorage.getItem(key);
  window.localStorage.removeItem(key);
  return kept === null ? null : JSON.parse(kept);
}
