const inMemorySaveLimitBytes = 2 ** 31 - 1;

/** An export that comes in one piece is held in memory several times over; a large one must not. */
export function inMemorySaveLimitError(data: Uint8Array): string | null {
  return data?.byteLength > inMemorySaveLimitBytes
    ? 'Export is too large for the legacy in-memory save path. Please retry with temp-file streaming enabled.'
    : null;
}
