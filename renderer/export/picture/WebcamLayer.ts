/*
 * Finds what the webcam shows at a moment of the recording: a video frame, the rounded shape that
 * cuts it and the shadow beneath. The video is opened from its file or joined from shared media,
 * and then asked for one moment after another. Each answer lays the bubble out twice, at rest and
 * at the camera's zoom, so that one drawn shadow can serve every zoom. Closing the layer also
 * closes the last frame that it gave out.
 */
import { hasWebcamPicture } from '../../project/webcamOverlay';
import { webcamShadowLayers } from '../../scene/frame/frameEffects';
import { webcamSourceTime } from '../../scene/frame/mediaFrames';
import { layoutWebcamBubble } from '../../scene/frame/webcamBubble';
import type { RoundedRect } from '../../scene/geometry';
import type { SharedMedia } from '../../scene/media/MediaDemuxer';
import type { SurroundingsLook } from '../types';
import { drawShadow } from './drawShadow';
import type { FrameContent, PlacedPicture } from './frameContent';
import { SideVideo } from './SideVideo';

/** The webcam's bubble. */
export class WebcamLayer {
  private shadow: PlacedPicture | null = null;
  /**
   * The resting shape for which `shadow` was drawn. It is set even when drawing gave null, so a
   * bubble without a shadow isn't tried again for each frame.
   */
  private shadowOf: RoundedRect | null = null;

  private constructor(
    private readonly config: SurroundingsLook,
    private readonly video: SideVideo,
  ) {}

  /** Null without a webcam; rejects when its file can't be read. */
  static async open(config: SurroundingsLook): Promise<WebcamLayer | null> {
    if (!config.webcam.enabled || !config.webcamUrl) return null;
    return new WebcamLayer(config, await SideVideo.open(config.webcamUrl));
  }

  /**
   * Unlike `open`, this doesn't check the config: `webcamUrl` has to be set.
   */
  static async join(config: SurroundingsLook, shared: SharedMedia): Promise<WebcamLayer> {
    return new WebcamLayer(config, await SideVideo.join(config.webcamUrl!, shared));
  }

  share(): Promise<SharedMedia> {
    return this.video.share();
  }

  /** `zoomScale` is the scale that the camera really has. */
  async pictureAt(sourceSeconds: number, zoomScale: number): Promise<FrameContent['webcam']> {
    const { config } = this;
    const { webcam } = config;
    if (!hasWebcamPicture(webcam, 1000 * sourceSeconds)) return null;
    const time = webcamSourceTime({
      currentTime: sourceSeconds,
      timeOffsetMs: webcam.timeOffsetMs,
    });
    // The frame stays the video's. A later call that finds another picture closes it, so it must
    // be painted before that call.
    const frame = await this.video.frameAt(time);
    if (!frame) return null;
    const size = { width: frame.displayWidth, height: frame.displayHeight };
    const resting = layoutWebcamBubble(webcam, config, size, 1);
    const bubble = layoutWebcamBubble(webcam, config, size, zoomScale);
    // The layout places `picture` relative to the bubble; adding the bubble's corner below turns
    // it into a place in the frame.
    const { x, y, width, height, radius, picture } = bubble;
    return {
      frame,
      shape: { x, y, width, height, radius },
      picture: { ...picture!, x: x + picture!.x, y: y + picture!.y },
      isMirrored: webcam.mirror,
      shadow: this.placeShadow(resting, bubble),
    };
  }

  close(): void {
    this.video.close();
  }

  /** Drawn once, and shrunk with the bubble. */
  private placeShadow(resting: RoundedRect, bubble: RoundedRect): PlacedPicture | null {
    // Only the resting size is compared, so zooming never redraws the shadow. If a bubble rests at
    // 200 pixels and is now 100 wide, `scaleX` is 0.5: a shadow that starts 20 pixels left of the
    // bubble then starts 10 left of it.
    if (this.shadowOf?.width !== resting.width || this.shadowOf.height !== resting.height) {
      const { width, height, radius } = resting;
      const layers = webcamShadowLayers(Math.min(width, height), this.config.webcam.shadow);
      this.shadow = drawShadow({ x: 0, y: 0, width, height, radius }, layers);
      this.shadowOf = resting;
    }
    if (!this.shadow) return null;
    const { image, x, y, width, height } = this.shadow;
    const [scaleX, scaleY] = [bubble.width / resting.width, bubble.height / resting.height];
    return {
      image,
      x: bubble.x + x * scaleX,
      y: bubble.y + y * scaleY,
      width: width * scaleX,
      height: height * scaleY,
    };
  }
}
