import type { VideoSourceMetadata } from '../../../bridge/records/videoMetadata';
import { resolveMediaDurationSeconds } from '../../mediaTiming/mediaTime';
import { clamp } from '../../project/clamp';
import { FramePicker } from './FramePicker';
import { FrameReader } from './FrameReader';
import { type MediaDemuxer, openMedia } from './MediaDemuxer';
import { readSourceMetadata } from './readSourceMetadata';

const TOLERANCE_SECONDS = 0.001;
/** For a longer jump it is faster to start anew than to decode all frames in between. */
const LONGEST_WAY_SECONDS = 2;

/** Gives the frames of a video that plays beside the recording, for times that only grow. */
export class ForwardFrameSource {
  private demuxer: MediaDemuxer | null = null;
  private isBorrowed = false;
  private reader: FrameReader | null = null;
  private picker: FramePicker | null = null;
  private lastTime = Number.NEGATIVE_INFINITY;
  private isPicking = false;
  private isCancelled = false;

  /** An open file stays the caller's. */
  async initialize(media: string | MediaDemuxer): Promise<VideoSourceMetadata> {
    this.isBorrowed = typeof media !== 'string';
    const demuxer = typeof media === 'string' ? await openMedia(media) : media;
    this.demuxer = demuxer;
    if (this.isCancelled) this.destroy();
    return readSourceMetadata(demuxer.info);
  }

  /** A frame of the caller's own. Null when there is none or after a cancel. */
  async getFrameAtTime(seconds: number): Promise<VideoFrame | null> {
    if (this.isCancelled) return null;
    if (!this.demuxer) throw new Error('Frame source not initialized');
    if (this.isPicking) throw new Error('Concurrent getFrameAtTime() calls are not supported');
    const { duration, video } = this.demuxer.info;
    const length = resolveMediaDurationSeconds({ duration, streamDuration: video?.duration });
    const time = clamp(seconds, 0, length || Number.POSITIVE_INFINITY);
    if (time < this.lastTime - TOLERANCE_SECONDS) {
      throw new Error('ForwardFrameSource only supports increasing timestamps');
    }
    const isFar = time > this.lastTime + LONGEST_WAY_SECONDS;
    const picker = this.picker && !isFar ? this.picker : this.startAt(this.demuxer, time);
    this.lastTime = time;
    this.isPicking = true;
    try {
      const frame = await picker.pick(1000 * time);
      return this.isCancelled ? null : (frame?.clone() ?? null);
    } finally {
      this.isPicking = false;
      if (this.isCancelled) picker.close();
    }
  }

  private startAt(demuxer: MediaDemuxer, seconds: number): FramePicker {
    this.reader?.close();
    this.picker?.close();
    const rest = { startMs: 1000 * seconds, endMs: Number.POSITIVE_INFINITY };
    const limits = { maxDecodeQueue: 1, maxPendingFrames: 1, usesOneThread: true };
    this.reader = new FrameReader(demuxer, limits, [rest]);
    this.picker = new FramePicker(this.reader);
    return this.picker;
  }

  /** Where the video really ends, once that has been seen. */
  getResolvedDurationSec(): number | null {
    const endTime = this.picker?.endTime ?? null;
    return endTime && endTime / 1000;
  }

  hasReachedEndOfStream(): boolean {
    return this.getResolvedDurationSec() !== null;
  }

  cancel(): void {
    this.isCancelled = true;
    this.reader?.close();
    if (!this.isPicking) this.picker?.close();
  }

  destroy(): void {
    this.cancel();
    if (!this.isBorrowed) this.demuxer?.destroy();
    this.demuxer = null;
  }
}
