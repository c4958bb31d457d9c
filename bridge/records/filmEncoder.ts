/**
 * A page that records keeps its frames in a file of its own, which the main process reads. They are in
 * I420, in the range of video.
 */
export interface FilmEncoderOptions {
  /** Both even. */
  width: number;
  height: number;
  /** What a film may need on average. Only pictures that change all over come near it. */
  bitrate: number;
  /** What the file begins with. Its first frame lies `STORED_FRAMES_START` after that. */
  file: string;
}

/** A picture in H.264, which refers only to earlier ones. */
export interface EncodedPicture {
  data: Uint8Array;
  isKeyFrame: boolean;
  /** What decoders have to know, with the first picture. */
  decoder?: Uint8Array;
}
