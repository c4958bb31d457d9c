import type { EncodedPicture } from '../../../bridge/records/filmEncoder';

const FILE_HEADER = 9;
const TAG_HEADER = 11;
/** After the file's header and each tag, the length of what was before. */
const BACK_LENGTH = 4;
const VIDEO_TAG = 9;
const VIDEO_HEADER = 5;
const DECODER_PACKET = 0;
const PICTURE_PACKET = 1;
const KEY_FRAME = 1;

/** Takes FFmpeg's pictures out of an FLV stream, which tells the length of each one before it comes. */
export class FlvReader {
  private unread = Buffer.alloc(0);
  private isStarted = false;
  private decoder: Uint8Array | undefined;

  *add(bytes: Uint8Array): Generator<EncodedPicture, void> {
    this.unread = Buffer.concat([this.unread, bytes]);
    if (!this.isStarted) {
      if (this.unread.length < FILE_HEADER + BACK_LENGTH) return;
      this.unread = this.unread.subarray(FILE_HEADER + BACK_LENGTH);
      this.isStarted = true;
    }
    while (this.unread.length >= TAG_HEADER) {
      const end = TAG_HEADER + this.unread.readUIntBE(1, 3);
      if (this.unread.length < end + BACK_LENGTH) return;
      const picture = this.readTag(this.unread[0]!, this.unread.subarray(TAG_HEADER, end));
      this.unread = this.unread.subarray(end + BACK_LENGTH);
      if (picture) yield picture;
    }
  }

  private readTag(type: number, content: Buffer): EncodedPicture | null {
    if (type !== VIDEO_TAG) return null;
    const data = content.subarray(VIDEO_HEADER);
    if (content[1] === DECODER_PACKET) this.decoder = data;
    if (content[1] !== PICTURE_PACKET) return null;
    const { decoder } = this;
    this.decoder = undefined;
    return { data, isKeyFrame: content[0]! >> 4 === KEY_FRAME, ...(decoder && { decoder }) };
  }
}
