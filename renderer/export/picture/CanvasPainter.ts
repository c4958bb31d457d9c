/*
 * Builds one output frame on a 2D canvas, from the bottom up. Background and shadow go onto a
 * ground canvas of their own, which is repainted only when its key changes; it is then copied to
 * the output, and the video, cursor, annotations, webcam and caption follow. Camera samples decide
 * how the video is drawn: one gives a sharp picture, several are blended over the ground first. So
 * the ground has to be ready before the video is painted, and each step must leave the transform
 * as the next expects it.
 */
import { transformRect } from '../../scene/annotations/annotationPlacement';
import { blurUnder } from '../../scene/annotations/drawAnnotations';
import { type CameraTransform, identityCamera } from '../../scene/camera/cameraTransform';
import type { CursorOverlayConfig } from '../../scene/cursor/cursorOverlayConfig';
import type { Size } from '../../scene/frame/frameLayout';
import { traceSquircleCanvasPath } from '../../scene/frame/squircle';
import type { Rect } from '../../scene/geometry';
import { CursorBrush } from './CursorBrush';
import { sampleCameraBlur } from './cameraSmear';
import { createPictureCanvas, FrameCanvas } from './FrameCanvas';
import type {
  CameraSample,
  FrameContent,
  FramePainter,
  PlacedPicture,
  PlacedVideo,
} from './frameContent';
import { coveredPixels, cutOut, intersectRects } from './pixelRects';
import { SmearBrush } from './SmearBrush';

/**
 * Paints frames with the processor. Where there is no graphics card this is several times as fast as
 * a scene graph, and it shows the same.
 */
export class CanvasPainter implements FramePainter {
  private readonly context: CanvasRenderingContext2D;
  /** What lies under the video, which stays the same while the camera rests. */
  private readonly ground: CanvasRenderingContext2D;
  /**
   * Tells which background version, camera and hidden area the ground was last painted for.
   */
  private groundKey = '';
  /** Made when the camera first moves. */
  private smear: SmearBrush | null = null;
  /**
   * The video and the webcam each have a canvas, because a FrameCanvas remembers only the frame it
   * showed last.
   */
  private readonly video = new FrameCanvas();
  private readonly webcam = new FrameCanvas();
  private readonly cursor = new CursorBrush();

  constructor(private readonly size: Size) {
    this.context = createPictureCanvas(size, { alpha: false });
    this.ground = createPictureCanvas(size, { alpha: false });
  }

  /**
   * The same canvas for every frame, so its pixels have to be read before the next paint.
   */
  get canvas(): HTMLCanvasElement {
    return this.context.canvas;
  }

  async paint(content: FrameContent, cursorConfig: CursorOverlayConfig): Promise<void> {
    const { context } = this;
    const { camera, cursor, webcam, caption } = content;
    // Both pictures are awaited before anything is drawn. The rest runs without a pause, so other
    // code can't find the canvas half painted.
    const video = await this.video.show(content.video.frame);
    const webcamPicture = webcam && (await this.webcam.show(webcam.frame));

    // Samples that come with the content take the place of those derived from the camera's blur.
    const samples = content.shutter ?? sampleCameraBlur(camera, content.cameraBlur, this.size);
    this.paintGround(content, this.findHiddenGround(content, samples));
    context.drawImage(this.ground.canvas, 0, 0);
    this.paintVideo(content.video, video, camera, samples);
    // The brush gets the camera as an argument and needs the context untransformed, so this comes
    // before moveCamera.
    if (cursor) this.cursor.paint(context, cursor, cursorConfig, camera);
    moveCamera(context, camera);
    this.paintAnnotations(content);
    // Webcam and caption are placed in output pixels and don't follow the camera.
    context.resetTransform();
    if (webcam && webcamPicture) {
      if (webcam.shadow) drawPicture(context, webcam.shadow);
      drawVideo(context, webcam, webcamPicture);
    }
    if (caption) drawPicture(context, caption);
  }

  destroy(): void {
    // Browsers free a canvas late, and these are large.
    for (const { canvas } of [this.context, this.ground]) canvas.width = 0;
    this.smear?.destroy();
  }

  /** The pixels over which the video lies, wherever the camera takes it. */
  private findHiddenGround(
    { camera, video: { shape, picture } }: FrameContent,
    samples: readonly CameraSample[],
  ): Rect {
    // Rounded corners leave less than this part of their radius open.
    const margin = 0.3 * shape.radius * camera.scale + 1;
    // A pixel counts as hidden only if the picture covers it in every sample, and the shape does
    // at the frame's own camera; elsewhere the ground may shine through. With a radius of 20 and a
    // camera scale of 1.5, the margin for the corners is 0.3 * 20 * 1.5 + 1 = 10 pixels.
    return samples
      .map((sample) => coveredPixels(transformRect(picture, sample.camera), 1))
      .reduce(intersectRects, coveredPixels(transformRect(shape, camera), margin));
  }

