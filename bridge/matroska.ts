/** The elements of Matroska files, which WebM files are too, that recordings are made of. */
export const matroskaIds = {
  header: 0x1a45dfa3,
  docType: 0x4282,
  docTypeVersion: 0x4287,
  docTypeReadVersion: 0x4285,
  segment: 0x18538067,
  seekHead: 0x114d9b74,
  seek: 0x4dbb,
  seekId: 0x53ab,
  seekPosition: 0x53ac,
  info: 0x1549a966,
  timestampScale: 0x2ad7b1,
  muxingApp: 0x4d80,
  writingApp: 0x5741,
  duration: 0x4489,
  tracks: 0x1654ae6b,
  trackEntry: 0xae,
  trackNumber: 0xd7,
  trackUid: 0x73c5,
  trackType: 0x83,
  codecId: 0x86,
  codecPrivate: 0x63a2,
  codecDelay: 0x56aa,
  seekPreRoll: 0x56bb,
  video: 0xe0,
  pixelWidth: 0xb0,
  pixelHeight: 0xba,
  colour: 0x55b0,
  matrixCoefficients: 0x55b1,
  range: 0x55b9,
  transferCharacteristics: 0x55ba,
  primaries: 0x55bb,
  audio: 0xe1,
  samplingFrequency: 0xb5,
  channels: 0x9f,
  cluster: 0x1f43b675,
  timestamp: 0xe7,
  simpleBlock: 0xa3,
  blockGroup: 0xa0,
  cues: 0x1c53bb6b,
  cuePoint: 0xbb,
  cueTime: 0xb3,
  cueTrackPositions: 0xb7,
  cueTrack: 0xf7,
  cueClusterPosition: 0xf1,
  void: 0xec,
};

/** How many bytes tell an element's size where it isn't known yet. */
export const LONG_SIZE = 8;
export const VIDEO_TRACK = 1;
export const KEY_FRAME_FLAG = 0x80;

export interface MatroskaElement {
  id: number;
  /** Where its content begins and ends in the bytes that it was read from, or would lie behind them. */
  start: number;
  /** Endless where the writer has left it open. */
  end: number;
}

/** A whole number, with the highest byte first. */
export function readMatroskaNumber(bytes: Uint8Array): number {
  return bytes.reduce((value, byte) => value * 256 + byte, 0);
}

/** The first byte's leading zeros tell how many bytes follow it. */
const numberLength = (firstByte = 0) => Math.clz32(firstByte) - 23;

/** Null where the bytes end before its content begins. */
export function readMatroskaElement(bytes: Uint8Array, at: number): MatroskaElement | null {
  const sizeAt = at + numberLength(bytes[at]);
  const start = sizeAt + numberLength(bytes[sizeAt]);
  if (start > bytes.length) return null;
  const size = Uint8Array.from(bytes.subarray(sizeAt, start));
  const marker = 2 ** (8 - size.length);
  size[0]! -= marker;
  const isOpen = size[0] === marker - 1 && size.subarray(1).every((byte) => byte === 255);
  return {
    id: readMatroskaNumber(bytes.subarray(at, sizeAt)),
    start,
    end: isOpen ? Number.POSITIVE_INFINITY : start + readMatroskaNumber(size),
  };
}

/** One after the other; the last one may reach beyond the bytes. */
export function* readMatroskaElements(
  bytes: Uint8Array,
  { start, end }: Pick<MatroskaElement, 'start' | 'end'> = { start: 0, end: bytes.length },
): Generator<MatroskaElement> {
  for (let at = start; at < end; ) {
    const element = readMatroskaElement(bytes, at);
    if (!element) return;
    yield element;
    at = element.end;
  }
}

/** A whole number of 8 bytes at most, with the highest byte first. */
export function numberBytes(value: number, length: number): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(8);
  new DataView(bytes.buffer).setBigUint64(0, BigInt(value));
  return bytes.subarray(8 - length);
}

export function sizeBytes(size: number, length = LONG_SIZE): Uint8Array<ArrayBuffer> {
  const bytes = numberBytes(size, length);
  bytes[0]! |= 2 ** (8 - length);
  return bytes;
}

export function idBytes(id: number): Uint8Array<ArrayBuffer> {
  return numberBytes(id, Math.ceil((32 - Math.clz32(id)) / 8));
}

export function joinBytes(...parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let position = 0;
  for (const part of parts) {
    joined.set(part, position);
    position += part.length;
  }
  return joined;
}

export function matroskaElement(id: number, ...content: Uint8Array[]): Uint8Array<ArrayBuffer> {
  const size = content.reduce((length, part) => length + part.length, 0);
  return joinBytes(idBytes(id), sizeBytes(size), ...content);
}
