/*
 * Builds each frame in planar memory: background and shadow, then the video in its rounded shape,
 * then cursor, webcam, annotations and caption on top. `paint` does this in place on one kept
 * picture, and `takeFrame` or `packFrame` then hands out the result. Between frames the painter
 * remembers shape, scaled video and whether the last frame was smeared, so that an unmoved scene
 * costs no more than the parts of the video that changed. Because of this shared state a call of
 * `paint` has to finish before the next one starts or a frame is taken.
 */
import { transformRect } from '../../scene/annotations/annotationPlacement';
import { blurUnder } from '../../scene/annotations/blurUnder';
import type { CameraTransform } from '../../scene/camera/cameraTransform';
import { CursorPicture, type FindCursorImage } from '../../scene/cursor/CursorPicture';
import type { CursorOverlayConfig } from '../../scene/cursor/cursorOverlayConfig';
import type { Rect, RoundedRect } from '../../scene/geometry';
import type {
  BlurredArea,
  FrameContent,
  FramePainter,
  FrameTimes,
  PlacedVideo,
} from '../picture/frameContent';
import type { Size } from '../types';
import {
  CameraSmear,
  findLongestWay,
  findMargin,
  findSmear,
  LARGEST_MARGIN,
  type Smear,
} from './CameraSmear';
import { ColorPixels } from './ColorPixels';
import { CursorBrush } from './CursorBrush';
import { GroundLayer } from './GroundLayer';
import { PaintedFrame } from './PaintedFrame';
import { PatchBrush } from './PatchBrush';
import { PictureBrush } from './PictureBrush';
import { PictureRoom } from './PictureRoom';
import { cutPicture, PixelMemory, type PlanarPicture } from './PixelMemory';
import { cutOut, growRect, intersectRects, touchedPixels, uniteRects } from './pixelRects';
import { ScaledVideo } from './ScaledVideo';
import { ShapeStencil } from './ShapeStencil';
import { SpriteBrush } from './SpriteBrush';
import { toVideoFrame } from './toVideoFrame';

interface PixelPainterOptions extends Size {
  /** For videos, whose colours have half the size; otherwise every pixel has its own. */
  isVideo: boolean;
  findCursorImage: FindCursorImage;
}

/**
 * Paints frames with the processor. They stay as the decoder gives them and the encoder takes them,
 * which is several times as fast as drawing on a canvas.
 */
export class PixelPainter implements FramePainter {
  private readonly frame: Rect;
  private readonly pixels: ColorPixels;
  private readonly brush: PatchBrush;
  private readonly ground: GroundLayer;
  private readonly video: ScaledVideo;
  private readonly stencil: ShapeStencil;
  private readonly smear: CameraSmear;
  private readonly pictures: PictureBrush;
  private readonly cursor: CursorBrush;
  private readonly webcam: ScaledVideo;
  private readonly webcamStencil: ShapeStencil;
  private readonly painted: PaintedFrame;
  /**
   * Whether the last frame was blurred by the camera or mixed from shutter samples. Its pixels
   * then differ from a sharp frame even where the video stands still, so the next frame is laid as
   * a whole.
   */
  private wasSmeared = false;

  private constructor(
    private readonly memory: PixelMemory,
    private readonly options: PixelPainterOptions,
  ) {
    const { width, height, isVideo, findCursorImage } = options;
    this.frame = { x: 0, y: 0, width, height };
    this.pixels = new ColorPixels(memory);
    this.brush = new PatchBrush(memory, this.pixels, isVideo);
    // A blur by the camera's movement needs more than what is seen.
    const smeared = growRect(this.frame, LARGEST_MARGIN);
    // Handed to both the ground and the smear. `paintBase` finishes drawing the ground before the
    // smear runs.
    const spareRoom = new PictureRoom(memory, isVideo, smeared);
    this.ground = new GroundLayer(memory, this.pixels, this.brush, spareRoom, options);
    // Its area may be grown by the margin of a smear, so it needs the enlarged size. The webcam's
    // area is cut to the frame and gets along with the frame's size.
    this.video = new ScaledVideo(memory, this.pixels, isVideo, smeared);
    this.stencil = new ShapeStencil(memory, this.frame);
    this.smear = new CameraSmear(memory, spareRoom);
    const sprites = new SpriteBrush(memory, this.brush);
    this.pictures = new PictureBrush(memory, sprites);
    this.cursor = new CursorBrush(
      memory,
      this.brush,
      sprites,
      new CursorPicture(new OffscreenCanvas(1, 1), findCursorImage),
    );
    this.webcam = new ScaledVideo(memory, this.pixels, isVideo, this.frame);
    this.webcamStencil = new ShapeStencil(memory, this.frame);
    this.painted = new PaintedFrame(memory, this.frame, isVideo);
  }

