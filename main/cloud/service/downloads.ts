import { createWriteStream } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { deliveryHosts, resolveCdnUrl } from '../../../bridge/records/cloudService';
import { networkError, QuillaryApiError } from '../errors';
import type { ServiceConnection } from './connection';

const longestDownloadBytes = 200 * 1024 * 1024;

/** The service names what is to be fetched; it must be a file of its own. */
export function isAllowedCdnUrl(url: string, cdnUrl: string): boolean {
  if (!URL.canParse(url) || !URL.canParse(cdnUrl)) return false;
  const { origin, protocol, hostname } = new URL(url);
  return (
    origin === new URL(cdnUrl).origin ||
    (protocol === 'https:' && deliveryHosts.includes(hostname.toLowerCase()))
  );
}

/** A name that stays in its folder, whatever was asked for. */
export function narrationFileName(fileName: string): string {
  const name = basename(fileName.replaceAll('\\', '/'));
  const safe = name
    .slice(0, name.length - extname(name).length)
    .replace(/[^\w-]/g, '_')
    .slice(0, 80);
  return `${/[a-z\d]/i.test(safe) ? safe : 'voiceover'}.mp3`;
}

async function* readWhole(body: ReadableStream<Uint8Array>, tooLarge: string) {
  let size = 0;
  try {
    for await (const chunk of body as unknown as AsyncIterable<Uint8Array>) {
      size += chunk.length;
      if (size > longestDownloadBytes) throw new QuillaryApiError(413, 'VALIDATION', tooLarge);
      yield chunk;
    }
  } catch (error) {
    throw error instanceof QuillaryApiError ? error : networkError('Download failed', error);
  }
}

const fileKinds = {
  export: {
    elsewhere: 'Unexpected export location.',
    failed: 'Export download failed.',
    tooLarge: 'The exported file is too large.',
  },
  audio: {
    elsewhere: 'Unexpected audio location.',
    failed: 'Audio download failed.',
    tooLarge: 'The voiceover file is too large.',
  },
};

export function createDownloads({ endpoints: { cdnUrl }, fetch }: ServiceConnection) {
  /** The file's content, which fails once it becomes too large. */
  async function open(pathOrUrl: string, kind: keyof typeof fileKinds) {
    const { elsewhere, failed, tooLarge } = fileKinds[kind];
    const url = resolveCdnUrl(pathOrUrl, cdnUrl);
    if (!isAllowedCdnUrl(url, cdnUrl)) throw new QuillaryApiError(400, 'VALIDATION', elsewhere);
    const response = await fetch(url).catch((error) => {
      throw networkError('Download failed', error);
    });
    if (!response.ok || !response.body) {
      await response.body?.cancel();
      throw new QuillaryApiError(response.status, 'UPSTREAM_FAILURE', failed);
    }
    if (Number(response.headers.get('content-length')) > longestDownloadBytes) {
      await response.body.cancel();
      throw new QuillaryApiError(413, 'VALIDATION', tooLarge);
    }
    return readWhole(response.body, tooLarge);
  }

  return {
    async fetchExport(url: string): Promise<Uint8Array> {
      const chunks: Uint8Array[] = [];
      for await (const chunk of await open(url, 'export')) chunks.push(chunk);
      return Buffer.concat(chunks);
    },
    /** Answers the path of the saved file, which is there only when it is whole. */
    async downloadAudio(url: string, folder: string, fileName: string): Promise<string> {
      await mkdir(folder, { recursive: true });
      const target = join(folder, narrationFileName(fileName));
      const partial = `${target}.part`;
      const content = await open(url, 'audio');
      try {
        await pipeline(content, createWriteStream(partial));
        await rename(partial, target);
      } catch (error) {
        await rm(partial, { force: true });
        throw error;
      }
      return target;
    },
  };
}
