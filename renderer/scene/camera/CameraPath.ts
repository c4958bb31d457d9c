/*
 * Computes the camera's scale and position for a moment of the film by simulating springs in fixed
 * steps of played time. A request is turned into a step number, the simulation is carried on to
 * the step after it, and the two latest cameras are blended. Going back or far ahead starts the
 * simulation anew some steps earlier, at rest on its target there. The springs, the step and the
 * two cameras are shared state that has to move together.
 */
import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import type { ByPassage, Film } from '../../mediaTiming/film';
import { PlayedTime } from '../../mediaTiming/playedTime';
import type { AppearanceSettings } from '../../project/editFields';
import type { ZoomRegion } from '../../project/types';
import { cropCursorTelemetry } from '../cursor/cropCursorTelemetry';
import type { SceneLayout } from '../frame/frameLayout';
import { createSpringState, landSpring, settlingMs, stepSpring } from '../motion/spring';
import { cameraSpringConfig } from '../motion/springConfigs';
import { type CameraTransform, computeZoomTransform, identityCamera } from './cameraTransform';
import { STEP_MS, ZoomPath } from './ZoomPath';

type CameraSettings = Partial<
  Pick<
    AppearanceSettings,
    | 'connectZooms'
    | 'zoomInDurationMs'
    | 'zoomOutDurationMs'
    | 'zoomClassicMode'
    | 'zoomSmoothness'
    | 'cameraSpringStiffnessMultiplier'
    | 'cameraSpringDampingMultiplier'
    | 'cameraSpringMassMultiplier'
  >
>;

export interface CameraScene {
  film: Film;
  zoomRegions: ByPassage<ZoomRegion>;
  /** As recorded: the crop of the layout is applied here. */
  cursorTelemetry: readonly CursorTelemetrySample[];
  layout: Pick<SceneLayout, 'stageSize' | 'maskRect'>;
  settings: CameraSettings;
}

/** Less than this part of a step is rounding. */
const ROUNDING = 0.0001;

/**
 * Where the camera is at each moment of a film. The preview, all compositors and the native export ask
 * here. The answer depends on nothing but the moment, so that a paused preview, also after a jump, shows
 * what the film shows.
 */
export class CameraPath {
  private readonly time: PlayedTime;
  private readonly zooms: ZoomPath;
  private readonly springs = {
    scale: createSpringState(1),
    x: createSpringState(),
    y: createSpringState(),
  };
  private readonly spring;
  /** So many steps ago, it no longer matters where the camera was. */
  private readonly settlingSteps: number;
  private step = Number.NEGATIVE_INFINITY;
  private before: CameraTransform = identityCamera;
  private latest: CameraTransform = identityCamera;

  constructor(private readonly scene: CameraScene) {
    const { film, zoomRegions, cursorTelemetry, layout, settings } = scene;
    // Timeline, zooms and spring are worked out once, so a changed film, zoom or spring setting
    // needs a new path.
    this.time = new PlayedTime(film);
    const samples = settings.zoomClassicMode
      ? []
      : cropCursorTelemetry(cursorTelemetry, layout.maskRect.sourceCrop);
    this.zooms = new ZoomPath(this.time, zoomRegions, samples, settings);
    this.spring = cameraSpringConfig(settings.zoomSmoothness, {
      stiffnessMultiplier: settings.cameraSpringStiffnessMultiplier,
      dampingMultiplier: settings.cameraSpringDampingMultiplier,
      massMultiplier: settings.cameraSpringMassMultiplier,
    });
    this.settlingSteps = Math.ceil(settlingMs(this.spring) / STEP_MS);
  }

  at(passage: number, sourceMs: number): CameraTransform {
    const steps = this.time.toPlayedMs(passage, sourceMs) / STEP_MS;
    // Played time of 25 ms is 1.5 steps: whole is 1, the camera goes to step 2, and the answer
    // lies halfway between steps 1 and 2. The rounding allowance makes 2.99995 count as step 3,
    // which matters in classic mode, where nothing is blended and step 2 would show instead.
    const whole = Math.floor(steps + ROUNDING);
    this.goTo(whole + 1);
    const { before, latest } = this;
    const part = this.scene.settings.zoomClassicMode ? 0 : Math.max(0, steps - whole);
    const between = (key: keyof CameraTransform) =>
      before[key] + part * (latest[key] - before[key]);
    return { scale: between('scale'), x: between('x'), y: between('y') };
  }

  /** Since when the film has shown the recording without a break. */
  shownSince(passage: number, sourceMs: number): number {
    return this.time.momentAt(this.time.toPlayedMs(passage, sourceMs)).startMs;
  }

  private goTo(step: number): void {
    // An equal step counts as ahead and needs no work, so several requests within one step blend
    // the same pair of cameras.
    const isAhead = this.step <= step && step - this.step <= this.settlingSteps;
    if (!isAhead) {
      // With 60 settling steps and step 500, this starts at 439 and leaves 61 steps to glide. The
      // step is set before the target is looked up, because that reads it.
      this.step = Math.max(0, step - 1 - this.settlingSteps);
      this.latest = this.land(this.findTarget());
    }
    while (this.step < step) {
      this.step++;
      this.before = this.latest;
      const target = this.findTarget();
      this.latest = this.scene.settings.zoomClassicMode ? target : this.glide(target);
    }
  }

  private findTarget(): CameraTransform {
    const { stageSize, maskRect } = this.scene.layout;
    // Cheapest when steps are asked for in order; after a jump the zoom path follows the cursor
    // again from an earlier step.
    const { scale, focus, progress } = this.zooms.at(this.step);
    return computeZoomTransform({
      stageSize,
      baseMask: maskRect,
      zoomScale: scale,
      zoomProgress: progress,
      focusX: focus.cx,
      focusY: focus.cy,
    });
  }

  private land(target: CameraTransform): CameraTransform {
    const { scale, x, y } = this.springs;
    landSpring(scale, target.scale);
    landSpring(x, target.x);
    landSpring(y, target.y);
    return target;
  }

  /**
   * Moves the springs on by one step at each call, so it may run only once per step.
   */
  private glide(target: CameraTransform): CameraTransform {
    const { springs, spring } = this;
    return {
      scale: stepSpring(springs.scale, target.scale, STEP_MS, spring),
      x: stepSpring(springs.x, target.x, STEP_MS, spring),
      y: stepSpring(springs.y, target.y, STEP_MS, spring),
    };
  }
}