  /**
   * WebAssembly is instantiated asynchronously, which a constructor can't wait for. Each painter
   * gets a memory of its own.
   */
  static async open(options: PixelPainterOptions): Promise<PixelPainter> {
    return new PixelPainter(await PixelMemory.open(), options);
  }

  /**
   * The order is that of the layers: a blurred annotation takes in the cursor, the webcam and the
   * annotations before it, while the caption stays sharp above all of them.
   */
  async paint(content: FrameContent, cursorConfig: CursorOverlayConfig): Promise<void> {
    const { camera, cursor, webcam, caption } = content;
    const { painted } = this;
    painted.uncover();
    const smear = await this.paintBase(content);
    if (cursor) this.cursor.paint(painted, cursor, cursorConfig, camera);
    if (webcam?.shadow) this.pictures.paint(painted, 'webcam shadow', webcam.shadow);
    if (webcam) await this.paintWebcam(webcam);
    for (const [index, annotation] of content.annotations.entries()) {
      if ('image' in annotation)
        this.pictures.paint(painted, `annotation ${index}`, annotation, camera);
      else this.blur(annotation, content, smear);
    }
    if (caption) this.pictures.paint(painted, 'caption', caption);
  }

  /**
   * The caller owns the frame and has to close it. Without halved colours it is made from four
   * bytes a pixel, the last of which is ignored.
   */
  takeFrame(times: FrameTimes): VideoFrame {
    if (this.options.isVideo) return toVideoFrame(this.memory, this.painted.picture, times);
    const { width: codedWidth, height: codedHeight } = this.options;
    const size = { codedWidth, codedHeight, ...times };
    return new VideoFrame(this.pixels.fromPicture(this.painted.picture), {
      ...size,
      format: 'RGBX',
    });
  }

  /** The planes of a video frame without gaps between them, until the next one is painted. */
  packFrame(): Uint8Array<ArrayBuffer> {
    const { width, height } = this.frame;
    // Holds only for halved colours: one byte of brightness a pixel and two colours of a quarter
    // each, so 1920 × 1080 gives 3,110,400 bytes. The view lies in the painter's own memory and
    // isn't a copy.
    return this.memory.view(this.painted.picture.y.address, 1.5 * width * height);
  }

  destroy(): void {}

  /** Answers how the camera's movement has smeared the video. */
  private async paintBase(content: FrameContent): Promise<Smear | null> {
    const { stencil, frame } = this;
    const { camera, video, shutter, background, shadow, cameraBlur } = content;
    // The shape has to be cut first, as the ground is drawn with its `inner` and the smear is
    // found from its `area`.
    const isNewShape = stencil.cut(moveShape(video.shape, camera));
    const isNewGround = await this.ground.draw(background, shadow, camera, stencil.inner);
    const smear = shutter ? null : findSmear(cameraBlur, stencil.area);
    const isAnew = isNewShape || isNewGround || this.wasSmeared || !!smear || !!shutter;
    this.wasSmeared = !!smear || !!shutter;

    const area = smear ? growRect(stencil.area, findMargin(smear, stencil.area)) : stencil.area;
    // Every camera is shown in the same area, so that pictures seen by different ones match pixel
    // by pixel.
    const see = (seenBy: CameraTransform) =>
      this.video.show(video.frame, { picture: transformRect(video.picture, seenBy), area });
    if (shutter) {
      this.layVideo(await this.smear.mix(shutter, area, see), area, frame);
      return null;
    }
    const { picture, changed } = await see(camera);
    // The blurred picture is no longer what the scaler left behind, so the next call has to
    // compute the whole area again.
    if (smear) this.video.forget();
    if (isAnew) {
      this.layVideo(smear ? this.smear.blur(picture, area, smear) : picture, area, frame);
      return smear;
    }
    // Changed parts count from the corner of the area: one at x 10 in an area at x 200 lies at 210
    // in the frame.
    for (const part of changed) {
      this.layVideo(picture, area, { ...part, x: area.x + part.x, y: area.y + part.y });
    }
    return null;
  }

