import { open, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { ApprovedMedia } from '../app/approvedMedia';
import { realpathOrNull } from '../app/localPaths';
import { mediaMimeType } from '../app/mediaTypes';
import { createLoopbackServer } from './loopbackServer';

/** Gives pages the recordings, sounds and pictures that they may play, and nothing else. */
export interface MediaServer {
  startMediaServer(): Promise<string>;
  /** `null` until it listens. */
  getMediaServerUrl(): string | null;
}

export function mediaUrlForPath(baseUrl: string, path: string): string {
  return `${baseUrl}/video?path=${encodeURIComponent(resolve(path))}`;
}

/** First and last byte. */
export interface ByteRange {
  start: number;
  end: number;
}

/** `null` for anything but one range that the file has. */
export function parseRangeHeader(header: string, size: number): ByteRange | null {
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

function answerText(response: ServerResponse, status: number, text: string) {
  response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8' }).end(text);
}

async function sendFile(response: ServerResponse, path: string, { start, end }: ByteRange) {
  const file = await open(path);
  // Also closes the file when the player drops the answer half-way, as it does at every seek.
  const stream = file.createReadStream({ start, end });
  await pipeline(stream, response).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE') throw error;
  });
}

async function answerMediaRequest(
  { isApprovedMediaPath }: Pick<ApprovedMedia, 'isApprovedMediaPath'>,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { pathname, searchParams } = new URL(request.url ?? '', 'http://127.0.0.1');
  if (pathname !== '/video') return answerText(response, 404, 'Not Found');
  const path = searchParams.get('path');
  if (!path) return answerText(response, 400, 'Missing path parameter');
  const realPath = await realpathOrNull(path);
  if (realPath === null || !isApprovedMediaPath(realPath)) {
    console.warn(`[media-server] Blocked access to unapproved path: ${path}`);
    return answerText(response, 403, 'Forbidden');
  }
  const status = await stat(realPath);
  if (!status.isFile()) return answerText(response, 404, 'Not Found');

  response.setHeaders(
    new Map([
      ['Access-Control-Allow-Origin', '*'],
      ['Access-Control-Allow-Credentials', 'false'],
      ['Access-Control-Expose-Headers', 'Content-Range, Content-Length, Accept-Ranges'],
    ]),
  );
  if (request.method === 'OPTIONS') {
    response.writeHead(204, {
      'Access-Control-Allow-Methods': 'GET, HEAD, OPTIONS',
      'Access-Control-Allow-Headers': 'Range',
    });
    response.end();
    return;
  }

  const { size } = status;
  const header = request.headers.range;
  const range = header === undefined ? null : parseRangeHeader(header, size);
  if (header !== undefined && range === null) {
    response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end();
    return;
  }
  const { start, end } = range ?? { start: 0, end: size - 1 };
  response.statusCode = range ? 206 : 200;
  if (range) response.setHeader('Content-Range', `bytes ${start}-${end}/${size}`);
  response.setHeader('Accept-Ranges', 'bytes');
  response.setHeader('Content-Length', end - start + 1);
  response.setHeader('Content-Type', mediaMimeType(realPath));
  response.setHeader('Cache-Control', 'no-cache');
  if (request.method === 'HEAD' || size === 0) response.end();
  else await sendFile(response, realPath, { start, end });
}

export async function handleMediaRequest(
  approvedMedia: Pick<ApprovedMedia, 'isApprovedMediaPath'>,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  try {
    await answerMediaRequest(approvedMedia, request, response);
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT';
    if (!isMissing) console.error('[media-server] Error handling request:', error);
    if (response.headersSent) {
      response.destroy();
      return;
    }
    for (const name of ['Content-Length', 'Content-Range']) response.removeHeader(name);
    if (isMissing) answerText(response, 404, 'Not Found');
    else answerText(response, 500, 'Internal Server Error');
  }
}

export function createMediaServer(
  approvedMedia: Pick<ApprovedMedia, 'isApprovedMediaPath'>,
): MediaServer {
  const server = createLoopbackServer('Media server', (request, response) =>
    handleMediaRequest(approvedMedia, request, response),
  );
  return {
    async startMediaServer() {
      const url = await server.start();
      console.log(`[media-server] Listening at ${url}`);
      return url;
    },
    getMediaServerUrl: server.getUrl,
  };
}
