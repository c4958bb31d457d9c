const FILE_HEADER = 9;
const TAG_HEADER = 11;
/** After the file's header and each tag, the length of what was before. */
const BACK_LENGTH = 4;
const VIDEO_TAG = 9;
const VIDEO_HEADER = 5;
const DECODER_PACKET = 0;
const PICTURE_PACKET = 1;
const KEY_FRAME = 1;

/** A picture in H.264, which refers only to earlier ones. */
export interface EncodedPicture {
  data: Uint8Array;
  isKeyFrame: boolean;
  /** What decoders have to know of the whole stream. */
  decoder?: Uint8Array;
}

/** Takes FFmpeg's pictures out of an FLV stream, which tells the length of each one before it comes. */
export class FlvReader {
  private pieces: Uint8Array[] = [];
  private length = 0;
  /** Less can't be read yet. */
  private neededLength = FILE_HEADER + BACK_LENGTH;
  private isStarted = false;
  private decoder: Uint8Array | undefined;

  *add(bytes: Uint8Array): Generator<EncodedPicture, void> {
    this.pieces.push(bytes);
    this.length += bytes.length;
    if (this.length < this.neededLength) return;
    const unread = Buffer.concat(this.pieces);
    let at = this.isStarted ? 0 : FILE_HEADER + BACK_LENGTH;
    this.isStarted = true;
    for (;;) {
      this.neededLength = TAG_HEADER;
      if (at + TAG_HEADER > unread.length) break;
      const length = TAG_HEADER + unread.readUIntBE(at + 1, 3);
      this.neededLength = length + BACK_LENGTH;
      if (at + this.neededLength > unread.length) break;
      const picture = this.readTag(unread[at]!, unread.subarray(at + TAG_HEADER, at + length));
      at += this.neededLength;
      if (picture) yield picture;
    }
    this.pieces = [unread.subarray(at)];
    this.length = unread.length - at;
  }

  private readTag(type: number, content: Buffer): EncodedPicture | null {
    if (type !== VIDEO_TAG) return null;
    const data = content.subarray(VIDEO_HEADER);
    if (content[1] === DECODER_PACKET) this.decoder = data;
    if (content[1] !== PICTURE_PACKET) return null;
    const { decoder } = this;
    return { data, isKeyFrame: content[0]! >> 4 === KEY_FRAME, ...(decoder && { decoder }) };
  }
}
