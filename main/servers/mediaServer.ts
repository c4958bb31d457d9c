import { randomBytes } from 'node:crypto';
import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { resolve } from 'node:path';
import { Transform } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import type { FilmMotion } from '../../bridge/records/filmMotion';
import type { LateFilms } from '../ffmpeg/lateFilms';
import type { MediaCopies } from '../ffmpeg/mediaCopies';
import type { ApprovedMedia } from '../ground/approvedMedia';
import { hasErrorCode } from '../ground/hasErrorCode';
import { isWebAddress, realpathOrNull } from '../ground/localPaths';
import { isMediaFile } from '../ground/mediaContent';
import { mediaMimeType } from '../ground/mediaTypes';
import { answerRange } from './answerRange';
import { createKeyPictures, type KeyPictures } from './keyPictures';
import { createLastingServer } from './lastingServer';
import { Pause } from './Pause';
import { sendFile } from './sendFile';
import { sendLoudness } from './sendLoudness';
import { sendRemoteMedia } from './sendRemoteMedia';
import { findSoundCopy, isSoundCopyKind } from './soundCopies';

/** Gives pages the recordings, sounds and pictures that they may play, and nothing else. */
export interface MediaServer {
  startMediaServer(): Promise<string>;
  /** Under which address pages of this run get a file; `null` until the server listens. */
  mediaUrlForPath(path: string): string | null;
  /** While somebody watches it move, work that nobody waits for rests. */
  setFilmMotion(motion: FilmMotion): void;
}

/** What the server needs to know of the program. */
interface MediaAccess {
  approvedMedia: Pick<ApprovedMedia, 'isApprovedMediaPath'>;
  /** Where our own pages come from. */
  pageOrigins: readonly string[];
  /** Fails without one. */
  resolveFfmpegPath(): string | Promise<string>;
  mediaCopies: Pick<MediaCopies, 'findMediaCopy'>;
  lateFilms: LateFilms;
}

interface ServedAccess extends MediaAccess {
  moving: Pause;
  dragging: Pause;
  keyPictures: KeyPictures;
}

function answerText(response: ServerResponse, status: number, text: string) {
  response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8' }).end(text);
}

/** Enough for the pictures from one key frame to the next in most recordings. */
const firstBytes = 2 * 2 ** 20;
const pauseMs = 200;

/**
 * A video element asks for everything up to the end, and handles what it gets in the page's main
 * thread. While the playhead is dragged it asks anew for every picture. So it first gets a small
 * part, and the rest only when it stays at that place and the playhead rests.
 */
function holdBack(dragging: Pause): Transform {
  let sent = 0;
  return new Transform({
    async transform(bytes: Buffer, _, done) {
      const isFirst = sent < firstBytes;
      sent += bytes.length;
      if (isFirst && sent >= firstBytes) await sleep(pauseMs);
      await dragging.whenOver();
      done(null, bytes);
    },
  });
}

/** Without these a page could show the file, but not draw it to a canvas. */
function allowDrawing(response: ServerResponse, origin: string) {
  response.setHeaders(
    new Map([
      ['Access-Control-Allow-Origin', origin],
      ['Access-Control-Allow-Credentials', 'false'],
      ['Access-Control-Expose-Headers', 'Content-Range, Content-Length, Accept-Ranges'],
    ]),
  );
}

async function sendLocalMedia(
  path: string,
  status: Stats,
  request: IncomingMessage,
  response: ServerResponse,
  dragging: Pause,
  keyPictures: KeyPictures | null = null,
): Promise<void> {
  const range = answerRange(request, response, status.size);
  if (!range) return;
  response.setHeader('Content-Type', mediaMimeType(path));
  response.setHeader('Last-Modified', status.mtime.toUTCString());
  response.setHeader('Cache-Control', 'no-store');
  const isPlayer = request.headers['sec-fetch-dest'] === 'video';
  const changes = [await keyPictures?.correct(path, status, range), isPlayer && holdBack(dragging)];
  await sendFile(request, response, path, range, ...changes.filter((change) => !!change));
}

