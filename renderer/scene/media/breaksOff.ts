import { matroskaIds, readMatroskaElement } from '../../../bridge/matroska';

/** The two headers that a Matroska file begins with are never longer, nor is that of a box in an MP4 file. */
const HEADER_BYTES = 200;
const MIN_BOX_BYTES = 8;

async function readHeader(url: string, at: number) {
  const range = `bytes=${at}-${at + HEADER_BYTES - 1}`;
  const response = await fetch(url, { headers: { Range: range }, cache: 'no-store' });
  const fileSize = Number(response.headers.get('Content-Range')?.split('/')[1]);
  return { fileSize, bytes: new Uint8Array(await response.arrayBuffer()) };
}

/** The boxes of an MP4 file follow each other, and each tells its size at first. */
function readBox({ buffer }: Uint8Array<ArrayBuffer>) {
  const header = new DataView(buffer);
  const size = header.getUint32(0);
  const type = new TextDecoder().decode(buffer.slice(4, 8));
  return { type, size: size === 1 ? Number(header.getBigUint64(8)) : size };
}

/**
 * Whether the end of a Matroska or MP4 file is missing, for example because it was copied only in part. Once
 * such a file is complete, it says at its start how long it is, or how long its pictures are.
 */
export async function breaksOff(url: string): Promise<boolean> {
  const { bytes, fileSize } = await readHeader(url, 0);
  const header = readMatroskaElement(bytes, 0);
  const segment = header && readMatroskaElement(bytes, header.end);
  if (segment?.id === matroskaIds.segment) {
    return Number.isFinite(segment.end) && segment.end > fileSize;
  }
  let box = readBox(bytes);
  if (box.type !== 'ftyp') return false;
  let end = box.size;
  while (box.type !== 'mdat' && box.size >= MIN_BOX_BYTES && end < fileSize) {
    box = readBox((await readHeader(url, end)).bytes);
    end += box.size;
  }
  return end > fileSize;
}
