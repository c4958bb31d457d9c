import { appendFile, mkdir, rename, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { errorMessage } from '../../bridge/errorMessage';

export interface NetworkLogEntry {
  /** What happened. */
  kind: string;
  method?: string;
  /** Without its query. */
  url?: string;
  status?: number | string;
  ms?: number;
  detail?: string;
}

/** The way every request of the service's client takes. */
export type Fetch = (url: string, options?: RequestInit) => Promise<Response>;

const rotateAtBytes = 2 * 1024 * 1024;
const detailLength = 300;
const startLength = 10_000;

/** Queries hold signatures, and an address may hold a password. */
export function sanitizeLogUrl(address: string): string {
  if (!URL.canParse(address)) return address.split('?')[0]!;
  const { host, pathname } = new URL(address);
  return host + pathname;
}

/** What a server or the system says of a failure may repeat what it was sent. */
function withoutSecrets(text: string): string {
  return text
    .replace(/\b(\w+:\/\/[^\s?#"'<>]+)[?#][^\s"'<>]*/g, '$1')
    .replace(/\beyJ[\w-]+\.[\w-]+(\.[\w-]*)?/g, '[token]');
}

/** The first words of a reply, which the caller still reads whole. */
async function readStart(response: Response): Promise<string> {
  const reader = response.clone().body?.getReader();
  const decoder = new TextDecoder();
  let text = '';
  try {
    while (reader && text.length < startLength) {
      const { done, value } = await reader.read();
      if (done) return text;
      text += decoder.decode(value, { stream: true });
    }
    // It settles only when the caller is done as well.
    reader?.cancel().catch(() => undefined);
  } catch {
    // The caller meets the same failure.
  }
  return text;
}

function formatEntry({ kind, method, url, status, ms, detail }: NetworkLogEntry): string {
  return [
    new Date().toISOString(),
    kind,
    method,
    url,
    status,
    ms === undefined ? undefined : `${Math.round(ms)}ms`,
    detail && withoutSecrets(detail).replace(/\s+/g, ' ').slice(0, detailLength),
  ]
    .filter((field) => field !== undefined && field !== '')
    .join(' ');
}

/** Tells what the service was asked for and how it went; it holds nothing that opens an account. */
export class NetworkLog {
  readonly filePath: string;
  #writing: Promise<void> = Promise.resolve();

  constructor(filePath: string) {
    this.filePath = filePath;
  }

  static inDirectory(userDataFolder: string): NetworkLog {
    return new NetworkLog(join(userDataFolder, 'logs', 'quillary-network.log'));
  }

  write(entry: NetworkLogEntry): void {
    const line = formatEntry(entry);
    console.log(`[quillary-net] ${line}`);
    // A log that can't be written must not make a request fail.
    this.#writing = this.#writing.then(() => this.#append(line)).catch(() => undefined);
  }

  /** Settles once everything written so far is on the disk. */
  flushed(): Promise<void> {
    return this.#writing;
  }

  wrapFetch(fetch: Fetch): Fetch {
    return async (url, options) => {
      const startedAt = performance.now();
      const write = (status: number | string, detail?: string) =>
        this.write({
          kind: 'http',
          method: options?.method ?? 'GET',
          url: sanitizeLogUrl(url),
          status,
          ms: performance.now() - startedAt,
          detail,
        });
      let response: Response;
      try {
        response = await fetch(url, options);
      } catch (error) {
        write('ERR', errorMessage(error));
        throw error;
      }
      // Such a reply may repeat the query, and that of a refresh holds a token.
      const isExplained = !response.ok && !/graphql/i.test(url);
      write(response.status, isExplained ? await readStart(response) : undefined);
      return response;
    };
  }

  async #append(line: string): Promise<void> {
    await mkdir(dirname(this.filePath), { recursive: true });
    const size = await stat(this.filePath).then(
      (status) => status.size,
      () => 0,
    );
    if (size > rotateAtBytes) {
      await rename(this.filePath, `${this.filePath}.1`).catch(() => undefined);
    }
    await appendFile(this.filePath, `${line}\n`);
  }
}
