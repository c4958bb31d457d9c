/** What is known of a video file, read by the editor's decoder or by FFmpeg. */
export interface VideoSourceMetadata {
  width: number;
  height: number;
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
}
