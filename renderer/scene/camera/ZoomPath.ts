import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import type { ByPassage } from '../../mediaTiming/film';
import type { PlayedMoment, PlayedTime } from '../../mediaTiming/playedTime';
import type { ZoomRegion } from '../../project/types';
import { ActiveZooms } from './ActiveZooms';
import { computeZoomState, type ZoomState } from './computeZoomState';
import { type ActiveZoom, noZoom, type ZoomOptions } from './findActiveZoomRegion';
import { type CursorFollowCameraState, createCursorFollowCameraState } from './followCursor';

/** As often as a screen shows pictures. */
export const STEP_MS = 1000 / 60;

/** Steps from one note to the next: following a cursor can be taken up again there. */
const STEPS_PER_NOTE = 60;
/** Steps from one place where a zoom may have begun to the next; a part of those between notes. */
const STEPS_BACK = 12;

/**
 * What the zooms of a film show. Where a zoom that follows the cursor looks depends on all the moments
 * at which it has looked at the cursor before. So these are the same for everybody who asks, steps of the
 * film, whether it is played, paused or exported.
 */
export class ZoomPath {
  private readonly zooms: readonly ActiveZooms[];
  private follow = createCursorFollowCameraState();
  private nextStep = 0;
  /** What was remembered before a step within a zoom. */
  private readonly notes = new Map<number, CursorFollowCameraState>();

  constructor(
    private readonly time: PlayedTime,
    zoomRegions: ByPassage<ZoomRegion>,
    /** As fractions of the visible video: pass it through `cropCursorTelemetry`. */
    private readonly cursorTelemetry: readonly CursorTelemetrySample[],
    options: ZoomOptions,
  ) {
    this.zooms = zoomRegions.map((regions) => new ActiveZooms(regions, options));
  }

  at(step: number): ZoomState {
    if (step !== this.nextStep) this.followUpTo(step);
    return this.take();
  }

  /** Goes over the cursor's way again, from a note or from before the zoom. */
  private followUpTo(step: number): void {
    const { notes } = this;
    let from = step - (step % STEPS_BACK);
    const isZoomed = () => this.findZoom(this.time.momentAt(from * STEP_MS)).region !== null;
    while (from > 0 && !notes.has(from) && isZoomed()) from -= STEPS_BACK;
    this.follow = { ...(notes.get(from) ?? createCursorFollowCameraState()) };
    this.nextStep = from;
    while (this.nextStep < step) this.take();
  }

  private take(): ZoomState {
    const { follow, nextStep, cursorTelemetry } = this;
    if (nextStep % STEPS_PER_NOTE === 0 && follow.initialized) {
      this.notes.set(nextStep, { ...follow });
    }
    this.nextStep++;
    const moment = this.time.momentAt(nextStep * STEP_MS);
    return computeZoomState({
      active: this.findZoom(moment),
      timeMs: moment.sourceMs,
      seenUntilMs: moment.endMs,
      cursorTelemetry,
      cursorFollowCamera: follow,
    });
  }

  private findZoom({ passage, sourceMs }: PlayedMoment): ActiveZoom {
    return this.zooms[passage]?.at(sourceMs) ?? noZoom;
  }
}