  /** Renews a part of the frame. */
  private layVideo(picture: PlanarPicture, origin: Rect, part: Rect): void {
    const painted = this.painted.picture;
    // The edges are blended, not copied, so they need fresh ground below them; otherwise each
    // frame would add to the last one's edge. The inner part is skipped because the video covers
    // it fully.
    for (const open of cutOut(part, this.stencil.inner)) {
      this.memory.copy(cutPicture(this.ground.picture, open), cutPicture(painted, open));
    }
    this.stencil.lay(picture, origin, painted, part);
  }

  /** Blurs what has been painted so far, also where the camera's movement has taken it. */
  private blur(
    { blurredBy, drawingScale, ...rect }: BlurredArea,
    { camera, shutter, video }: FrameContent,
    smear: Smear | null,
  ): void {
    const shape = moveShape(video.shape, camera);
    const cameras = shutter?.map((sample) => sample.camera) ?? [camera];
    // With a shutter the area spans all places the samples show it at: 50 pixels wide at x 100 and
    // at x 120 gives 100 to 170.
    const seen = uniteRects(cameras.map((seenBy) => transformRect(rect, seenBy)));
    const way = smear && findLongestWay(smear, seen);
    // Pixels move by whole ones.
    const smeared = way && growRect(seen, way.x / 2 + 1, way.y / 2 + 1);
    const place = smeared ? intersectRects(shape, smeared) : seen;
    const area = intersectRects(this.frame, touchedPixels(place));
    // A blur outside the frame has nothing to do, and neither `ImageData` nor the canvas could be
    // read without a size.
    if (area.width === 0 || area.height === 0) return;
    const pixels = this.pixels.fromPicture(cutPicture(this.painted.picture, area));
    const image = new ImageData(new Uint8ClampedArray(pixels), area.width, area.height);
    const context = new OffscreenCanvas(area.width, area.height).getContext('2d', {
      willReadFrequently: true,
    })!;
    context.putImageData(image, 0, 0);
    // The small canvas begins at the corner of the area, so place and shape are moved there from
    // the frame.
    const fromArea = <Part extends Rect>(part: Part): Part => ({
      ...part,
      x: part.x - area.x,
      y: part.y - area.y,
    });
    const scale = drawingScale * camera.scale;
    blurUnder(context, blurredBy, fromArea(place), scale, fromArea(shape));
    const patch = this.brush.show({ name: 'blur', key: [image] }, area, (target) =>
      target.drawImage(context.canvas, area.x, area.y),
    );
    this.memory.blend(patch, this.painted.cover(area));
  }

  private async paintWebcam({ frame, shape, picture, isMirrored }: PlacedVideo): Promise<void> {
    const { webcamStencil } = this;
    webcamStencil.cut(shape);
    const { area } = webcamStencil;
    // Mirrors the picture's place about the middle of the shape. With a shape at 100, 200 wide, a
    // picture from 80 to 380 comes to lie from 20 to 320.
    const x = isMirrored ? 2 * shape.x + shape.width - picture.x - picture.width : picture.x;
    const place = { picture: { ...picture, x }, area, isMirrored };
    const shown = await this.webcam.show(frame, place);
    this.painted.cover(area);
    // Laid in full, whatever has changed in it, since the layers below may have been renewed.
    webcamStencil.lay(shown.picture, area, this.painted.picture, this.frame);
  }
}

/**
 * The radius grows with the zoom too: 12 at a scale of 1.5 becomes 18.
 */
function moveShape(shape: RoundedRect, camera: CameraTransform): RoundedRect {
  return { ...transformRect(shape, camera), radius: shape.radius * camera.scale };
}