  private paintGround({ background, camera, shadow }: FrameContent, hidden: Rect): void {
    const { scale, x, y } = camera;
    // The hidden area belongs to the key because the shadow is left out there: other samples can
    // uncover a part that was never painted. The shadow itself isn't in the key, so it has to stay
    // the same for all frames.
    const key = [background.version, scale, x, y, ...Object.values(hidden)].join();
    if (key === this.groundKey) return;
    this.groundKey = key;
    drawPicture(this.ground, background);
    if (!shadow) return;
    // Most of the shadow lies under the video, and a magnified one takes as long as the video itself.
    for (const part of cutOut({ x: 0, y: 0, ...this.size }, hidden)) {
      drawPart(this.ground, shadow, camera, part);
    }
  }

  private paintVideo(
    video: PlacedVideo,
    image: HTMLCanvasElement,
    camera: CameraTransform,
    samples: readonly CameraSample[],
  ): void {
    const { context } = this;
    if (samples.length === 1) {
      drawVideo(context, video, image, camera);
      return;
    }
    // The blend takes in the ground's pixels, so paintGround must have run for this frame.
    this.smear ??= new SmearBrush(this.size);
    const source = { image, picture: video.picture };
    const blended = this.smear.blend(source, this.ground.canvas, camera, samples);
    context.save();
    clipToShape(context, video, camera);
    // A clip stays where it was set when the transform changes. The blended picture is in output
    // pixels already and mustn't be moved again.
    context.resetTransform();
    context.drawImage(blended, 0, 0);
    context.restore();
  }

  private paintAnnotations({ annotations, camera }: FrameContent): void {
    const { context } = this;
    for (const annotation of annotations) {
      if ('image' in annotation) {
        drawPicture(context, annotation);
      } else {
        // The place has been through the camera already, so the context must not apply it a second
        // time. Afterwards the camera is set again for the next annotation.
        context.resetTransform();
        const { blurredBy, drawingScale } = annotation;
        const place = transformRect(annotation, camera);
        blurUnder(context, blurredBy, place, drawingScale * camera.scale);
        moveCamera(context, camera);
      }
    }
  }
}

/**
 * Replaces the transform instead of adding to it. With scale 2 and x -300, a point at 200 lands at
 * 100.
 */
function moveCamera(context: CanvasRenderingContext2D, { scale, x, y }: CameraTransform): void {
  context.setTransform(scale, 0, 0, scale, x, y);
}

function drawPicture(context: CanvasRenderingContext2D, picture: PlacedPicture): void {
  const { image, x, y, width, height, opacity = 1 } = picture;
  context.globalAlpha = opacity;
  context.drawImage(image, x, y, width, height);
  // Other drawing here counts on full opacity.
  context.globalAlpha = 1;
}

/** What a part of the frame shows of a picture that the camera moves. */
function drawPart(
  context: CanvasRenderingContext2D,
  picture: PlacedPicture,
  camera: CameraTransform,
  part: Rect,
): void {
  const { image } = picture;
  const place = transformRect(picture, camera);
  const { x, y, width, height } = intersectRects(part, place);
  if (width === 0 || height === 0) return;
  // Image pixels for each output pixel. If an image 400 wide is shown 800 wide from x = 100, a
  // part that starts at 300 and is 200 wide reads from (300 - 100) * 0.5 = 100, over 100 pixels.
  const [scaleX, scaleY] = [image.width / place.width, image.height / place.height];
  context.drawImage(
    image,
    (x - place.x) * scaleX,
    (y - place.y) * scaleY,
    width * scaleX,
    height * scaleY,
    x,
    y,
    width,
    height,
  );
}

/**
 * Leaves both the clip and the camera's transform on the context, so callers save before and
 * restore after.
 */
function clipToShape(
  context: CanvasRenderingContext2D,
  { shape }: PlacedVideo,
  camera: CameraTransform,
): void {
  moveCamera(context, camera);
  traceSquircleCanvasPath(context, shape);
  context.clip();
}

function drawVideo(
  context: CanvasRenderingContext2D,
  video: PlacedVideo,
  image: HTMLCanvasElement,
  camera = identityCamera,
): void {
  const { picture, shape, isMirrored } = video;
  context.save();
  clipToShape(context, video, camera);
  if (isMirrored) {
    // Mirrors about the middle of the shape: with x 100 and width 200, 100 lands at 300 and 300 at
    // 100. The clip is set before, so the shape itself isn't turned.
    context.translate(2 * shape.x + shape.width, 0);
    context.scale(-1, 1);
  }
  // Plain smoothing is three times as fast and shows the same at about the picture's own size.
  const shrinking = image.width / (picture.width * camera.scale);
  // A 3840 pixel wide image shown 960 wide is shrunk 4 times and gets the better smoothing; at a
  // camera scale of 2 it is shrunk just 2 times and doesn't.
  context.imageSmoothingQuality = shrinking > 2 ? 'medium' : 'low';
  context.drawImage(image, picture.x, picture.y, picture.width, picture.height);
  context.restore();
}
