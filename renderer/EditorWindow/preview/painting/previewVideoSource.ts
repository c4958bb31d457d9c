import { ImageSource } from 'pixi.js';
import { findSize } from '../../../export/pixels/DecodedPicture';
import type { Size } from '../../../scene/frame/frameLayout';

/** A graphics card gets the pixels as they are stored, and those of some films are wide. */
function readStoredSize(video: HTMLVideoElement): Size {
  const { videoWidth, videoHeight } = video;
  const frame = new VideoFrame(video);
  const { width, height } = findSize(frame);
  frame.close();
  const isTurned = width === videoHeight && height === videoWidth;
  return isTurned ? { width: videoWidth, height: videoHeight } : { width, height };
}

/**
 * The texture that shows the preview's media element. The element outlives the renderer, so the
 * source can be put to rest and taken up again.
 */
export class PreviewVideoSource {
  video: HTMLVideoElement | null = null;
  source: ImageSource | null = null;
  private frameCallback: number | null = null;
  private isScrubbed = false;

  /** `onFrame` is called when the element has presented a new frame, also after a seek. */
  constructor(private readonly onFrame: () => void) {}

  setVideo(video: HTMLVideoElement | null): void {
    if (video === this.video) return;
    this.suspend();
    this.source?.destroy();
    this.source = null;
    this.video = video;
  }

  getSource(): ImageSource {
    const { video } = this;
    if (!video) throw new Error('Preview video element is not attached');
    // Not the library's video source: destroying that one empties the element.
    this.source ??= new ImageSource({
      resource: video,
      ...readStoredSize(video),
      alphaMode: 'no-premultiply-alpha',
    });
    this.pullFrame();
    this.followFrames();
    return this.source;
  }

  /** For a picture that is drawn much smaller than it is: thin letters would break up. */
  smooth(isSmoothed: boolean): void {
    const { source } = this;
    if (!source || source.autoGenerateMipmaps === isSmoothed) return;
    source.autoGenerateMipmaps = isSmoothed;
    source.mipLevelCount = 1;
    // The card's texture is made anew, with room for its smaller copies or without.
    source.unload();
    this.pullFrame();
  }

  /** Shows what the element shows now. */
  pullFrame(): void {
    if (this.isScrubbed) return;
    // Its own way to update it would take the size at which the element is shown.
    this.source?.emit('update', this.source);
    this.onFrame();
  }

  /** See `PreviewPainter`. */
  showScrubbed(picture: ImageData | null): void {
    const { source, video } = this;
    this.isScrubbed = false;
    if (picture && source && video) {
      const canvas = new OffscreenCanvas(picture.width, picture.height);
      canvas.getContext('2d')!.putImageData(picture, 0, 0);
      source.resource = canvas;
      this.pullFrame();
      source.resource = video;
      this.isScrubbed = true;
    } else this.pullFrame();
  }

  suspend(): void {
    if (this.frameCallback !== null) this.video?.cancelVideoFrameCallback(this.frameCallback);
    this.frameCallback = null;
    this.source?.unload();
  }

  private followFrames(): void {
    if (this.frameCallback !== null || !this.video) return;
    this.frameCallback = this.video.requestVideoFrameCallback(() => {
      this.frameCallback = null;
      this.pullFrame();
      this.followFrames();
    });
  }
}
