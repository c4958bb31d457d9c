/** What is known of a video file, read by the editor's decoder or by FFmpeg. */
export interface VideoSourceMetadata {
  /** Of the picture as it is seen: upright, with square pixels. */
  width: number;
  height: number;
  /**
   * The decoded pictures lie on their side or are squeezed. Only FFmpeg tells this and `colorMatrix`.
   */
  needsReshaping?: boolean;
  /** How the file says that its colours are coded. */
  colorMatrix?: string;
  /** Seconds, as the next three. */
  duration: number;
  mediaStartTime: number;
  streamStartTime: number;
  streamDuration?: number;
  frameRate: number;
  /** "unknown" when it can't be told. */
  codec: string;
  hasAudio: boolean;
  audioCodec?: string;
  /** Hz. */
  audioSampleRate?: number;
  audioChannels?: number;
  /** Seconds. Only the editor's decoder tells it. */
  audioStartTime?: number;
}
