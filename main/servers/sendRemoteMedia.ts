import type { IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';

const passedHeaders = ['accept-ranges', 'content-length', 'content-range', 'content-type'];

/** Gives a page a file of the web, which it can't load itself. */
export async function sendRemoteMedia(
  url: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { range } = request.headers;
  const gone = new AbortController();
  response.on('close', () => gone.abort());
  const answer = await fetch(url, {
    method: request.method === 'HEAD' ? 'HEAD' : 'GET',
    // Otherwise its length would be that of the packed file.
    headers: { 'Accept-Encoding': 'identity', ...(range && { Range: range }) },
    signal: gone.signal,
  });
  response.statusCode = answer.status;
  for (const name of passedHeaders) {
    const value = answer.headers.get(name);
    if (value !== null) response.setHeader(name, value);
  }
  if (!answer.body) response.end();
  else await pipeline(Readable.fromWeb(answer.body as never), response);
}
