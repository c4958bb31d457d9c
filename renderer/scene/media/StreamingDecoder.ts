import type { VideoSourceMetadata } from '../../../bridge/records/videoMetadata';
import { resolveMediaDurationSeconds } from '../../mediaTiming/mediaTime';
import type { Span, SpeedRegion } from '../../project/types';
import { FramePicker } from './FramePicker';
import { type DecodingLimits, FrameReader } from './FrameReader';
import { type MediaDemuxer, openMedia } from './MediaDemuxer';
import { getOutputDurationMs, listPlayedFrames, playStretchesOf } from './playedFrames';
import { readSourceMetadata } from './readSourceMetadata';

/**
 * Gets each frame of the output. The frame is lent until the promise settles: it may come again, and
 * the decoder closes it.
 */
export type OnOutputFrame = (
  frame: VideoFrame,
  outputTimestampUs: number,
  /** Where the recording and its cursor stand. */
  sourceTimeMs: number,
  cursorTimeMs: number,
) => void | Promise<void>;

const atLeastOne = (limit: number) => Math.max(1, Math.floor(limit));

/** Decodes a recording into the frames of an export: without what was cut, at the speeds of the edit. */
export class StreamingDecoder {
  private readonly limits: DecodingLimits;
  private demuxer: MediaDemuxer | null = null;
  private reader: FrameReader | null = null;
  private isCancelled = false;

  constructor({ maxDecodeQueue = 12, maxPendingFrames = 8 }: Partial<DecodingLimits> = {}) {
    this.limits = {
      maxDecodeQueue: atLeastOne(maxDecodeQueue),
      maxPendingFrames: atLeastOne(maxPendingFrames),
    };
  }

  async loadMetadata(
    reference: string,
    options?: { useFallbackMediaSource?: boolean },
  ): Promise<VideoSourceMetadata> {
    this.release();
    const demuxer = await openMedia(reference, options);
    if (this.isCancelled) demuxer.destroy();
    else this.demuxer = demuxer;
    return readSourceMetadata(demuxer.info);
  }

  /** Seconds of the output. */
  getEffectiveDuration(
    trimRegions?: readonly Span[],
    speedRegions?: readonly SpeedRegion[],
  ): number {
    if (!this.demuxer) throw new Error('Must call loadMetadata() first');
    return getOutputDurationMs(this.playStretches(trimRegions, speedRegions)) / 1000;
  }

  /** Ends early, without a failure, when it is cancelled. */
  async decodeAll(
    frameRate: number,
    trimRegions: readonly Span[] | undefined,
    speedRegions: readonly SpeedRegion[] | undefined,
    onFrame: OnOutputFrame,
  ): Promise<void> {
    if (this.isCancelled) return;
    if (!this.demuxer) throw new Error('Must call loadMetadata() before decodeAll()');
    const stretches = this.playStretches(trimRegions, speedRegions);
    const reader = new FrameReader(this.demuxer, this.limits, stretches);
    const picker = new FramePicker(reader);
    this.reader = reader;
    try {
      for (const { index, sourceMs, stretch } of listPlayedFrames(stretches, frameRate)) {
        const stepMs = (1000 * stretch.speed) / frameRate;
        const frame = await picker.pick(sourceMs, { ...stretch, stepMs });
        if (this.isCancelled) return;
        if (!frame) throw new Error('Video decode ended early: the recording has no frames.');
        await onFrame(frame, Math.round((index * 1e6) / frameRate), sourceMs, sourceMs);
        if (this.isCancelled) return;
      }
    } finally {
      picker.close();
      reader.close();
    }
  }

  cancel(): void {
    this.isCancelled = true;
    this.reader?.close();
  }

  destroy(): void {
    this.cancel();
    this.release();
  }

  private release(): void {
    this.reader?.close();
    this.reader = null;
    this.demuxer?.destroy();
    this.demuxer = null;
  }

  private playStretches(trimRegions?: readonly Span[], speedRegions?: readonly SpeedRegion[]) {
    const { duration, video } = this.demuxer!.info;
    const seconds = resolveMediaDurationSeconds({ duration, streamDuration: video?.duration });
    return playStretchesOf(seconds, trimRegions, speedRegions);
  }
}
