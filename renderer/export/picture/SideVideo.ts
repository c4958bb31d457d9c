import { errorMessage } from '../../../bridge/errorMessage';
import { describeExportFailure } from '../../../bridge/exportFailures';
import { clampMediaTime } from '../../scene/frame/mediaFrames';
import { ForwardFrameSource } from '../../scene/media/ForwardFrameSource';
import { chooseDecoderConfig } from '../../scene/media/FrameReader';
import { MediaDemuxer, openMedia, type SharedMedia } from '../../scene/media/MediaDemuxer';
import { nameMediaFile } from '../../scene/media/mediaReferences';
import { resolveMediaElementSource } from '../../scene/media/mediaUrls';
import { isMissingMedia } from '../../scene/media/missingMedia';

/** Gives the frames of a video. The caller owns each frame and closes it. */
interface FrameSource {
  /** After so many seconds it starts anew, if it is to be looped. */
  readonly loopSeconds: number;
  getFrameAtTime(seconds: number): Promise<VideoFrame | null>;
  destroy(): void;
}

async function openDecoder(media: MediaDemuxer, isLooping = false): Promise<FrameSource> {
  const source = new ForwardFrameSource();
  await source.initialize(media);
  return {
    loopSeconds: isLooping ? await media.findPictureEnd() : 0,
    getFrameAtTime: (seconds) => source.getFrameAtTime(seconds),
    destroy: () => source.destroy(),
  };
}

const ELEMENT_TIMEOUT_MS = 5000;

function waitFor(element: HTMLVideoElement, event: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const options = { signal: AbortSignal.timeout(ELEMENT_TIMEOUT_MS) };
    options.signal.addEventListener('abort', () => reject(new Error('The video does not answer')));
    element.addEventListener(event, () => resolve(), options);
    element.addEventListener(
      'error',
      () => reject(new Error('The video cannot be played')),
      options,
    );
  });
}

/** Slow, but the browser plays a few files that the decoder refuses. */
async function openElement(reference: string): Promise<FrameSource> {
  const { src, revoke } = await resolveMediaElementSource(reference);
  const element = document.createElement('video');
  const destroy = () => {
    element.removeAttribute('src');
    element.load();
    revoke();
  };
  Object.assign(element, { crossOrigin: 'anonymous', muted: true, preload: 'auto', src });
  try {
    await waitFor(element, 'loadeddata');
    if (!element.videoWidth) throw new Error('The browser can only play its sound');
  } catch (error) {
    destroy();
    throw error;
  }
  return {
    loopSeconds: Number.isFinite(element.duration) ? element.duration : 0,
    async getFrameAtTime(seconds) {
      const time = clampMediaTime(seconds, element.duration);
      if (Math.abs(element.currentTime - time) > 0.001) {
        const isThere = waitFor(element, 'seeked');
        element.currentTime = time;
        await isThere;
      }
      return new VideoFrame(element, { timestamp: Math.round(1e6 * element.currentTime) });
    },
    destroy,
  };
}

const describeFailure = (reference: string, cause: unknown) =>
  new Error(
    `${describeExportFailure('sideVideo', { name: nameMediaFile(reference) })}: ${errorMessage(cause)}`,
    { cause },
  );

interface SideVideoOptions {
  isLooping?: boolean;
}

/** A video that runs beside the recording: the webcam or a moving wallpaper. */
export class SideVideo {
  private frame: VideoFrame | null = null;
  private lastSeconds = 0;
  private isClosed = false;

  private constructor(
    private readonly reference: string,
    private source: FrameSource | null,
    /** Null when a media element plays the video instead. */
    private media: MediaDemuxer | null,
    private readonly options: SideVideoOptions & {
      /** Only a page has media elements, which may play a video that the decoder refuses. */
      isInPage?: boolean;
    },
  ) {}

  /** Rejects when the video can't be read at all. */
  static async open(reference: string, options: SideVideoOptions = {}): Promise<SideVideo> {
    const full = { ...options, isInPage: true };
    let media: MediaDemuxer | null = null;
    try {
      media = await openMedia(reference);
      await chooseDecoderConfig(media.info.video);
      return new SideVideo(reference, await openDecoder(media, options.isLooping), media, full);
    } catch (error) {
      media?.destroy();
      // An element goes on playing the seconds that it has kept of a deleted file.
      if (isMissingMedia(error)) throw describeFailure(reference, error);
      const element = await openElement(reference).catch((cause) => {
        throw describeFailure(reference, cause);
      });
      return new SideVideo(reference, element, null, full);
    }
  }

  /** A video that another thread has shared. */
  static async join(
    reference: string,
    shared: SharedMedia,
    options: SideVideoOptions = {},
  ): Promise<SideVideo> {
    const media = MediaDemuxer.join(shared);
    return new SideVideo(reference, await openDecoder(media, options.isLooping), media, options);
  }

  /** Rejects when only the page can play it. */
  async share(): Promise<SharedMedia> {
    if (!this.media) throw new Error('Only the page can play this video');
    await chooseDecoderConfig(this.media.info.video);
    return this.media.share();
  }

  /**
   * The frame of a time that grows from call to call. It stays this video's, and is the same object as
   * long as the picture is the same. A video that is damaged stands still; one that is gone rejects.
   */
  async frameAt(seconds: number): Promise<VideoFrame | null> {
    try {
      await this.moveTo(seconds);
    } catch (error) {
      if (isMissingMedia(error)) throw describeFailure(this.reference, error);
      await this.fallBack(seconds);
    }
    return this.frame;
  }

  close(): void {
    this.isClosed = true;
    this.replaceSource(null);
    this.media?.destroy();
    this.frame?.close();
    this.frame = null;
  }

  private async moveTo(seconds: number): Promise<void> {
    const { isLooping } = this.options;
    const length = this.source?.loopSeconds;
    const time = isLooping && length ? seconds % length : seconds;
    // A decoder only goes forward.
    if (this.media && time < this.lastSeconds) {
      this.replaceSource(await openDecoder(this.media, isLooping));
    }
    this.lastSeconds = time;
    const frame = await this.source?.getFrameAtTime(time);
    if (!frame) return;
    if (this.isClosed || frame.timestamp === this.frame?.timestamp) {
      frame.close();
      return;
    }
    this.frame?.close();
    this.frame = frame;
  }

  private async fallBack(seconds: number): Promise<void> {
    const { media, reference } = this;
    this.media = null;
    this.replaceSource(null);
    media?.destroy();
    if (!media || !this.options.isInPage || this.isClosed) return;
    try {
      this.replaceSource(await openElement(reference));
      await this.moveTo(seconds);
    } catch {
      this.replaceSource(null);
    }
  }

  /** What is opened after the end is closed at once. */
  private replaceSource(source: FrameSource | null): void {
    this.source?.destroy();
    this.source = this.isClosed ? null : source;
    if (this.isClosed) source?.destroy();
  }
}
