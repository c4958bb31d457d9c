/*
 * Works out from two successive cameras how the picture is to be blurred. cameraQuad lays the
 * video's rectangle on the screen for each of them, and analyzeCameraMotion compares the two
 * quads. It first settles on one kind of motion, a zoom going before a pan, and only that kind can
 * get a blur other than zero. Nothing is kept between calls, so the caller has to supply the quad
 * of the frame before.
 */
import type { ZoomMotionBlurTuning } from '../../project/types';
import { DEFAULT_ZOOM_MOTION_BLUR_TUNING } from '../../project/zoomDefaults';
import type { Size } from '../frame/frameLayout';
import type { Point, Rect } from '../geometry';
import { frameRateFactor, motionBlurVector } from '../motion/motionBlurVector';
import type { CameraTransform } from './cameraTransform';

/** Where the video's rectangle lies on the screen under a camera. */
interface CameraQuad {
  center: Point;
  /** Top left, top right, bottom right, bottom left. */
  corners: [Point, Point, Point, Point];
  diagonal: number;
  size: Point;
}

type CameraMotionMode = 'move' | 'zoom' | 'none';

interface CameraMotionAnalysis {
  mode: CameraMotionMode;
  /**
   * Pixels from one frame to the next, not per second; filled in for every mode.
   */
  moveVelocity: Point;
  moveBlurVelocity: Point;
  moveBlurOffset: number;
  zoomCenter: Point;
  zoomStrength: number;
}

/**
 * In pixels between two frames; smaller differences count as standing still.
 */
const MOTIONLESS = 0.001;
/** The factor at which the middle of the setting's range looks right; found by trying. */
const BLUR_GAIN = 4;

/**
 * A point lands at the camera's position plus itself × scale. With x 160, width 1600, scale 1.5
 * and camera x −100, left is 140, the width 2400 and the center's x 1340.
 */
export function cameraQuad(rect: Rect, camera: CameraTransform): CameraQuad {
  const left = camera.x + rect.x * camera.scale;
  const top = camera.y + rect.y * camera.scale;
  const width = rect.width * camera.scale;
  const height = rect.height * camera.scale;
  return {
    center: { x: left + width / 2, y: top + height / 2 },
    corners: [
      { x: left, y: top },
      { x: left + width, y: top },
      { x: left + width, y: top + height },
      { x: left, y: top + height },
    ],
    diagonal: Math.hypot(width, height),
    size: { x: Math.abs(width), y: Math.abs(height) },
  };
}

/** Where the two lines cross; null when they are parallel. */
function intersectLines(a1: Point, a2: Point, b1: Point, b2: Point): Point | null {
  const a = { x: a2.x - a1.x, y: a2.y - a1.y };
  const b = { x: b2.x - b1.x, y: b2.y - b1.y };
  const cross = a.x * b.y - a.y * b.x;
  if (Math.abs(cross) < 0.0001) return null;
  // A share of the way from a1 to a2. It may lie far outside 0 to 1, as the lines run on beyond
  // the corners' short steps.
  const along = ((b1.x - a1.x) * b.y - (b1.y - a1.y) * b.x) / cross;
  return { x: a1.x + along * a.x, y: a1.y + along * a.y };
}

/** The point that stands still while the camera zooms: all corners move along lines through it. */
function zoomBlurCenter(previous: CameraQuad, current: CameraQuad, stageSize: Size): Point {
  const hasMoved =
    Math.abs(current.center.x - previous.center.x) > MOTIONLESS ||
    Math.abs(current.center.y - previous.center.y) > MOTIONLESS ||
    Math.abs(current.diagonal - previous.diagonal) > MOTIONLESS;
  if (!hasMoved) return previous.center;

  // One pair can fail: a corner at the still point doesn't move, and in a zoom around the middle,
  // opposite corners move along the same line. So pairs are tried until two lines cross.
  for (let i = 0; i < 4; i++) {
    if (!movedClearly(previous, current, i)) continue;
    for (let j = i + 1; j < 4; j++) {
      if (!movedClearly(previous, current, j)) continue;
      const point = intersectLines(
        previous.corners[i]!,
        current.corners[i]!,
        previous.corners[j]!,
        current.corners[j]!,
      );
      if (point) return { x: near(point.x, stageSize.width), y: near(point.y, stageSize.height) };
    }
  }
  // A plain pan ends here, since its corners move in parallel.
  return current.center;
}

