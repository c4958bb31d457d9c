import { resolveMediaDurationSeconds } from '../../mediaTiming/mediaTime';
import { clampMediaTime } from '../../scene/frame/mediaFrames';
import { ForwardFrameSource } from '../../scene/media/ForwardFrameSource';
import { resolveMediaElementSource } from '../../scene/media/mediaUrls';

/** Where the frames of a video come from. Whoever gets a frame closes it. */
interface FrameSource {
  readonly durationSeconds: number;
  getFrameAtTime(seconds: number): Promise<VideoFrame | null>;
  destroy(): void;
}

async function openDecoder(reference: string): Promise<FrameSource> {
  const source = new ForwardFrameSource();
  try {
    const metadata = await source.initialize(reference);
    return {
      durationSeconds: resolveMediaDurationSeconds(metadata),
      getFrameAtTime: (seconds) => source.getFrameAtTime(seconds),
      destroy: () => source.destroy(),
    };
  } catch (error) {
    source.destroy();
    throw error;
  }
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
  } catch (error) {
    destroy();
    throw error;
  }
  return {
    durationSeconds: Number.isFinite(element.duration) ? element.duration : 0,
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

/** A video that runs beside the recording: the webcam or a moving wallpaper. */
export class SideVideo {
  private frame: VideoFrame | null = null;
  private lastSeconds = 0;
  private isClosed = false;

  private constructor(
    private readonly reference: string,
    private readonly isLooping: boolean,
    private source: FrameSource | null,
    private hasDecoder: boolean,
  ) {}

  /** Rejects when the video can't be read at all. */
  static async open(reference: string, { isLooping = false } = {}): Promise<SideVideo> {
    try {
      return new SideVideo(reference, isLooping, await openDecoder(reference), true);
    } catch {
      return new SideVideo(reference, isLooping, await openElement(reference), false);
    }
  }

  /**
   * The frame of a time that grows from call to call. It stays this video's, and is the same object as
   * long as the picture is the same. A video that fails on its way stands still.
   */
  async frameAt(seconds: number): Promise<VideoFrame | null> {
    try {
      await this.moveTo(seconds);
    } catch {
      await this.fallBack(seconds);
    }
    return this.frame;
  }

  close(): void {
    this.isClosed = true;
    this.replaceSource(null);
    this.frame?.close();
    this.frame = null;
  }

  private async moveTo(seconds: number): Promise<void> {
    const length = this.source?.durationSeconds;
    const time = this.isLooping && length ? seconds % length : seconds;
    // A decoder only goes forward.
    if (this.hasDecoder && time < this.lastSeconds) {
      this.replaceSource(await openDecoder(this.reference));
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
    const { hasDecoder } = this;
    this.hasDecoder = false;
    this.replaceSource(null);
    if (!hasDecoder || this.isClosed) return;
    try {
      this.replaceSource(await openElement(this.reference));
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
