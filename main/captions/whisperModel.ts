/*
 * Fetches a speech model over HTTPS and puts it into place only after it has passed its checks.
 * The data goes from the last redirect's answer through a counter into a temporary file, whose
 * first bytes and, where known, hash are then compared before it is renamed. Connection failures
 * get words for the user, while cancels and disk errors pass unchanged so that callers can still
 * recognise them.
 */
import { createHash } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, open, rename, statfs } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import https from 'node:https';
import { dirname } from 'node:path';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { deleteFile } from '../ground/deleteFile';
import { type DesktopText, say } from '../texts/say';

const idleLimitMs = 30_000;
const maxRedirects = 5;
const notModel = () => new Error(say('What was downloaded is not a speech model.'));
const brokenOff = () => say('The connection broke off before the speech model was complete.');

/** By the codes of Node.js. A computer without a network knows no addresses, or no way to them. */
const connectionFailures: [codes: RegExp, text: DesktopText][] = [
  [
    /^(ENOTFOUND|EAI_AGAIN|ENETDOWN|ENETUNREACH)$/,
    'There is no internet connection. Check it, then try again.',
  ],
  // Also where a network listens in, or answers for the server without speaking its language.
  [
    /CERT|SELF_SIGNED|SIGNATURE|^(EPROTO$|ERR_SSL|ERR_TLS)/,
    'The connection to the speech model isn’t secure. Check this computer’s date, or try another network.',
  ],
];

const unreachable =
  'The server with the speech model can’t be reached. Try again later, or in another network.';

/** Errors without a code are the program's own, and have their words. */
function explainConnectionFailure(error: NodeJS.ErrnoException): Error {
  const { code, name } = error;
  if (!code || name === 'AbortError') return error;
  // The first pattern that fits wins. `CERT_HAS_EXPIRED` gets the text about security;
  // `ECONNREFUSED` fits none and gets `unreachable`.
  const [, text] = connectionFailures.find(([codes]) => codes.test(code)) ?? [];
  return new Error(say(text ?? unreachable), { cause: error });
}

/** What Node.js does with a file that is being written. */
const fileCalls = ['open', 'write', 'fsync', 'close'];

function explainBrokenDownload(error: NodeJS.ErrnoException): Error {
  // `ECONNRESET` from a `read` is the network's and becomes "broke off", but `ENOSPC` from a
  // `write` keeps its code.
  const isOfDisk = fileCalls.includes(error.syscall ?? '');
  if (!error.code || error.name === 'AbortError' || isOfDisk) return error;
  return new Error(brokenOff(), { cause: error });
}

/** What a model is known by before it comes. */
interface ExpectedModel {
  sha1: string;
  /** More than this is never written to the disk. */
  largestBytes: number;
}

export interface DownloadOptions {
  /** Missing for a model of the user's own. */
  expected?: ExpectedModel;
  signal: AbortSignal;
  /** 0 to 100. */
  onProgress(percent: number): void;
  get?: typeof https.get;
}

function request(url: URL, { signal, get = https.get }: DownloadOptions): Promise<IncomingMessage> {
  // Every redirect comes through here as well, so one that leads to plain HTTP is refused too.
  if (url.protocol !== 'https:') throw new Error('The speech model is only taken over HTTPS.');
  return new Promise((resolve, reject) => {
    let answer: IncomingMessage | undefined;
    const sent = get(url, { signal }, (response) => {
      answer = response;
      resolve(response);
    });
    sent.once('error', (error) => reject(explainConnectionFailure(error)));
    // Counts 30 seconds of silence on the connection, not the whole download. Once the answer has
    // begun, the promise is settled, so the response is destroyed instead and the error comes out
    // of the pipeline.
    sent.setTimeout(idleLimitMs, () =>
      (answer ?? sent).destroy(new Error(say('Whisper model download timed out.'))),
    );
  });
}

async function followRedirects(address: string, options: DownloadOptions) {
  let url = new URL(address);
  // Five redirects are followed, which makes up to six requests.
  for (let redirects = 0; redirects <= maxRedirects; redirects++) {
    const response = await request(url, options);
    const { statusCode: status = 0, headers } = response;
    if (status >= 200 && status < 300) return response;
    // An unread body would hold on to the connection, so it is read and thrown away.
    response.resume();
    if (status < 300 || status >= 400 || !headers.location) {
      throw new Error(
        say('Whisper model download failed with status {{status}}.', {
          status: `${status}`,
        }),
      );
    }
    // A location may be relative, so it is resolved against the address that sent it.
    url = new URL(headers.location, url);
  }
  throw new Error('Too many redirects while downloading Whisper model.');
}

