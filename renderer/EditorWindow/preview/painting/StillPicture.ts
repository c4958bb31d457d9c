import { enableHighQualitySmoothing } from '../../../scene/frame/canvas';
import { SMOOTHED_SCALE } from './previewPainter';

const newPicture = ['loadeddata', 'seeked'] as const;

/** Lies over a small video that rests, and shows the same picture shrunk with care. */
export class StillPicture {
  readonly canvas = document.createElement('canvas');
  private video: HTMLVideoElement | null = null;
  private frameCallback = 0;
  /** Screen pixels for one of the video's; 0 while it plays. */
  private scale = 0;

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
    this.video = video;
    for (const event of newPicture) video?.addEventListener(event, this.draw);
    this.followFrames();
  }

  place(style: Partial<CSSStyleDeclaration>): void {
    Object.assign(this.canvas.style, style);
  }

  /** Called at every tick, with how large the video is drawn. */
  update(isPlaying: boolean, scale: number): void {
    if (isPlaying || scale >= SMOOTHED_SCALE) this.hide();
    else if (scale !== this.scale) {
      this.scale = scale;
      this.draw();
    }
  }

  private hide(): void {
    this.scale = 0;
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
    if (!video || scale === 0) return;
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
