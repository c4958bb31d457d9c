import { openPlainFile } from './plainFile';

/** Where a format's mark stands, and what it is. */
type Mark = [offset: number, text: string];

const marks: Mark[] = [
  // Films and sounds: MP4 and MOV in their variants, WebM and MKV, AVI, WAV, Ogg, FLAC, MP3.
  ...['ftyp', 'moov', 'mdat', 'wide', 'free', 'skip', 'pnot'].map((box): Mark => [4, box]),
  [0, '\x1a\x45\xdf\xa3'],
  [8, 'AVI '],
  // Flash and Windows videos can't be played, and the user is told so.
  [0, 'FLV\x01'],
  [0, '\x30\x26\xb2\x75'],
  [8, 'WAVE'],
  [0, 'OggS'],
  [0, 'fLaC'],
  [0, 'ID3'],
  // Pictures: PNG, JPEG, GIF, WebP.
  [0, '\x89PNG'],
  [0, '\xff\xd8\xff'],
  [0, 'GIF8'],
  [8, 'WEBP'],
];

/** Some players put silence or a picture before the first sound. */
const searchedBytes = 2 ** 16;

const bitRates = {
  1: [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320],
  2: [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
};
const sampleRates = [44_100, 48_000, 32_000];

/** The length of the MP3 or AAC frame that begins here; 0 when none does. */
function soundFrameLength(bytes: Buffer, at: number): number {
  if (at + 6 > bytes.length || bytes[at] !== 0xff) return 0;
  const [second, third] = [bytes[at + 1]!, bytes[at + 2]!];
  if ((second & 0xf6) === 0xf0) return (bytes.readUInt32BE(at + 2) >> 5) & 0x1fff;
  const isLayer3 = (second & 0xe6) === 0xe2;
  const version = (second >> 3) & 3;
  const bitRate = bitRates[version === 3 ? 1 : 2][third >> 4] ?? 0;
  const sampleRate = (sampleRates[(third >> 2) & 3] ?? 0) / (version === 3 ? 1 : version || 4);
  if (!isLayer3 || version === 1 || !bitRate || !sampleRate) return 0;
  const padding = (third >> 1) & 1;
  return Math.floor(((version === 3 ? 144 : 72) * 1000 * bitRate) / sampleRate) + padding;
}

/** One frame may be a coincidence, two in a row are not. */
function hasSoundFrames(bytes: Buffer): boolean {
  for (let at = bytes.indexOf(0xff); at !== -1; at = bytes.indexOf(0xff, at + 1)) {
    const length = soundFrameLength(bytes, at);
    if (length > 0 && soundFrameLength(bytes, at + length) > 0) return true;
  }
  return false;
}

/** Broadcasts consist of packets of this length, which all begin with the same byte. */
const isBroadcast = (bytes: Buffer) =>
  [0, 1, 2, 3, 4].every((packet) => bytes[188 * packet] === 0x47);

function isMediaContent(bytes: Buffer): boolean {
  const hasMark = marks.some(
    ([offset, text]) => bytes.toString('latin1', offset, offset + text.length) === text,
  );
  return (
    hasMark ||
    isBroadcast(bytes) ||
    /^\s*(<\?xml[^<]*)?<svg/.test(bytes.toString('latin1', 0, 1000)) ||
    hasSoundFrames(bytes)
  );
}

/** Whether a regular file is a film, a sound or a picture, whatever its name says. */
export async function isMediaFile(path: string): Promise<boolean> {
  const file = await openPlainFile(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(searchedBytes), 0, searchedBytes, 0);
    return bytesRead === 0 || isMediaContent(buffer.subarray(0, bytesRead));
  } finally {
    await file.close();
  }
}
