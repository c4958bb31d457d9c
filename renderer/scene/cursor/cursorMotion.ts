import type { CursorTelemetrySample, CursorType } from '../../../bridge/records/recording';
import { REFERENCE_FRAME_WIDTH } from '../../project/frameDefaults';
import type { ZoomFocus } from '../../project/types';
import type { MaskRect } from '../frame/frameLayout';
import type { Point } from '../geometry';
import { type MotionBlurVector, motionBlurVector } from '../motion/motionBlurVector';
import { createSpringState, resetSpringState, stepSpring } from '../motion/spring';
import { type ClickRing, clickRings } from './clickEffect';
import { mapPointIntoCrop } from './cropCursorTelemetry';
import type { CursorOverlayConfig } from './cursorOverlayConfig';
import { getCursorStyleLook } from './cursorStyles';
import { cursorSwayTarget, swaySpringConfig } from './cursorSway';
import { interpolateCursorPosition } from './interpolateCursorPosition';
import { SmoothedCursorState } from './smoothedCursorState';
import { cursorTypeAt, latestClickAt } from './telemetryIndex';

/** The cursor of one frame, in stage pixels, without the camera. */
export interface CursorFrame {
  /** Null while only a click effect shows. */
  cursor: {
    /** Where it points. */
    x: number;
    y: number;
    height: number;
    /** Radians, clockwise. */
    rotation: number;
    type: CursorType;
  } | null;
  click: { x: number; y: number; rings: ClickRing[] } | null;
  motionBlur: MotionBlurVector | null;
}

/**
 * The cursor's springs aim at where it was recorded at each step, so the way they take depends on the
 * steps. With these, a preview takes the same as an export of any frame rate or speed.
 */
const LONGEST_STEP_MS = 1000 / 60;
/** So long ago, it no longer matters where the cursor was. */
const SETTLING_MS = 1000;
/** After a longer time without a cursor it appears where it is, instead of flying there. */
const LONGEST_GLIDE_MS = 100;
const SMALLEST_BOUNCE_SCALE = 0.72;
const BLUR_GAIN = 2;

function viewportScaleFactor(width: number, floor = 0): number {
  return Math.max(floor, Math.max(0, width) / REFERENCE_FRAME_WIDTH);
}

/** How far the shrinking after a click (1 to 0) and the click effect (1 to 0) have come. */
function clickProgress(elapsedMs: number, config: CursorOverlayConfig) {
  const bounceMs = config.clickBounceDuration;
  // The effect begins while the cursor is at its smallest.
  const effectElapsedMs = elapsedMs - bounceMs / 2;
  const isEffectRunning = effectElapsedMs >= 0 && effectElapsedMs <= config.clickEffectDurationMs;
  return {
    bounce: elapsedMs <= bounceMs ? 1 - elapsedMs / bounceMs : 0,
    effect: isEffectRunning ? 1 - effectElapsedMs / config.clickEffectDurationMs : 0,
  };
}

/**
 * Turns the recorded cursor into the one that is drawn: smoothed, leaning, shrinking with each click.
 * It remembers the frames before, so each renderer has one of its own and steps it by the content's
 * time.
 */
export class CursorMotion {
  private readonly smoothed: SmoothedCursorState;
  private readonly swaySpring = createSpringState();
  /** Where the cursor was drawn in the frame before, if it was. */
  private lastPoint: Point | null = null;
  /** When it was last drawn. */
  private lastTimeMs: number | null = null;
  /** When the latest frame was, with a cursor or without. */
  private frameTimeMs: number | null = null;
  /** A click before that isn't seen, so its rings aren't either. */
  private shownSinceMs = Number.NEGATIVE_INFINITY;
  private currentConfig: CursorOverlayConfig;

  constructor(config: CursorOverlayConfig) {
    this.currentConfig = config;
    this.smoothed = new SmoothedCursorState(config);
  }

  get config(): CursorOverlayConfig {
    return this.currentConfig;
  }

  set config(config: CursorOverlayConfig) {
    this.currentConfig = config;
    this.smoothed.smoothingFactor = config.smoothingFactor;
    this.smoothed.springTuning = config.springTuning;
  }

  /**
   * The cursor as a film shows it. After a jump, `shownSinceMs` tells since when the film has shown the
   * recording without a break: the cursor may still be on its way from there.
   */
  moveTo(
    samples: readonly CursorTelemetrySample[],
    timeMs: number,
    maskRect: MaskRect,
    showCursor: boolean,
    shownSinceMs: number | null,
  ): CursorFrame | null {
    const isJump = shownSinceMs !== null || this.frameTimeMs === null;
    const knownMs = shownSinceMs ?? this.frameTimeMs ?? timeMs;
    const fromMs = Math.min(timeMs, Math.max(knownMs, timeMs - SETTLING_MS));
    this.frameTimeMs = timeMs;
    this.shownSinceMs = shownSinceMs ?? this.shownSinceMs;
    let frame = isJump ? this.advance(samples, fromMs, maskRect, showCursor, true) : null;
    // A frame may also be drawn again.
    const fewest = isJump ? 0 : 1;
    const steps = Math.max(fewest, Math.ceil((timeMs - fromMs) / LONGEST_STEP_MS - 0.01));
    for (let left = steps - 1; left >= 0; left--) {
      const stepMs = timeMs - (left * (timeMs - fromMs)) / steps;
      frame = this.advance(samples, stepMs, maskRect, showCursor);
    }
    return frame;
  }