async function downloadWithRedirects(
  address: string,
  path: string,
  options: DownloadOptions,
): Promise<void> {
  const response = await followRedirects(address, options);
  // 0 means that the length isn't known: the disk check then passes and no percentages are told on
  // the way.
  const expected = Number.parseInt(response.headers['content-length'] ?? '', 10) || 0;
  // Without a length or chunks, a connection that breaks off would look like the end of the file.
  const tellsItsEnd = expected > 0 || /chunked/i.test(response.headers['transfer-encoding'] ?? '');
  if (!tellsItsEnd) {
    response.destroy();
    throw new Error('The server doesn’t tell where the speech model ends.');
  }
  // Free blocks times their size: 1,000,000 blocks of 4,096 bytes hold 4,096,000,000 bytes. The
  // folder is asked because the file doesn't exist yet.
  const { bavail, bsize } = await statfs(dirname(path));
  if (expected > bavail * bsize) {
    response.destroy();
    throw new Error('ENOSPC: the speech model doesn’t fit on the disk');
  }
  const largestBytes = options.expected?.largestBytes ?? Number.POSITIVE_INFINITY;
  let received = 0;
  const count = new Transform({
    transform(piece: Buffer, _, done) {
      const percentAt = (bytes: number) => Math.min(100, Math.round((bytes * 100) / expected));
      const percent = percentAt(received + piece.length);
      // Told only when the rounded number changes. Of 1,000 bytes, going from 500 to 504 stays at
      // 50 and says nothing; 510 tells 51.
      if (expected > 0 && percent !== percentAt(received)) options.onProgress(percent);
      received += piece.length;
      // Checked before the piece is passed on, so the one that crosses the limit isn't written.
      if (received > largestBytes) done(notModel());
      else done(null, piece);
    },
  });
  // `flush` has the data forced to the disk before the file closes, and so before it takes the
  // model's name.
  const file = createWriteStream(path, { flush: true });
  await pipeline(response, count, file, { signal: options.signal }).catch((error) => {
    throw explainBrokenDownload(error);
  });
  if (received < expected) throw new Error(brokenOff());
  // For an answer in chunks without a length, this is the only report.
  options.onProgress(100);
}

/**
 * Checked because a network that wants a login also answers with status 200, but with a page of its
 * own.
 */
async function assertIsModel(path: string): Promise<void> {
  const file = await open(path);
  try {
    // A file shorter than four bytes leaves zeros in the buffer and is refused like any other
    // wrong start.
    const { buffer } = await file.read(Buffer.alloc(4), 0, 4, 0);
    if (buffer.toString('latin1') !== 'lmgg') {
      throw notModel();
    }
  } finally {
    await file.close();
  }
}

async function assertIsExpected(path: string, sha1: string, signal: AbortSignal): Promise<void> {
  const hash = createHash('sha1');
  // Read back from the disk piece by piece, so the model never has to fit into memory, and a
  // cancel still works here.
  for await (const piece of createReadStream(path, { signal })) hash.update(piece);
  if (hash.digest('hex') !== sha1) throw notModel();
}

/** Puts the model into place once all of it is there. */
export async function fetchWhisperModel(
  address: string,
  modelPath: string,
  options: DownloadOptions,
): Promise<void> {
  // In the same folder as the model, so that the renaming stays within one file system and no
  // half-written model ever bears the final name.
  const temporaryPath = `${modelPath}.download`;
  await mkdir(dirname(modelPath), { recursive: true });
  try {
    await deleteFile(temporaryPath);
    await downloadWithRedirects(address, temporaryPath, options);
    await assertIsModel(temporaryPath);
    if (options.expected) {
      await assertIsExpected(temporaryPath, options.expected.sha1, options.signal);
    }
    await rename(temporaryPath, modelPath);
  } catch (error) {
    // A failure to clean up is swallowed, so that the caller gets the error that stopped the
    // download.
    await deleteFile(temporaryPath).catch(() => {});
    throw error;
  }
}
