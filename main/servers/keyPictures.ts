import type { Stats } from 'node:fs';
import type { FileHandle } from 'node:fs/promises';
import { Transform } from 'node:stream';
import { openPlainFile } from '../ground/plainFile';
import type { ByteRange } from './answerRange';

/** What is sent instead of the bytes that the file has there. */
interface Correction {
  start: number;
  bytes: Buffer;
}

/** The lists of a film of ten hours are shorter. */
const longestListsBytes = 64 * 2 ** 20;
/** More of them has only what was recorded as a stream, and begins with its lists. */
const mostBoxes = 16;
/** A camera writes its name and settings before the picture. */
const prefaceBytes = 4096;

async function read(file: FileHandle, start: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, start);
  return buffer.subarray(0, bytesRead);
}

/** An MP4 file consists of boxes, and most of them of others. */
function readHead(bytes: Buffer) {
  const isLong = bytes.readUInt32BE(0) === 1;
  const length = isLong ? Number(bytes.readBigUInt64BE(8)) : bytes.readUInt32BE(0);
  return { type: bytes.toString('latin1', 4, 8), headLength: isLong ? 16 : 8, length };
}

/** The box with the lists of all pictures, and where it lies. */
async function readLists(file: FileHandle): Promise<Correction | null> {
  for (let start = 0, count = 0; count < mostBoxes; count++) {
    const { type, length } = readHead(await read(file, start, 16));
    if (type === 'moov' && length < longestListsBytes) {
      return { start, bytes: await read(file, start, length) };
    }
    if (length < 8) return null;
    start += length;
  }
  return null;
}

function findBoxes(box: Buffer, type: string): Buffer[] {
  const found: Buffer[] = [];
  for (let at = readHead(box).headLength; at + 16 <= box.length; ) {
    const head = readHead(box.subarray(at));
    if (head.length < 8) break;
    if (head.type === type) found.push(box.subarray(at, at + head.length));
    at += head.length;
  }
  return found;
}

/** Of a list, behind its head and version. */
const numberAt = (list: Buffer, index: number) => list.readUInt32BE(12 + 4 * index);

/** Where the pictures with these numbers lie, which grow. */
function* locatePictures(table: Buffer, numbers: readonly number[]) {
  const [sizes, runs, chunks, longChunks] = ['stsz', 'stsc', 'stco', 'co64'].map(
    (type) => findBoxes(table, type)[0]!,
  );
  let [picture, run, found] = [1, 0, 0];
  for (let chunk = 1; found < numbers.length; chunk++) {
    const isNextRun = run + 1 < numberAt(runs!, 0) && numberAt(runs!, 4 + 3 * run) === chunk;
    if (isNextRun) run++;
    let at = chunks ? numberAt(chunks, chunk) : Number(longChunks!.readBigUInt64BE(8 + 8 * chunk));
    for (let left = numberAt(runs!, 2 + 3 * run); left > 0; left--, picture++) {
      if (picture === numbers[found]) {
        yield at;
        found++;
      }
      at += numberAt(sizes!, 1 + picture);
    }
  }
}

/** Whether a picture needs none of those before it. */
async function isReal(file: FileHandle, position: number): Promise<boolean> {
  const bytes = await read(file, position, prefaceBytes);
  for (let at = 0; at + 5 <= bytes.length; at += 4 + bytes.readUInt32BE(at)) {
    const kind = bytes[at + 4]! & 0x1f;
    if (kind >= 1 && kind <= 5) return kind === 5;
  }
  return true;
}

/** Only H.264 has key pictures that later ones look past, at what came before. */
function isH264(table: Buffer): boolean {
  const [kinds] = findBoxes(table, 'stsd');
  const setup = kinds?.indexOf('avcC') ?? -1;
  // How many bytes tell the length of each unit, less one.
  return setup !== -1 && (kinds![setup + 8]! & 3) === 3;
}

async function findCorrection(file: FileHandle): Promise<Correction | null> {
  const lists = await readLists(file);
  if (!lists) return null;
  let tables = findBoxes(lists.bytes, 'trak');
  for (const type of ['mdia', 'minf', 'stbl']) {
    tables = tables.flatMap((box) => findBoxes(box, type));
  }
  const table = tables.find(isH264);
  const [keys] = table ? findBoxes(table, 'stss') : [];
  if (!table || !keys) return null;

  const listed = Array.from({ length: numberAt(keys, 0) }, (_, index) => numberAt(keys, 1 + index));
  // A film has to begin somewhere.
  const real = listed.slice(0, 1);
  let place = 0;
  for (const position of locatePictures(table, listed)) {
    if (place > 0 && (await isReal(file, position))) real.push(listed[place]!);
    place++;
  }
  const bytes = Buffer.alloc(4 + 4 * real.length);
  for (const [index, number] of [real.length, ...real].entries()) {
    bytes.writeUInt32BE(number, 4 * index);
  }
  return { start: lists.start + keys.byteOffset - lists.bytes.byteOffset + 12, bytes };
}

/**
 * Some encoders also list pictures as key pictures behind which others still name earlier ones, and
 * browsers give up when they start there. This sends the list of an MP4 file without them.
 */
export interface KeyPictures {
  /** What a part of the film has to go through; null where nothing changes. */
  correct(path: string, status: Stats, range: ByteRange): Promise<Transform | null>;
}

export function createKeyPictures(): KeyPictures {
  const corrections = new Map<string, Promise<Correction | null>>();

  async function find(path: string): Promise<Correction | null> {
    const file = await openPlainFile(path);
    // What isn't understood is sent as it is.
    return findCorrection(file)
      .catch(() => null)
      .finally(() => file.close());
  }

  return {
    async correct(path, { size, mtimeMs }, { start, end }) {
      const key = [size, mtimeMs, path].join();
      const finding = corrections.get(key) ?? find(path);
      corrections.set(key, finding);
      const correction = await finding;
      if (!correction) return null;
      const { start: from, bytes } = correction;
      if (from > end || from + bytes.length <= start) return null;
      let at = start;
      return new Transform({
        transform(piece: Buffer, _, done) {
          const first = Math.max(at, from);
          const last = Math.min(at + piece.length, from + bytes.length);
          if (first < last) bytes.copy(piece, first - at, first - from, last - from);
          at += piece.length;
          done(null, piece);
        },
      });
    },
  };
}
