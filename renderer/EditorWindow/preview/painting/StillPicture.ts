import { enableHighQualitySmoothing } from '../../../scene/frame/canvas';
import { SMOOTHED_SCALE } from './previewPainter';

const newPicture = ['loadeddata', 'seeked'] as const;

/** On a busy machine, the browser takes most of a second to show the first picture of a video. */
const FIRST_PICTURE_MS = 2000;

/**
 * Lies over a small video that rests, and shows the same picture shrunk with care. While the playhead is
 * dragged it shows others. It also stands in for a video that the browser doesn't show yet: the frame's
 * shadow alone would look like dirt.
 */
export class StillPicture {
  readonly canvas = document.createElement('canvas');
  private video: HTMLVideoElement | null = null;
  private frameCallback = 0;
  /** Runs until the browser has surely shown the video itself. */
  private standIn: ReturnType<typeof setTimeout> | null = null;
  /** Screen pixels for one of the video's. */
  private scale = 0;
  private shows: 'nothing' | 'the still video' | 'scrubbed pictures' = 'nothing';

  constructor() {
    Object.assign(this.canvas.style, {
      position: 'absolute',
      zIndex: '1',
      display: 'none',
      pointerEvents: 'none',
      // A video that is wholly covered isn't painted, and then reports no frames.
      opacity: '0.999',
    });
  }

  setVideo(video: HTMLVideoElement | null): void {
    this.hide();
    for (const event of newPicture) this.video?.removeEventListener(event, this.draw);
    this.video?.cancelVideoFrameCallback(this.frameCallback);
    if (!this.video || !video) this.standInFor(video);
    this.video = video;
    for (const event of newPicture) video?.addEventListener(event, this.draw);
    this.followFrames();
  }

  place(style: Partial<CSSStyleDeclaration>): void {
    Object.assign(this.canvas.style, style);
  }

  /** Called at every tick, with how large the video is drawn. */
  update(isPlaying: boolean, scale: number): void {
    const hasChanged = scale !== this.scale;
    this.scale = scale;
    if (this.shows === 'scrubbed pictures') return;
    if (isPlaying || (!this.standIn && scale >= SMOOTHED_SCALE)) this.hide();
    else if (hasChanged || this.shows === 'nothing') this.showStill();
  }

  /** See `PreviewPainter`. */
  showScrubbed(picture: ImageData | null): void {
    const { canvas } = this;
    if (picture) {
      this.shows = 'scrubbed pictures';
      if (canvas.width !== picture.width) canvas.width = picture.width;
      if (canvas.height !== picture.height) canvas.height = picture.height;
      // The browser shrinks it afterwards: to draw it smaller would hold the page up.
      canvas.getContext('2d')!.putImageData(picture, 0, 0);
      canvas.style.display = '';
    } else if (this.scale >= SMOOTHED_SCALE) this.hide();
    else this.showStill();
  }

  private standInFor(video: HTMLVideoElement | null): void {
    if (this.standIn) clearTimeout(this.standIn);
    this.standIn =
      video &&
      setTimeout(() => {
        this.standIn = null;
        if (this.shows === 'the still video') this.update(false, this.scale);
      }, FIRST_PICTURE_MS);
  }

  private showStill(): void {
    this.shows = 'the still video';
    this.draw();
  }

  private hide(): void {
    this.shows = 'nothing';
    this.canvas.style.display = 'none';
  }

  /** After some seeks an element gives out its old picture for a moment longer. */
  private followFrames(): void {
    const { video } = this;
    if (!video) return;
    this.frameCallback = video.requestVideoFrameCallback(() => {
      if (!video.seeking) this.draw();
      this.followFrames();
    });
  }

  private readonly draw = (): void => {
    const { video, canvas, scale } = this;
    if (!video || this.shows !== 'the still video') return;
    const hasPicture = video.readyState >= video.HAVE_CURRENT_DATA;
    canvas.style.display = hasPicture ? '' : 'none';
    if (!hasPicture) return;
    canvas.width = Math.max(1, Math.round(video.videoWidth * scale));
    canvas.height = Math.max(1, Math.round(video.videoHeight * scale));
    // A canvas loses its smoothing settings whenever its size changes.
    enableHighQualitySmoothing(canvas.getContext('2d'))?.drawImage(
      video,
      0,
      0,
      canvas.width,
      canvas.height,
    );
  };
}
