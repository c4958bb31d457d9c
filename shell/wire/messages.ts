import { packValue, unpackValue } from './values';

/** What a page says to the main process. */
export type PageMessage =
  | { kind: 'request'; id: number; channel: string; args: unknown[] }
  | { kind: 'post'; channel: string; args: unknown[] };

/** What the main process says to a page. */
export type MainMessage =
  | { kind: 'reply'; id: number; value: unknown }
  | { kind: 'failure'; id: number; error: { name: string; message: string } }
  | { kind: 'event'; channel: string; payload: unknown[] };

/** The same, for a page that waits: the answer of a synchronous call. */
export type SyncAnswer = Extract<MainMessage, { kind: 'reply' | 'failure' }>;

/**
 * A message as bytes: whole length (float64), length of the text (uint32), whether the text has
 * marks (uint8), the text, the byte arrays.
 */
const headerLength = 13;

/** Large messages travel in parts, so that neither end needs one buffer for all of it. */
export const frameLength = 16 * 2 ** 20;

const encoder = new TextEncoder();
const decoder = new TextDecoder();

function encodeParts(message: unknown): Uint8Array[] {
  const { text, bytes, hasMarks } = packValue(message);
  const encodedText = encoder.encode(text);
  const header = new DataView(new ArrayBuffer(headerLength));
  const length = bytes.reduce((sum, part) => sum + part.length, headerLength + encodedText.length);
  header.setFloat64(0, length);
  header.setUint32(8, encodedText.length);
  header.setUint8(12, hasMarks ? 1 : 0);
  return [new Uint8Array(header.buffer), encodedText, ...bytes];
}

function joinParts(parts: Uint8Array[], length: number): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(length);
  let offset = 0;
  for (const part of parts) {
    joined.set(part, offset);
    offset += part.length;
  }
  return joined;
}

/** The message in frames of at most `maxLength` bytes; each is made when it is asked for. */
export function* encodeFrames(
  message: unknown,
  maxLength = frameLength,
): Generator<Uint8Array<ArrayBuffer>> {
  let frame: Uint8Array[] = [];
  let room = maxLength;
  for (let part of encodeParts(message)) {
    while (part.length > 0) {
      const piece = part.subarray(0, room);
      frame.push(piece);
      room -= piece.length;
      part = part.subarray(piece.length);
      if (room > 0) continue;
      yield joinParts(frame, maxLength);
      frame = [];
      room = maxLength;
    }
  }
  if (frame.length > 0) yield joinParts(frame, maxLength - room);
}

export function encodeMessage(message: unknown): Uint8Array<ArrayBuffer> {
  const parts = encodeParts(message);
  return joinParts(
    parts,
    parts.reduce((sum, part) => sum + part.length, 0),
  );
}

/**
 * The same as text, for the answer of a blocking call, which can't be anything else: the browser
 * decodes it in one go. Byte arrays, which hardly any answer has, follow as numbers on a second line.
 */
export function encodeTextMessage(message: unknown): string {
  const { text, bytes, hasMarks } = packValue(message);
  const numbers = bytes.flatMap((part) => [...part]);
  return `${hasMarks ? 1 : 0}${text}\n${numbers}`;
}

export function decodeTextMessage(message: string): unknown {
  const [line = '', numbers] = message.split('\n');
  const bytes = Uint8Array.from(numbers ? numbers.split(',') : [], Number);
  return unpackValue(line.slice(1), bytes, line.startsWith('1'));
}

function readLength(frame: Uint8Array): number {
  if (frame.length < headerLength) throw new RangeError('A message ends within its header');
  return new DataView(frame.buffer, frame.byteOffset).getFloat64(0);
}

export function decodeMessage(message: Uint8Array): unknown {
  if (readLength(message) !== message.length) throw new RangeError('A message is cut off');
  const header = new DataView(message.buffer, message.byteOffset);
  const textEnd = headerLength + header.getUint32(8);
  const text = decoder.decode(message.subarray(headerLength, textEnd));
  return unpackValue(text, message.subarray(textEnd), header.getUint8(12) === 1);
}

/** Puts frames together again; answers the message when its last frame has come. */
export function createFrameReader(maxLength: number): (frame: Uint8Array) => unknown | undefined {
  let pending: { message: Uint8Array; filled: number } | null = null;
  return (frame) => {
    if (!pending) {
      const length = readLength(frame);
      if (length === frame.length) return decodeMessage(frame);
      if (!(length > frame.length && length <= maxLength)) {
        throw new RangeError(`A message of ${length} bytes can't be taken`);
      }
      pending = { message: new Uint8Array(length), filled: 0 };
    }
    const { message, filled } = pending;
    message.set(frame, filled);
    pending.filled += frame.length;
    if (pending.filled < message.length) return undefined;
    pending = null;
    return decodeMessage(message);
  };
}
