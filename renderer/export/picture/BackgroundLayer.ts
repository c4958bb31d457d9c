import { DEFAULT_WALLPAPER, isVideoWallpaper } from '../../project/wallpapers';
import { frameEffectMetrics } from '../../scene/frame/frameEffects';
import type { Size } from '../../scene/frame/frameLayout';
import { type Background, resolveBackground } from '../../scene/frame/resolveBackground';
import type { Rect } from '../../scene/geometry';
import type { SharedMedia } from '../../scene/media/MediaDemuxer';
import type { SurroundingsLook } from '../types';
import { drawPageBackground } from './drawPageBackground';
import { createPictureCanvas, FrameCanvas } from './FrameCanvas';
import type { PlacedPicture } from './frameContent';
import { type LoadedImage, loadImage } from './loadImage';
import { SideVideo } from './SideVideo';

/**
 * A blur of this many pixels is smooth enough to be enlarged. One that is drawn anew for every frame
 * may be coarser: nobody sees it in a moving picture, and it takes a third of the time.
 */
const SMALLEST_DRAWN_BLUR = { still: 3, moving: 1.5 };

/** The largest part of the picture that has the surface's shape, over all of the surface. */
function coverRect(picture: Size, { x, y, width, height }: Rect): Rect {
  const scale = Math.max(width / picture.width, height / picture.height);
  const [coverWidth, coverHeight] = [picture.width * scale, picture.height * scale];
  return {
    x: x + (width - coverWidth) / 2,
    y: y + (height - coverHeight) / 2,
    width: coverWidth,
    height: coverHeight,
  };
}

/** A background as another thread takes it over: moving, or drawn already. */
export type SharedBackground = { video: SharedMedia } | { picture: ImageBitmap };

/** What lies behind the framed video, as large as the output. */
export class BackgroundLayer {
  private readonly context: OffscreenCanvasRenderingContext2D;
  private readonly videoCanvas = new FrameCanvas();
  private video: SideVideo | null = null;
  private shown: VideoFrame | null = null;
  /** Drawn by another thread, which replaces this one's canvas. */
  private still: ImageBitmap | null = null;
  private isStillPainted = false;
  private version = 0;

  private constructor(private readonly config: SurroundingsLook) {
    // Where the wallpaper is transparent, the background is black.
    this.context = createPictureCanvas(config, { alpha: false });
  }

  /**
   * Like the preview, it shows the default wallpaper when the chosen picture can't be shown. Rejects when a
   * video can't be read.
   */
  static async open(config: SurroundingsLook): Promise<BackgroundLayer> {
    const layer = new BackgroundLayer(config);
    for (const wallpaper of [config.wallpaper, DEFAULT_WALLPAPER]) {
      try {
        await layer.show(await resolveBackground(wallpaper));
        break;
      } catch (error) {
        if (isVideoWallpaper(wallpaper)) throw error;
        console.warn('A background could not be shown.', error);
      }
    }
    return layer;
  }

  static async join(config: SurroundingsLook, shared: SharedBackground): Promise<BackgroundLayer> {
    const layer = new BackgroundLayer(config);
    if ('video' in shared)
      layer.video = await SideVideo.join(config.wallpaper, shared.video, { isLooping: true });
    else layer.still = shared.picture;
    return layer;
  }

  async share(): Promise<SharedBackground> {
    if (this.video) return { video: await this.video.share() };
    return { picture: await createImageBitmap(this.context.canvas) };
  }

  /** Gives back the memory of a picture that all other threads have. */
  forgetPicture(): void {
    const { canvas } = this.context;
    canvas.width = 1;
    canvas.height = 1;
  }

  /** Answers the same object as long as the picture doesn't change. */
  async pictureAt(outputSeconds: number): Promise<PlacedPicture> {
    if (this.still) return this.placeStill(this.still);
    const frame = await this.video?.frameAt(outputSeconds);
    if (frame && frame !== this.shown) {
      this.shown = frame;
      const { displayWidth: width, displayHeight: height } = frame;
      this.draw(await this.videoCanvas.show(frame), { width, height });
    }
    const { canvas } = this.context;
    const { width, height } = canvas;
    return { image: canvas, version: this.version, x: 0, y: 0, width, height };
  }

  close(): void {
    this.video?.close();
    this.video = null;
  }

  /** Painters read a picture once, so its pixels aren't needed for the second frame. */
  private placeStill(image: ImageBitmap): PlacedPicture {
    if (this.isStillPainted) image.close();
    this.isStillPainted = true;
    const { width, height } = this.config;
    return { image, x: 0, y: 0, width, height };
  }

  private async show({ kind, value }: Background): Promise<void> {
    if (kind === 'video') {
      this.video = await SideVideo.open(value, { isLooping: true });
      return;
    }
    const picture = await (kind === 'image'
      ? loadImage(value)
      : drawPageBackground(value, this.blurredRoom()));
    this.draw(picture);
    if (picture instanceof ImageBitmap) picture.close();
  }

  /** A blur also takes in pixels from beyond the edges. */
  private blurredRoom(): Rect & { blur: number } {
    const { width, height, backgroundBlur } = this.config;
    const { backgroundBlurPx: blur, backgroundOverscanPx: overscan } = frameEffectMetrics({
      viewportWidth: width,
      backgroundBlur,
    });
    return {
      x: -overscan,
      y: -overscan,
      width: width + 2 * overscan,
      height: height + 2 * overscan,
      blur,
    };
  }

  /** Old cameras have wide pixels, so a picture may have another shape than its pixels. */
  private draw(picture: LoadedImage | OffscreenCanvas, shape: Size = picture): void {
    const { context } = this;
    const room = this.blurredRoom();
    const { x, y, width, height } = coverRect(shape, room);
    context.clearRect(0, 0, context.canvas.width, context.canvas.height);
    if (room.blur > 0) {
      this.drawBlurred(picture, room, { x, y, width, height });
    } else {
      context.drawImage(picture, x, y, width, height);
    }
    this.version++;
  }

  private drawBlurred(
    picture: LoadedImage | OffscreenCanvas,
    room: Rect & { blur: number },
    place: Rect,
  ): void {
    const smallestBlur = SMALLEST_DRAWN_BLUR[this.video ? 'moving' : 'still'];
    const fineness = Math.min(1, smallestBlur / room.blur);
    const small = createPictureCanvas({
      width: room.width * fineness,
      height: room.height * fineness,
    });
    small.scale(fineness, fineness);
    small.translate(-room.x, -room.y);
    small.filter = `blur(${room.blur * fineness}px)`;
    small.drawImage(picture, place.x, place.y, place.width, place.height);
    this.context.drawImage(small.canvas, room.x, room.y, room.width, room.height);
  }
}
