/*
 * Keeps a Pixi scene whose sprites last for the whole export, and for each frame only changes what
 * they show and where. Pixels go to the card again only when an image, its version or the video
 * frame is another one. After rendering, the canvas is captured and handed to the color reader,
 * from which the finished frame is then taken, so each paint comes before its takeFrame. When the
 * card is lost, painting ends early without an error, and callers learn of it from isLost.
 */
import { type Application, Container, Graphics, ImageSource, Sprite, Texture } from 'pixi.js';
import type { CursorOverlayConfig } from '../../scene/cursor/cursorOverlayConfig';
import { traceSquircleGraphicsPath } from '../../scene/frame/squircle';
import type { RoundedRect } from '../../scene/geometry';
import { CameraScene } from '../../scene/graph/CameraScene';
import { renderScene } from '../../scene/graph/renderScene';
import { releaseSceneApplication, type SceneBackend } from '../../scene/graph/sceneApplication';
import { startSceneApplication } from '../../scene/graph/startSceneApplication';
import { findSize } from '../pixels/DecodedPicture';
import { VideoColors } from '../pixels/VideoColors';
import type { ExportRendererConfig } from '../types';
import type {
  FrameContent,
  FramePainter,
  FrameTimes,
  PlacedPicture,
  PlacedVideo,
} from './frameContent';

/** Paints frames with the graphics card. */
export class GraphicsCardPainter implements FramePainter {
  private isDeviceLost = false;
  private readonly background = new PictureSprite();
  private readonly scene = new CameraScene();
  private readonly shadow = new PictureSprite();
  private readonly video = new VideoSprite();
  private readonly annotationLayer = new Container({ label: 'annotations' });
  /**
   * Grows to the largest number of annotations shown at once; sprites are reused, not removed.
   */
  private readonly annotations: PictureSprite[] = [];
  private readonly webcam = new Container({ label: 'webcam' });
  private readonly webcamShadow = new PictureSprite();
  private readonly webcamVideo = new VideoSprite();
  private readonly webcamMask = new Graphics();
  private readonly caption = new PictureSprite();
  private arrangedShape: RoundedRect | null = null;

  static async start(
    { width, height }: ExportRendererConfig,
    backends: readonly SceneBackend[],
  ): Promise<GraphicsCardPainter> {
    // With no ticker running, the scene is drawn only when paint asks for it.
    const { application, backend } = await startSceneApplication({
      backends,
      options: {
        width,
        height,
        antialias: true,
        autoStart: false,
        sharedTicker: false,
        powerPreference: 'high-performance',
        // The painted frame is read a moment later, so it must stay in the buffer.
        preserveDrawingBuffer: true,
      },
      failure: 'No supported modern renderer was available.',
      missingWebGpu: 'WebGPU runtime is unavailable in this environment.',
    });
    return new GraphicsCardPainter(application, backend, await VideoColors.open({ width, height }));
  }

  private constructor(
    private readonly application: Application,
    readonly backend: SceneBackend,
    private readonly colors: VideoColors,
  ) {
    const { scene, webcam, webcamMask } = this;
    scene.effects.addChild(this.video.sprite);
    // At the bottom of the moved container, so that the shadow follows the camera and stays under
    // the video.
    scene.container.addChildAt(this.shadow.sprite, 0);
    const maskedWebcam = new Container({ children: [this.webcamVideo.sprite] });
    maskedWebcam.mask = webcamMask;
    // The mask is a child as well, because Pixi needs it in the scene to place it.
    webcam.addChild(this.webcamShadow.sprite, maskedWebcam, webcamMask);
    application.stage.addChild(
      this.background.sprite,
      scene.container,
      webcam,
      this.annotationLayer,
      this.caption.sprite,
    );
    const { renderer } = application;
    // Only a WebGPU renderer has a device. Its loss is announced once, through a promise, so it
    // has to be remembered; WebGL can be asked at any time.
    if ('gpu' in renderer) {
      renderer.gpu.device.lost.then(() => {
        this.isDeviceLost = true;
      });
    }
  }

  /**
   * True after the card's driver has restarted: nothing that is painted from then on can be seen.
   */
  get isLost(): boolean {
    const { renderer } = this.application;
    return this.isDeviceLost || ('gl' in renderer && renderer.gl.isContextLost());
  }

  takeFrame(times: FrameTimes): VideoFrame {
    return this.colors.takeFrame(times);
  }

  async paint(content: FrameContent, cursorConfig: CursorOverlayConfig): Promise<void> {
    const { scene } = this;
    const { camera, cameraBlur, webcam } = content;
    this.arrange(content.video.shape);
    this.background.show(content.background);
    // The annotations lie outside the scene's container, so they need the camera's movement too.
    for (const moved of [scene.container, this.annotationLayer]) {
      moved.scale.set(camera.scale);
      moved.position.set(camera.x, camera.y);
    }
    Object.assign(scene.motionBlurFilter, cameraBlur.motion);
    Object.assign(scene.zoomBlurFilter, cameraBlur.zoom);
    this.shadow.show(content.shadow);
    this.video.show(content.video);
    scene.cursor.draw(content.cursor, cursorConfig);
    this.showAnnotations(content.annotations.filter((annotation) => 'image' in annotation));
    this.webcam.visible = webcam !== null;
    if (webcam) {
      this.webcamShadow.show(webcam.shadow);
      this.webcamVideo.show(webcam);
      drawShape(this.webcamMask, webcam.shape);
    }
    this.caption.show(content.caption);
    renderScene(this.application);
    // There is nothing to read from a lost card. The caller has to check isLost, since paint
    // resolves as usual.
    if (this.isLost) return;
    // The timestamp is only a filler: the frame's times are given to takeFrame.
    const painted = new VideoFrame(this.application.canvas, { timestamp: 0, alpha: 'discard' });
    // Closed even when reading fails, because an open VideoFrame holds on to its memory.
    await this.colors.read(painted).finally(() => painted.close());
  }

