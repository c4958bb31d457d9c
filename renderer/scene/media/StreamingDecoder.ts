import type { VideoSourceMetadata } from '../../../bridge/records/videoMetadata';
import type { SourceMs } from '../../mediaTiming/clocks';
import type { Film } from '../../mediaTiming/film';
import { type FilmFrame, listFilmFrames } from '../../mediaTiming/filmFrames';
import { FilmReader } from './FilmReader';
import { type DecodingLimits, FrameReader } from './FrameReader';
import { type MediaDemuxer, openMedia, type SharedMedia } from './MediaDemuxer';
import { PictureTimes } from './PictureTimes';
import { readSourceMetadata } from './readSourceMetadata';

/**
 * Gets each frame of the output. The picture is lent until the promise settles: it may come again, and
 * the decoder closes it.
 */
export type OnFilmFrame = (picture: VideoFrame, frame: FilmFrame) => void | Promise<void>;

const NO_FRAMES = 'Video decode ended early: the recording has no frames.';

const atLeastOne = (limit: number) => Math.max(1, Math.floor(limit));

/** A frame of the output, and which picture of the recording it shows. */
interface PlannedFrame {
  frame: FilmFrame;
  pictureMs: SourceMs;
  /** Nothing before it has to be decoded. */
  isKeyPicture: boolean;
}

/** Decodes a recording into the frames of an export. */
export class StreamingDecoder {
  private demuxer: MediaDemuxer | null = null;
  private reader: FilmReader | null = null;
  private isCancelled = false;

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

  /** Ends early, without a failure, when it is cancelled. The film has to fit the recording. */
  async decodeAll(
    film: Film,
    frameRate: number,
    onFrame: OnFilmFrame,
    { maxDecodeQueue = 12, maxPendingFrames = 8 }: Partial<DecodingLimits> = {},
  ): Promise<void> {
    if (this.isCancelled) return;
    const { demuxer } = this;
    if (!demuxer) throw new Error('Must call loadMetadata() before decodeAll()');
    const limits = {
      maxDecodeQueue: atLeastOne(maxDecodeQueue),
      maxPendingFrames: atLeastOne(maxPendingFrames),
    };
    const reader = new FilmReader((spans) => new FrameReader(demuxer, limits, spans), film);
    this.reader = reader;
    try {
      for (const frame of listFilmFrames(film, frameRate)) {
        const picture = await reader.pick(frame);
        if (this.isCancelled) return;
        if (!picture) throw new Error(NO_FRAMES);
        await onFrame(picture, frame);
        if (this.isCancelled) return;
      }
    } finally {
      reader.close();
    }
  }

  /** Tells for each frame of the output what `decodeAll` would show, without decoding anything. */
  async *planAll(film: Film, frameRate: number): AsyncGenerator<PlannedFrame, void, undefined> {
    const demuxer = this.demuxer!;
    const reader = new FilmReader((spans) => new PictureTimes(demuxer, spans), film);
    try {
      for (const frame of listFilmFrames(film, frameRate)) {
        const picture = await reader.pick(frame);
        if (!picture) throw new Error(NO_FRAMES);
        yield { frame, pictureMs: picture.timestamp / 1000, isKeyPicture: picture.isKey };
      }
    } finally {
      reader.close();
    }
  }

  /** For a decoder in another thread. */
  share(): SharedMedia {
    return this.demuxer!.share();
  }

  cancel(): void {
    this.isCancelled = true;
    this.reader?.cancel();
  }

  destroy(): void {
    this.cancel();
    this.release();
  }

  private release(): void {
    this.reader?.cancel();
    this.reader = null;
    this.demuxer?.destroy();
    this.demuxer = null;
  }
}
