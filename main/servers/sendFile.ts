import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { hasErrorCode } from '../ground/hasErrorCode';
import { openPlainFile } from '../ground/plainFile';
import type { ByteRange } from './answerRange';

/** Sends a part of a file piece by piece, as fast as it is read; `changes` are what the pieces go through. */
export async function sendFile(
  { method }: Pick<IncomingMessage, 'method'>,
  response: ServerResponse,
  path: string,
  { start, end }: ByteRange,
  ...changes: Transform[]
): Promise<void> {
  if (method === 'HEAD' || end < start) {
    response.end();
    return;
  }
  const file = await openPlainFile(path);
  // Also closes the file when a player drops the answer half-way, as it does at every seek.
  const stream = file.createReadStream({ start, end });
  try {
    await pipeline([stream, ...changes, response]);
  } catch (error) {
    if (!hasErrorCode(error, 'ERR_STREAM_PREMATURE_CLOSE')) throw error;
  }
}
