/**
 * A page that records keeps its frames in a file of its own, which the main process reads. They are in
 * I420, in the range of video.
 */
export interface TakeEncoderOptions {
  /** Both even. */
  width: number;
  height: number;
  /** What a take may need on average. Only pictures that change all over come near it. */
  bitrate: number;
  hasSound: boolean;
  /** What the file begins with. Its first frame lies `STORED_FRAMES_START` after that. */
  file: string;
}

export interface RecordedFrame {
  /** In the page's file. */
  place: number;
  timeMs: number;
}

export interface RecordedSound {
  timeMs: number;
  /** In Opus. */
  data: Uint8Array;
  /** What decoders have to know, with the first sound. */
  head?: Uint8Array;
}

/** What was recorded since the part before. */
export interface TakePart {
  frames: RecordedFrame[];
  sounds: RecordedSound[];
}
