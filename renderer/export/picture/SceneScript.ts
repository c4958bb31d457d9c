import type { SourceMs } from '../../mediaTiming/clocks';
import type { FilmMoment } from '../../mediaTiming/filmFrames';
import type { TemporalMotionBlurConfig } from '../../project/temporalMotionBlur';
import { preloadCursorAssets } from '../../scene/cursor/cursorAssets';
import { computeFrameLayout, toSceneLayout } from '../../scene/frame/frameLayout';
import type { ExportRendererConfig } from '../types';
import type { FrameScript } from './frameContent';
import { OverlayPictures } from './OverlayPictures';
import { SceneMotion } from './SceneMotion';

/**
 * Says for one frame after another where camera and cursor are, and which texts are seen. All that needs
 * the page, or the frames before, is done here; videos are added by an `ExportScene`, in any thread.
 */
export class SceneScript {
  private constructor(
    private readonly motion: SceneMotion,
    private readonly overlays: OverlayPictures,
    private readonly hasCursor: boolean,
  ) {}

  static async open(config: ExportRendererConfig): Promise<SceneScript> {
    const layout = toSceneLayout(config, computeFrameLayout(config));
    const [hasCursor, overlays] = await Promise.all([
      loadCursor(),
      OverlayPictures.prepare(config, layout.maskRect),
    ]);
    return new SceneScript(new SceneMotion(config, layout), overlays, hasCursor);
  }

  /** `pictureMs` is the time of the picture that the frame shows, in the recording. */
  async write(
    moment: FilmMoment,
    pictureMs: SourceMs,
    shutter?: TemporalMotionBlurConfig,
  ): Promise<FrameScript> {
    const { overlays, motion, hasCursor } = this;
    const { sourceMs, outputMs, durationMs, passage } = moment;
    const { camera, cameraBlur, cursor } = motion.advance(moment);
    return {
      sourceMs,
      outputMs,
      camera,
      cameraBlur,
      shutter: shutter && motion.sampleShutter(durationMs, shutter),
      cursor: hasCursor ? cursor : null,
      annotations: await overlays.annotationsAt(moment, pictureMs, camera.scale),
      caption: overlays.captionAt(passage, outputMs),
    };
  }
}

/** When the cursor's images can't be loaded, the edit is exported without a cursor. */
async function loadCursor(): Promise<boolean> {
  try {
    await preloadCursorAssets();
    return true;
  } catch (error) {
    console.warn('The cursor images could not be loaded.', error);
    return false;
  }
}
