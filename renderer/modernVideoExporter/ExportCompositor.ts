/*
 * Turns the frames of an export into a painted canvas in two steps: the scene composes the content
 * for the frame's times, then the painter draws it with the scene's cursor settings. `initialize`
 * has to finish before a frame is rendered or the canvas is asked for, since until then a part is
 * missing and both calls throw. After `destroy` they throw again.
 */
import type { ExportRendererConfig, FrameCompositor } from '../EditorWindow/export/types';
import { ExportScene } from './ExportScene';
import type { FramePainter } from './frameContent';

/** Draws the frames of one export or thumbnail, in their order. */
export class ExportCompositor<Painter extends FramePainter = FramePainter>
  implements FrameCompositor
{
  private scene: ExportScene | null = null;
  private painter: Painter | null = null;
  private isDestroyed = false;

  constructor(
    protected readonly config: ExportRendererConfig,
    private readonly createPainter: (config: ExportRendererConfig) => Painter | Promise<Painter>,
  ) {}

  async initialize(): Promise<void> {
    this.painter = await this.createPainter(this.config);
    this.scene = await ExportScene.open(this.config);
    // A `destroy` during the awaits above finds only the parts that exist by then, so a second
    // call here releases those that came later.
    if (this.isDestroyed) this.destroy();
  }

  async renderFrame(
    frame: VideoFrame,
    contentTimeUs: number,
    cursorTimeUs = contentTimeUs,
    /** A frame without a duration stands for itself: nothing moves towards it. */
    frameDurationUs = 0,
    backgroundTimeUs = contentTimeUs,
  ): Promise<void> {
    const { scene, painter } = this.getParts();
    // Times arrive in microseconds and the scene takes milliseconds: 1,500,000 becomes 1500. Only
    // the background's time is kept from going below 0.
    const content = await scene.compose(frame, {
      timeMs: contentTimeUs / 1000,
      cursorTimeMs: cursorTimeUs / 1000,
      backgroundMs: Math.max(0, backgroundTimeUs / 1000),
      frameDurationMs: frameDurationUs / 1000,
    });
    await painter.paint(content, scene.cursorConfig);
  }

  getCanvas(): HTMLCanvasElement {
    return this.getParts().painter.canvas;
  }

  destroy(): void {
    this.isDestroyed = true;
    this.scene?.close();
    this.painter?.destroy();
    this.scene = null;
    this.painter = null;
  }

  protected getParts() {
    const { scene, painter } = this;
    if (!scene || !painter) throw new Error('Renderer not initialized');
    return { scene, painter };
  }
}
