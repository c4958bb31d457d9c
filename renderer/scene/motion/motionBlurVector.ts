/*
 * Scales a movement by amount, frame time and scale into the values of a motion blur, or into a
 * zero blur when too little is left.
 */
import type { Point } from '../geometry';

export interface MotionBlurVector {
  velocity: Point;
  magnitude: number;
  kernelSize: number;
  offset: number;
}

export const MOTION_BLUR_KERNEL_SIZE = 13;
const SMALLEST_BLUR_PX = 0.01;

/** 1 at 60 frames per second: a blur covers the same time at every frame rate. */
export function frameRateFactor(seconds: number): number {
  // A frame of 1/30 s gives 0.5; anything shorter than 1/240 s, even zero, stays at 4.
  return 1 / Math.max(1 / 240, seconds) / 60;
}

export function motionBlurVector(
  delta: Point,
  amount: number,
  seconds: number,
  scale = 1,
): MotionBlurVector {
  const factor = amount * frameRateFactor(seconds) * scale;
  const velocity = { x: delta.x * factor, y: delta.y * factor };
  const magnitude = Math.hypot(velocity.x, velocity.y);
  // Written as a negation so that NaN also ends in no blur.
  if (!(magnitude >= SMALLEST_BLUR_PX)) {
    return {
      velocity: { x: 0, y: 0 },
      magnitude: 0,
      kernelSize: MOTION_BLUR_KERNEL_SIZE,
      offset: 0,
    };
  }
  return { velocity, magnitude, kernelSize: MOTION_BLUR_KERNEL_SIZE, offset: -magnitude / 32 };
}