  /** `samples` and `timeMs` are on the same clock. `isSnapping` makes the cursor jump. */
  advance(
    samples: readonly CursorTelemetrySample[],
    timeMs: number,
    maskRect: MaskRect,
    showCursor: boolean,
    isSnapping = false,
  ): CursorFrame | null {
    if (!(maskRect.width > 0 && maskRect.height > 0)) return this.rest();

    const { config } = this;
    const recorded = showCursor ? interpolateCursorPosition(samples, timeMs) : null;
    const size =
      config.dotRadius *
      viewportScaleFactor(maskRect.width, config.minViewportScale) *
      (getCursorStyleLook(config.style).scale ?? 1);
    const latestClick = latestClickAt(samples, timeMs);
    const clickSample = latestClick && latestClick.timeMs >= this.shownSinceMs ? latestClick : null;
    const progress = clickProgress(
      clickSample ? timeMs - clickSample.timeMs : Number.POSITIVE_INFINITY,
      config,
    );
    const click = clickSample ? this.describeClick(clickSample, maskRect, size, progress) : null;
    if (!recorded || !mapPointIntoCrop(recorded, maskRect.sourceCrop).visible) {
      this.rest();
      return click && { cursor: null, click, motionBlur: null };
    }

    const isJump =
      isSnapping ||
      (this.lastTimeMs !== null && Math.abs(timeMs - this.lastTimeMs) > LONGEST_GLIDE_MS);
    this.follow(recorded, timeMs, isJump);
    const { x: cx, y: cy } = this.smoothed;
    const point = toStage(mapPointIntoCrop({ cx, cy }, maskRect.sourceCrop), maskRect);
    const previous = isJump ? null : this.lastPoint;
    const elapsedMs = timeMs - (this.lastTimeMs ?? timeMs);
    const frame: CursorFrame = {
      cursor: {
        ...point,
        height: size * this.bounceScale(progress.bounce),
        rotation: this.lean(point, previous, elapsedMs),
        type: cursorTypeAt(samples, timeMs),
      },
      click,
      motionBlur: this.blur(point, previous, elapsedMs),
    };
    this.lastPoint = point;
    this.lastTimeMs = timeMs;
    return frame;
  }

  /** The next frame shows the cursor where it was recorded. */
  reset(): void {
    this.smoothed.reset();
    this.lastTimeMs = null;
    this.rest();
  }

  private rest(): null {
    this.lastPoint = null;
    resetSpringState(this.swaySpring, 0);
    return null;
  }

  private follow(recorded: ZoomFocus, timeMs: number, isJump: boolean): void {
    const { cx, cy } = recorded;
    if (!isJump) {
      this.smoothed.update(cx, cy, timeMs);
      return;
    }
    this.smoothed.snapTo(cx, cy, timeMs);
    resetSpringState(this.swaySpring, 0);
  }

  private bounceScale(bounce: number): number {
    const shrink = Math.sin(bounce * Math.PI) * 0.08 * this.config.clickBounce;
    return Math.max(SMALLEST_BOUNCE_SCALE, 1 - shrink);
  }

  private describeClick(
    sample: CursorTelemetrySample,
    maskRect: MaskRect,
    size: number,
    progress: { effect: number },
  ): CursorFrame['click'] {
    const { clickEffect, clickEffectScale, clickEffectOpacity } = this.config;
    const place = mapPointIntoCrop(sample, maskRect.sourceCrop);
    if (!place.visible) return null;
    const rings = clickRings(
      clickEffect,
      size,
      progress.effect,
      clickEffectScale,
      clickEffectOpacity,
    );
    return rings.length > 0 ? { ...toStage(place, maskRect), rings } : null;
  }

  private lean(point: Point, previous: Point | null, elapsedMs: number): number {
    const { sway, smoothingFactor, springTuning } = this.config;
    const target = previous
      ? cursorSwayTarget(point.x - previous.x, point.y - previous.y, elapsedMs, sway)
      : 0;
    const stepMs = previous ? Math.max(1, elapsedMs) : 1000 / 60;
    const config = swaySpringConfig(smoothingFactor, springTuning);
    const rotation = stepSpring(this.swaySpring, target, stepMs, config);
    return target === 0 && Math.abs(rotation) < 0.0001 ? 0 : rotation;
  }

  private blur(point: Point, previous: Point | null, elapsedMs: number): MotionBlurVector | null {
    const { motionBlur } = this.config;
    if (!previous || motionBlur <= 0) return null;
    const delta = { x: point.x - previous.x, y: point.y - previous.y };
    return motionBlurVector(delta, motionBlur, Math.max(1, elapsedMs) / 1000, BLUR_GAIN);
  }
}

function toStage({ cx, cy }: ZoomFocus, mask: MaskRect): Point {
  return { x: mask.x + cx * mask.width, y: mask.y + cy * mask.height };
}
