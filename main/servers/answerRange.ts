import type { IncomingMessage, ServerResponse } from 'node:http';

/** First and last byte. */
export interface ByteRange {
  start: number;
  end: number;
}

/** `null` for anything but one range that the file has. */
function parseRangeHeader(header: string, size: number): ByteRange | null {
  const [, first, last] = header.trim().match(/^bytes=(\d*)-(\d*)$/) ?? [];
  if (size === 0 || !(first || last)) return null;
  if (!first) {
    const length = Number(last);
    return length > 0 ? { start: Math.max(0, size - length), end: size - 1 } : null;
  }
  const start = Number(first);
  const end = last ? Math.min(Number(last), size - 1) : size - 1;
  return start < size && (!last || Number(last) >= start) ? { start, end } : null;
}

/**
 * Writes into the headers which part of a file of this size comes: players can only go to another place
 * when they get parts. A range that the file doesn't have is refused at once, and the answer is `null`.
 */
export function answerRange(
  { headers }: IncomingMessage,
  response: ServerResponse,
  size: number,
): ByteRange | null {
  const range = headers.range === undefined ? null : parseRangeHeader(headers.range, size);
  if (headers.range !== undefined && range === null) {
    response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end();
    return null;
  }
  const { start, end } = range ?? { start: 0, end: size - 1 };
  response.statusCode = range ? 206 : 200;
  if (range) response.setHeader('Content-Range', `bytes ${start}-${end}/${size}`);
  response.setHeader('Accept-Ranges', 'bytes');
  response.setHeader('Content-Length', end - start + 1);
  return { start, end };
}
