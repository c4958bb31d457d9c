/*
 * Streams a file as the body of one PUT request and turns a status outside 200 to 299 into an
 * error. The exported function owns the request and its deadline, and `sendFile` feeds the file
 * through a byte counter into that request. Each chunk renews the deadline, so a large file may
 * take as long as it needs while it keeps moving.
 */
import { type ClientRequest, request as requestHttp } from 'node:http';
import { request as requestHttps } from 'node:https';
import { text as readText } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { errorMessage } from '../../../bridge/errorMessage';
import { openPlainFile } from '../../ground/plainFile';
import { sayForService } from '../../texts/say';
import { QuillaryApiError } from '../errors';
import { createDeadline, type Deadline } from '../exchange';

/** A slow line holds back what it was given last for a while. */
const standstillLimitMs = 2 * 60_000;

interface PresignedUpload {
  /** It carries the permission, so that nothing else is sent with it. */
  url: string;
  filePath: string;
  contentType: string;
  /** Bytes. */
  size: number;
  signal: AbortSignal;
  onProgress(sentBytes: number): void;
}

/** Sends a file to where the service wants it, a piece at a time. */
export async function putPresignedUpload(upload: PresignedUpload): Promise<void> {
  const { url, contentType, size } = upload;
  // With the length given, Node sends the body as it is instead of in chunked encoding.
  const headers = { 'Content-Type': contentType, 'Content-Length': size };
  const deadline = createDeadline(standstillLimitMs, upload.signal);
  let answer: { status: number; text: string };
  try {
    const request = url.startsWith('http:') ? requestHttp : requestHttps;
    const sending = request(url, {
      method: 'PUT',
      headers,
      signal: deadline.signal,
    });
    try {
      answer = await sendFile(sending, upload, deadline);
    } finally {
      // Stops what is still being sent when the storage has answered early.
      sending.destroy();
    }
  } catch (error) {
    throw deadline.explain('Upload failed', error, errorMessage);
  } finally {
    deadline.end();
  }
  const { status, text } = answer;
  if (status < 200 || status > 299) {
    const message = `Upload failed (HTTP ${status}): ${text.slice(0, 200)}`;
    throw new QuillaryApiError(status, 'UPSTREAM_FAILURE', sayForService(message));
  }
}

/** Answers what the storage says, also when it says so before it has everything. */
async function sendFile(
  sending: ClientRequest,
  { filePath, onProgress }: PresignedUpload,
  deadline: Deadline,
): Promise<{ status: number; text: string }> {
  const file = await openPlainFile(filePath);
  let hasAnswer = false;
  const answered = new Promise<{ status: number; text: string }>((resolve, reject) => {
    sending.once('error', reject);
    sending.once('response', (response) => {
      // Set when the headers arrive, before the text is read, because the connection may break in
      // between.
      hasAnswer = true;
      readText(response).then(
        (text) => resolve({ status: response.statusCode ?? 0, text }),
        reject,
      );
    });
  });
  let sentBytes = 0;
  async function* countBytes(chunks: AsyncIterable<Buffer>) {
    for await (const chunk of chunks) {
      // The pipeline asks for a chunk only when the request can take more, so a stalled line ends
      // the renewals. The count is of bytes handed over, not of bytes confirmed.
      deadline.renew();
      sentBytes += chunk.length;
      onProgress(sentBytes);
      yield chunk;
    }
  }
  // Once there is an answer, a broken pipe only means that the rest wasn't wanted.
  const sent = pipeline(file.createReadStream(), countBytes, sending).catch((error) => {
    if (!hasAnswer) throw error;
  });
  // A failed sending ends the race at once, while a finished one still waits for the answer.
  return Promise.race([answered, sent.then(() => answered)]);
}
