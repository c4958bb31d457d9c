/** The user was asked by the desktop what to record, and didn't want to. */
export function isRefusal(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'AbortError';
}
