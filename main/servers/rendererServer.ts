import { stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { basename, dirname, extname, posix, resolve } from 'node:path';
import { pageOrigin } from '../../shell';
import { hasErrorCode } from '../ground/hasErrorCode';
import { isPathInside } from '../ground/localPaths';
import { answerRange } from './answerRange';
import { createLastingServer } from './lastingServer';
import { sendFile } from './sendFile';

/** Serves the program's own pages. */
interface RendererServer {
  startRendererServer(): Promise<string>;
  /** `null` until it listens. */
  getRendererServerUrl(): string | null;
}

const contentTypes: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

function rendererContentType(path: string): string {
  return contentTypes[extname(path).toLowerCase()] ?? 'application/octet-stream';
}

/**
 * What a document names must not be loaded from the web behind the user's back, nor from other programs of
 * this computer, whatever part of a page names it: such media come through the media server, which asks
 * first. Sockets carry no media; speech that is written down while it is recorded goes over one.
 */
function writeContentPolicy(mediaServerUrl: string): string {
  const mediaSources = `'self' data: blob: ${mediaServerUrl}`;
  return [
    `img-src ${mediaSources}`,
    `media-src ${mediaSources}`,
    `connect-src ${mediaSources} ws://${new URL(pageOrigin).host} ws://127.0.0.1:* wss:`,
    // The browser lets every page hear the microphone, and a frame is a page that asks nobody here.
    "frame-src 'none'",
    "object-src 'none'",
  ].join('; ');
}

/**
 * The names of built files end in a hash of their content, so that they never change; artwork does. A
 * worker keeps to the policy that its script came with, and that names a port of this run.
 */
export function rendererCacheControl(path: string): string {
  const isBuilt = basename(dirname(path)) === 'assets' && /-[\w-]{8}\.[^.]+$/.test(path);
  const isWorker = /\.worker-/.test(basename(path));
  return isBuilt && !isWorker ? 'public, max-age=31536000, immutable' : 'no-cache';
}

/** The file inside the folder that an address names; `null` when it leads outside. */
function resolveRendererFilePath(folder: string, requestPath: string): string | null {
  const path = decodeURIComponent(requestPath === '/' ? '/index.html' : requestPath);
  const relative = posix.normalize(path.replaceAll('\\', '/').replace(/^\/+/, ''));
  if (relative === '.') return null;
  const file = resolve(folder, relative);
  return isPathInside(file, folder) ? file : null;
}

async function handleRendererRequest(
  folder: string,
  contentPolicy: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const refuse = (status: number, text: string) =>
    response
      .writeHead(status, {
        'Content-Type': 'text/plain; charset=utf-8',
        'Content-Length': text.length,
      })
      .end(text);
  try {
    const { pathname } = new URL(request.url ?? '', 'http://127.0.0.1');
    const path = resolveRendererFilePath(folder, pathname);
    if (path === null) {
      refuse(403, 'Forbidden');
      return;
    }
    const status = await stat(path);
    if (!status.isFile()) throw new Error('Only files are served');
    // The moving wallpapers are videos.
    const range = answerRange(request, response, status.size);
    if (!range) return;
    response.setHeader('Cache-Control', rendererCacheControl(path));
    response.setHeader('Content-Security-Policy', contentPolicy);
    response.setHeader('Content-Type', rendererContentType(path));
    await sendFile(request, response, path, range);
  } catch (error) {
    if (hasErrorCode(error, 'ENOENT')) refuse(404, 'Not Found');
    else refuse(500, 'Internal Server Error');
  }
}

/** `mediaServerUrl` is the only other place from which pages may load something. */
export function createRendererServer(folder: string, mediaServerUrl = ''): RendererServer {
  const contentPolicy = writeContentPolicy(mediaServerUrl);
  const server = createLastingServer('Renderer server', (request, response) =>
    handleRendererRequest(folder, contentPolicy, request, response),
  );
  return { startRendererServer: server.start, getRendererServerUrl: server.getUrl };
}