async function answerMediaRequest(
  {
    approvedMedia,
    pageOrigins,
    resolveFfmpegPath,
    mediaCopies,
    lateFilms,
    moving,
    dragging,
    keyPictures,
  }: ServedAccess,
  secret: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { pathname, searchParams } = new URL(request.url ?? '', 'http://127.0.0.1');
  const isAboutLoudness = pathname === '/loudness';
  if (pathname !== '/video' && !isAboutLoudness) return answerText(response, 404, 'Not Found');
  const path = searchParams.get('path');
  if (!path) return answerText(response, 400, 'Missing path parameter');
  // Every user of this machine, and every page in a browser, can send requests to this server.
  const { origin = pageOrigins[0]! } = request.headers;
  if (searchParams.get('key') !== secret || !pageOrigins.includes(origin)) {
    console.warn('[media-server] Blocked a stranger');
    return answerText(response, 403, 'Forbidden');
  }
  const isRemote = isWebAddress(path);
  const file = isRemote ? path : await realpathOrNull(path);
  if (file === null || !approvedMedia.isApprovedMediaPath(file)) {
    console.warn(`[media-server] Blocked access to unapproved path: ${path}`);
    return answerText(response, 403, 'Forbidden');
  }
  const status = isRemote ? null : await stat(file);
  if (status?.isFile() === false) return answerText(response, 404, 'Not Found');
  if (status && !(await isMediaFile(file))) {
    console.warn(`[media-server] Blocked access to a file that is no media: ${path}`);
    return answerText(response, 403, 'Forbidden');
  }

  const film = status ? await lateFilms.beginAtFirstPicture(file) : file;
  allowDrawing(response, origin);
  if (isAboutLoudness) {
    const samplesPerLevel = Number(searchParams.get('samples'));
    const startTime = Number(searchParams.get('from'));
    if (
      isRemote ||
      !Number.isInteger(samplesPerLevel) ||
      samplesPerLevel < 1 ||
      !(startTime >= 0)
    ) {
      return answerText(response, 400, 'Bad Request');
    }
    await sendLoudness(
      await resolveFfmpegPath(),
      film,
      { startTime, samplesPerLevel, hasMeans: searchParams.has('means') },
      response,
      // The film is heard as loud as these means tell, so they don't wait for its end.
      searchParams.has('means') ? null : moving,
    );
    return;
  }
  if (request.method === 'OPTIONS') {
    response.writeHead(204, {
      'Access-Control-Allow-Methods': 'GET, HEAD, OPTIONS',
      'Access-Control-Allow-Headers': 'Range',
    });
    response.end();
  } else if (status) {
    const kind = searchParams.get('sound');
    if (isSoundCopyKind(kind)) {
      const copy = await findSoundCopy(mediaCopies, film, kind).catch((error) => {
        if (kind === 'decodable') throw error;
        console.warn('[media-server] A sound is played without an index:', error);
        return film;
      });
      await sendLocalMedia(copy, await stat(copy), request, response, dragging);
    } else {
      const keys = searchParams.get('keys') === 'real' ? keyPictures : null;
      await sendLocalMedia(film, await stat(film), request, response, dragging, keys);
    }
  } else await sendRemoteMedia(file, request, response);
}

async function handleMediaRequest(
  access: ServedAccess,
  secret: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  try {
    await answerMediaRequest(access, secret, request, response);
  } catch (error) {
    const isMissing = hasErrorCode(error, 'ENOENT');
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

export function createMediaServer(access: MediaAccess): MediaServer {
  const secret = randomBytes(24).toString('base64url');
  const moving = new Pause();
  const dragging = new Pause();
  const keyPictures = createKeyPictures();
  const server = createLastingServer('Media server', (request, response) =>
    handleMediaRequest({ ...access, moving, dragging, keyPictures }, secret, request, response),
  );
  return {
    async startMediaServer() {
      const url = await server.start();
      console.log(`[media-server] Listening at ${url}`);
      return url;
    },
    mediaUrlForPath(path) {
      const url = server.getUrl();
      const file = isWebAddress(path) ? path : resolve(path);
      return url && `${url}/video?path=${encodeURIComponent(file)}&key=${secret}`;
    },
    setFilmMotion(motion) {
      moving.set(motion !== 'still');
      dragging.set(motion === 'dragged');
    },
  };
}