  destroy(): void {
    this.scene.destroy();
    releaseSceneApplication(this.application, 'export renderer');
    // Destroying the application leaves these alone, because it shares the cursor's textures with
    // other renderers.
    for (const part of [
      this.background,
      this.shadow,
      this.video,
      ...this.annotations,
      this.webcamShadow,
      this.webcamVideo,
      this.caption,
    ]) {
      part.destroyTexture();
    }
  }

  private arrange(shape: RoundedRect): void {
    // Only the first shape counts. ExportScene works it out once, so it is the same for every
    // frame.
    if (this.arrangedShape) return;
    this.arrangedShape = shape;
    const { width, height, resolution } = this.application.renderer;
    const stageSize = { width, height };
    this.scene.arrange({ stageSize, shape, resolution, hasMotionBlur: true });
  }

  private showAnnotations(pictures: PlacedPicture[]): void {
    while (this.annotations.length < pictures.length) {
      const picture = new PictureSprite();
      this.annotations.push(picture);
      this.annotationLayer.addChild(picture.sprite);
    }
    for (const [index, picture] of this.annotations.entries()) {
      // Sprites without a picture are hidden. After three annotations, a frame with one hides the
      // second and third but keeps their textures.
      picture.show(pictures[index] ?? null);
    }
  }
}

function drawShape(graphics: Graphics, shape: RoundedRect): void {
  graphics.clear();
  traceSquircleGraphicsPath(graphics, shape);
  graphics.fill(0xffffff);
}

/**
 * Shows a still picture and uploads it only when needed. An image that was uploaded once may be
 * closed by its owner, as BackgroundLayer does, as long as the same object and version keep
 * coming.
 */
class PictureSprite {
  readonly sprite = new Sprite();
  private image: PlacedPicture['image'] | null = null;
  private version: number | undefined;
  private texture: Texture | null = null;

  show(picture: PlacedPicture | null): void {
    const { sprite } = this;
    sprite.visible = picture !== null;
    if (!picture) return;
    const { image, version, x, y, width, height, opacity = 1 } = picture;
    if (image !== this.image) {
      const previous = this.texture;
      this.image = image;
      this.texture = new Texture({ source: new ImageSource({ resource: image }) });
      sprite.texture = this.texture;
      // Destroyed only after the sprite has the new texture, so that it never points to a dead
      // one. The argument frees the source along with it.
      previous?.destroy(true);
    } else if (version !== this.version) {
      // The same canvas can be drawn anew: BackgroundLayer then raises its version, and the pixels
      // are uploaded again.
      this.texture?.source.update();
    }
    this.version = version;
    sprite.position.set(x, y);
    // Pixi turns the size into a scale by the texture's own size, so the texture has to be set
    // before.
    sprite.setSize(width, height);
    sprite.alpha = opacity;
  }

  /**
   * Comes last: the image is still remembered, so showing it again wouldn't make a new texture.
   */
  destroyTexture(): void {
    this.texture?.destroy(true);
    this.texture = null;
  }
}

/**
 * Shows decoded frames through one texture, whose source gets another frame each time.
 */
class VideoSprite {
  private readonly source = new ImageSource({ alphaMode: 'no-premultiply-alpha' });
  private readonly texture = new Texture({ source: this.source });
  readonly sprite = new Sprite(this.texture);
  private frame: VideoFrame | null = null;
  private pixels: VideoFrame | null = null;

  show({ frame, picture, shape, isMirrored }: PlacedVideo): void {
    const { sprite } = this;
    const { width, height } = findSize(frame);
    if (frame !== this.frame) {
      this.pixels?.close();
      // A card gets the pixels as they are stored, and those of some films are wide.
      this.pixels = new VideoFrame(frame, { displayWidth: width, displayHeight: height });
      // The copy has its own hold on the pixels and must be closed separately: here when the next
      // frame comes, or in destroyTexture for the last one.
      this.frame = frame;
      this.source.resource = this.pixels;
      this.source.update();
    }
    // A negative scale draws to the left, so a mirrored picture is placed by its right edge. For a
    // shape at 100 that is 200 wide and a picture from 90 to 330, x is 310 and the picture covers
    // 70 to 310.
    const x = isMirrored ? 2 * shape.x + shape.width - picture.x : picture.x;
    sprite.position.set(x, picture.y);
    // Width and height are scaled separately, which gives wide pixels their shape: 720 stored
    // columns shown 960 wide are stretched by 1.33.
    sprite.scale.set(((isMirrored ? -1 : 1) * picture.width) / width, picture.height / height);
  }

  destroyTexture(): void {
    this.texture.destroy(true);
    this.pixels?.close();
  }
}
