import { transformRect } from '../EditorWindow/scene/annotations/annotationPlacement';
import { blurUnder } from '../EditorWindow/scene/annotations/drawAnnotations';
import { type CameraTransform, identityCamera } from '../EditorWindow/scene/camera/cameraTransform';
import type { CursorOverlayConfig } from '../EditorWindow/scene/cursor/cursorOverlayConfig';
import type { Size } from '../EditorWindow/scene/frame/frameLayout';
import { traceSquircleCanvasPath } from '../EditorWindow/scene/frame/squircle';
import { CursorBrush } from './CursorBrush';
import { sampleCameraBlur } from './cameraSmear';
import { createPictureCanvas, FrameCanvas } from './FrameCanvas';
import type { FrameContent, FramePainter, PlacedPicture, PlacedVideo } from './frameContent';

/**
 * Paints frames with the processor. Where there is no graphics card this is several times as fast as
 * a scene graph, and it shows the same.
 */
export class CanvasPainter implements FramePainter {
  private readonly context: CanvasRenderingContext2D;
  /** What lies under the video, which stays the same while the camera rests. */
  private readonly ground: CanvasRenderingContext2D;
  private groundKey = '';
  /** Made when the camera first moves. */
  private sample: CanvasRenderingContext2D | null = null;
  private readonly video = new FrameCanvas();
  private readonly webcam = new FrameCanvas();
  private readonly cursor = new CursorBrush();

  constructor(private readonly size: Size) {
    this.context = createPictureCanvas(size, { alpha: false });
    this.ground = createPictureCanvas(size, { alpha: false });
  }

  get canvas(): HTMLCanvasElement {
    return this.context.canvas;
  }

  async paint(content: FrameContent, cursorConfig: CursorOverlayConfig): Promise<void> {
    const { context } = this;
    const { camera, cursor, webcam, caption } = content;
    const video = await this.video.show(content.video.frame);
    const webcamPicture = webcam && (await this.webcam.show(webcam.frame));

    this.paintGround(content);
    this.paintVideo(content, video);
    if (cursor) this.cursor.paint(context, cursor, cursorConfig, camera);
    moveCamera(context, camera);
    this.paintAnnotations(content);
    context.resetTransform();
    if (webcam && webcamPicture) {
      if (webcam.shadow) drawPicture(context, webcam.shadow);
      drawVideo(context, webcam, webcamPicture);
    }
    if (caption) drawPicture(context, caption);
  }

  destroy(): void {
    // Browsers free a canvas late, and these are large.
    for (const context of [this.context, this.ground, this.sample]) {
      if (context) context.canvas.width = 0;
    }
  }

  private paintGround({ background, camera, shadow }: FrameContent): void {
    const key = [background.version, camera.scale, camera.x, camera.y].join();
    if (key === this.groundKey) return;
    this.groundKey = key;
    drawPicture(this.ground, background);
    if (!shadow) return;
    moveCamera(this.ground, camera);
    drawPicture(this.ground, shadow);
    this.ground.resetTransform();
  }

  /** While the camera moves, several pictures of its way are laid over each other. */
  private paintVideo(content: FrameContent, picture: HTMLCanvasElement): void {
    const { camera, cameraBlur, video } = content;
    const samples = content.shutter ?? sampleCameraBlur(camera, cameraBlur, this.size);
    let painted = 0;
    for (const { camera: samplePlace, weight } of samples) {
      const target = painted === 0 ? this.context : this.getSample();
      target.drawImage(this.ground.canvas, 0, 0);
      drawVideo(target, video, picture, camera, samplePlace);
      painted += weight;
      if (target === this.context) continue;
      // A picture that is shrunk and made transparent at once comes out a little darker.
      this.context.globalAlpha = weight / painted;
      this.context.drawImage(target.canvas, 0, 0);
      this.context.globalAlpha = 1;
    }
  }

  private getSample(): CanvasRenderingContext2D {
    this.sample ??= createPictureCanvas(this.size, { alpha: false });
    return this.sample;
  }

  private paintAnnotations({ annotations, camera }: FrameContent): void {
    const { context } = this;
    for (const annotation of annotations) {
      if ('image' in annotation) {
        drawPicture(context, annotation);
      } else {
        context.resetTransform();
        const { blurredBy, drawingScale } = annotation;
        const place = transformRect(annotation, camera);
        blurUnder(context, blurredBy, place, drawingScale * camera.scale);
        moveCamera(context, camera);
      }
    }
  }
}

function moveCamera(context: CanvasRenderingContext2D, { scale, x, y }: CameraTransform): void {
  context.setTransform(scale, 0, 0, scale, x, y);
}

function drawPicture(context: CanvasRenderingContext2D, picture: PlacedPicture): void {
  const { image, x, y, width, height, opacity = 1 } = picture;
  context.globalAlpha = opacity;
  context.drawImage(image, x, y, width, height);
  context.globalAlpha = 1;
}

function drawVideo(
  context: CanvasRenderingContext2D,
  { picture, shape, isMirrored }: PlacedVideo,
  image: HTMLCanvasElement,
  camera = identityCamera,
  /** The picture may be on its way behind its frame. */
  pictureCamera = camera,
): void {
  context.save();
  moveCamera(context, camera);
  traceSquircleCanvasPath(context, shape);
  context.clip();
  moveCamera(context, pictureCamera);
  if (isMirrored) {
    context.translate(2 * shape.x + shape.width, 0);
    context.scale(-1, 1);
  }
  // Plain smoothing is three times as fast and shows the same at about the picture's own size.
  const shrinking = image.width / (picture.width * pictureCamera.scale);
  context.imageSmoothingQuality = shrinking > 2 ? 'medium' : 'low';
  context.drawImage(image, picture.x, picture.y, picture.width, picture.height);
  context.restore();
}