function movedClearly(previous: CameraQuad, current: CameraQuad, corner: number): boolean {
  const from = previous.corners[corner]!;
  const to = current.corners[corner]!;
  return Math.hypot(to.x - from.x, to.y - from.y) >= 0.5;
}

/**
 * Allows one stage length beyond either edge: −1920 to 3840 for a length of 1920.
 */
function near(value: number, length: number): number {
  return Math.min(2 * length, Math.max(-length, value));
}

function classifyCameraMotion(
  previous: CameraQuad,
  current: CameraQuad,
  tuning: Pick<ZoomMotionBlurTuning, 'panVelocityThreshold' | 'zoomVelocityThreshold'>,
  seconds: number,
): CameraMotionMode {
  const time = Math.max(0.0001, seconds);
  const growth = Math.hypot(current.size.x - previous.size.x, current.size.y - previous.size.y);
  // The logarithm makes growing from 1 to 2 as fast as shrinking from 2 to 1. The lower limits
  // keep it finite for an empty rectangle.
  const zoomSpeed =
    Math.abs(Math.log(Math.max(0.0001, current.diagonal) / Math.max(0.0001, previous.diagonal))) /
    time;
  if (growth > MOTIONLESS && zoomSpeed > tuning.zoomVelocityThreshold) return 'zoom';
  const distance = Math.hypot(
    current.center.x - previous.center.x,
    current.center.y - previous.center.y,
  );
  return distance > MOTIONLESS && distance / time > tuning.panVelocityThreshold ? 'move' : 'none';
}

export function analyzeCameraMotion(input: {
  previousQuad: CameraQuad;
  currentQuad: CameraQuad;
  stageSize: Size;
  motionBlurAmount: number;
  motionBlurTuning: ZoomMotionBlurTuning;
  deltaSeconds: number;
}): CameraMotionAnalysis {
  const { previousQuad, currentQuad, motionBlurAmount, motionBlurTuning, deltaSeconds } = input;
  const mode = classifyCameraMotion(previousQuad, currentQuad, motionBlurTuning, deltaSeconds);
  const moveVelocity = {
    x: currentQuad.center.x - previousQuad.center.x,
    y: currentQuad.center.y - previousQuad.center.y,
  };
  // The default tuning gives just BLUR_GAIN; twice its maximum doubles the gain.
  const directionalGain =
    (motionBlurTuning.maxDirectionalBlurPx / DEFAULT_ZOOM_MOTION_BLUR_TUNING.maxDirectionalBlurPx) *
    BLUR_GAIN;
  const blur = motionBlurVector(moveVelocity, motionBlurAmount, deltaSeconds, directionalGain);
  const radialGain =
    motionBlurAmount *
    frameRateFactor(deltaSeconds) *
    BLUR_GAIN *
    motionBlurTuning.maxRadialBlurStrength;
  // From scale 1.5 to 1.52 this is 1.0133, of which zoomStrength uses the 0.0133.
  const growth = currentQuad.diagonal / Math.max(0.0001, previousQuad.diagonal);
  return {
    mode,
    moveVelocity,
    moveBlurVelocity: mode === 'move' ? blur.velocity : { x: 0, y: 0 },
    moveBlurOffset: mode === 'move' ? blur.offset : 0,
    zoomCenter: zoomBlurCenter(previousQuad, currentQuad, input.stageSize),
    zoomStrength: mode === 'zoom' ? Math.abs(1 - growth) * radialGain : 0,
  };
}
