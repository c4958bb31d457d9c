/** True when the user has refused the desktop's question what to record. */
export function isRefusal(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'AbortError';
}
