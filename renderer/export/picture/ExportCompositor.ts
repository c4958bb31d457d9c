/*
 * Runs the way from a decoded picture to a painted frame: the script works out what is seen at a
 * moment, the scene adds videos, background and shadow, and the painter draws the result. The
 * painter comes from a function given to the constructor, so the same steps serve different ways
 * of painting. Initialization has to finish before a frame is drawn or taken; until then, and
 * after destruction, asking for the parts throws.
 */
import type { FilmMoment } from '../../mediaTiming/filmFrames';
import {
  getTemporalMotionBlurConfig,
  type TemporalMotionBlurConfig,
} from '../../project/temporalMotionBlur';
import type { ExportRendererConfig, FrameCompositor } from '../types';
import { ExportScene } from './ExportScene';
import type { FramePainter, FrameTimes } from './frameContent';
import { SceneLayers } from './SceneLayers';
import { SceneScript } from './SceneScript';

/** Draws the frames of one export or thumbnail, in their order. */
export class ExportCompositor<Painter extends FramePainter = FramePainter>
  implements FrameCompositor
{
  private script: SceneScript | null = null;
  private scene: ExportScene | null = null;
  private painter: Painter | null = null;
  private isDestroyed = false;

  constructor(
    protected readonly config: ExportRendererConfig,
    private readonly createPainter: (config: ExportRendererConfig) => Painter | Promise<Painter>,
  ) {}

  async initialize(): Promise<void> {
    this.painter = await this.createPainter(this.config);
    const [script, layers] = await Promise.all([
      SceneScript.open(this.config),
      SceneLayers.open(this.config),
    ]);
    this.script = script;
    this.scene = new ExportScene(this.config, layers);
    // If destroy was called while something was still loading, it couldn't free what arrived
    // later, so it runs again. It can be repeated, because it forgets each part it has closed.
    if (this.isDestroyed) this.destroy();
  }

  async renderFrame(picture: VideoFrame, moment: FilmMoment): Promise<void> {
    await this.draw(picture, moment);
  }

  /**
   * Draws a frame as a film camera takes it: all that was seen while the shutter was open, added up.
   * False, with nothing drawn, when the edit doesn't ask for it. No export calls it yet.
   */
  async renderTemporalMotionBlurFrame(picture: VideoFrame, moment: FilmMoment): Promise<boolean> {
    const { zoomTemporalMotionBlur, zoomMotionBlurSampleCount, zoomMotionBlurShutterFraction } =
      this.config;
    const shutter = getTemporalMotionBlurConfig(zoomTemporalMotionBlur, {
      sampleCount: zoomMotionBlurSampleCount,
      shutterFraction: zoomMotionBlurShutterFraction,
    });
    // After false the canvas still holds the frame before, so the caller has to draw this one with
    // renderFrame.
    if (shutter) await this.draw(picture, moment, shutter);
    return shutter !== null;
  }

  takeFrame(times: FrameTimes): VideoFrame {
    return this.getParts().painter.takeFrame(times);
  }

  destroy(): void {
    this.isDestroyed = true;
    this.scene?.close();
    this.painter?.destroy();
    this.scene = null;
    this.painter = null;
  }

  private async draw(
    picture: VideoFrame,
    moment: FilmMoment,
    shutter?: TemporalMotionBlurConfig,
  ): Promise<void> {
    const { script, scene, painter } = this.getParts();
    // A VideoFrame's timestamp is in microseconds and the script gets milliseconds: 2,500,000
    // becomes 2500.
    const written = await script.write(moment, picture.timestamp / 1000, shutter);
    const content = await scene.compose(picture, written);
    await painter.paint(content, scene.cursorConfig);
  }

  protected getParts() {
    const { script, scene, painter } = this;
    if (!script || !scene || !painter) throw new Error('Renderer not initialized');
    return { script, scene, painter };
  }
}
