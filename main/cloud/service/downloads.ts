/*
 * Downloads exported articles into memory and narrations into a file. Both go through `open`,
 * which checks the address, starts a deadline and hands the body to `readWhole`. The deadline must
 * be ended on every way out: `open` does so when it fails after starting it, and `readWhole` once
 * reading is over.
 */
import { open as openFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { deliveryHosts, resolveCdnUrl } from '../../../bridge/records/cloudService';
import { fillInPlace } from '../../ground/replaceFile';
import { say } from '../../texts/say';
import { QuillaryApiError } from '../errors';
import { createDeadline, type Deadline } from '../exchange';
import type { ServiceConnection } from './connection';

const longestDownloadBytes = 200 * 1024 * 1024;
/** A file may take as long as it needs, while something still arrives. */
const standstillLimitMs = 30_000;

/** The service names what is to be fetched; it must be a file of its own. */
export function isAllowedCdnUrl(url: string, cdnUrl: string): boolean {
  // The CDN must match in scheme, host and port, while a delivery host is accepted only over
  // HTTPS.
  if (!URL.canParse(url) || !URL.canParse(cdnUrl)) return false;
  const { origin, protocol, hostname } = new URL(url);
  return (
    origin === new URL(cdnUrl).origin ||
    (protocol === 'https:' && deliveryHosts.includes(hostname.toLowerCase()))
  );
}

/** A name that stays in its folder, whatever was asked for. */
export function narrationFileName(fileName: string): string {
  // `takes/My clip.wav` becomes `My_clip.mp3`. From `..` only underscores remain, so the name
  // falls back to `voiceover.mp3`.
  const name = basename(fileName.replaceAll('\\', '/'));
  const safe = name
    .slice(0, name.length - extname(name).length)
    .replace(/[^\w-]/g, '_')
    .slice(0, 80);
  return `${/[a-z\d]/i.test(safe) ? safe : 'voiceover'}.mp3`;
}

async function* readWhole(body: ReadableStream<Uint8Array>, deadline: Deadline, tooLarge: string) {
  let size = 0;
  try {
    for await (const chunk of body as unknown as AsyncIterable<Uint8Array>) {
      // Each chunk restarts the wait, so the limit applies to a pause and not to the whole
      // download.
      deadline.renew();
      size += chunk.length;
      if (size > longestDownloadBytes) throw new QuillaryApiError(413, 'VALIDATION', tooLarge);
      yield chunk;
    }
  } catch (error) {
    throw deadline.explain('Download failed', error);
  } finally {
    deadline.end();
  }
}

const fileKinds = {
  export: {
    elsewhere: 'Unexpected export location.',
    // Functions, so that the text is worded when a download needs it and not when the module
    // loads.
    failed: () => say('Export download failed.'),
    tooLarge: () => say('The exported file is too large.'),
  },
  audio: {
    elsewhere: 'Unexpected audio location.',
    failed: () => say('Audio download failed.'),
    tooLarge: () => say('The voiceover file is too large.'),
  },
};

export function createDownloads({ endpoints: { cdnUrl }, fetch }: ServiceConnection) {
  /** The file's content, which fails once it becomes too large. */
  async function open(pathOrUrl: string, kind: keyof typeof fileKinds) {
    const { elsewhere, failed, tooLarge } = fileKinds[kind];
    const url = resolveCdnUrl(pathOrUrl, cdnUrl);
    if (!isAllowedCdnUrl(url, cdnUrl)) throw new QuillaryApiError(400, 'VALIDATION', elsewhere);
    const deadline = createDeadline(standstillLimitMs);
    const response = await fetch(url, { signal: deadline.signal }).catch((error) => {
      deadline.end();
      throw deadline.explain('Download failed', error);
    });
    // Returns the error for the caller to throw, after cancelling the body that nobody will read.
    const refuse = async (status: number, code: string, message: string) => {
      deadline.end();
      await response.body?.cancel();
      return new QuillaryApiError(status, code, message);
    };
    if (!response.ok || !response.body) {
      throw await refuse(response.status, 'UPSTREAM_FAILURE', failed());
    }
    // A missing length counts as 0 and an unreadable one as NaN. Neither is above the limit, so
    // the count in `readWhole` decides.
    if (Number(response.headers.get('content-length')) > longestDownloadBytes) {
      throw await refuse(413, 'VALIDATION', tooLarge());
    }
    return readWhole(response.body, deadline, tooLarge());
  }

  return {
    async fetchExport(url: string): Promise<Uint8Array> {
      const chunks: Uint8Array[] = [];
      for await (const chunk of await open(url, 'export')) chunks.push(chunk);
      return Buffer.concat(chunks);
    },
    /** Answers the path of the saved file, which is there only when it is whole. */
    async downloadAudio(url: string, folder: string, fileName: string): Promise<string> {
      const target = join(folder, narrationFileName(fileName));
      await fillInPlace(target, async (partial) => {
        // The download is opened before the file, so a refused address or a failed response leaves
        // `partial` unopened here.
        const content = await open(url, 'audio');
        await pipeline(content, (await openFile(partial, 'w')).createWriteStream());
      });
      return target;
    },
  };
}
