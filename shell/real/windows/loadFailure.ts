/** The browser's own numbers for the failures that a page server on this machine can cause. */
const codes: Record<string, number> = {
  ERR_FAILED: -2,
  ERR_ABORTED: -3,
  ERR_TIMED_OUT: -7,
  ERR_CONNECTION_CLOSED: -100,
  ERR_CONNECTION_RESET: -101,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INVALID_URL: -300,
  ERR_UNKNOWN_URL_SCHEME: -302,
  ERR_EMPTY_RESPONSE: -324,
};

/** From the protocol's "net::ERR_…" to the failure's number and name. */
export function readFailure(text: string): { code: number; description: string } {
  const description = text.replace(/^net::/, '');
  return { code: codes[description] ?? codes.ERR_FAILED!, description };
}
