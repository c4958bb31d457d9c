/*
 * Holds the fallback timings, easings, depth scales and motion blur settings of zooms, and checks
 * stored easing and focus values. The functions keep no state and give back a usable value instead
 * of throwing, so they can take whatever a project holds.
 */
import { clamp } from './clamp';
import { isOneOf } from './oneOf';
import type { ZoomDepth, ZoomFocus, ZoomMotionBlurTuning } from './types';

/**
 * The type below and the check in normalizeZoomEasing both come from this list, so a new easing is
 * added here only.
 */
const ZOOM_EASINGS = ['quillary', 'glide', 'smooth', 'snappy', 'linear'] as const;
type ZoomEasing = (typeof ZOOM_EASINGS)[number];

// What the stores and renderers fall back to when a value is missing. New documents take their
// durations from the default motion preset instead.
export const DEFAULT_ZOOM_IN_DURATION_MS = 1522.575;
export const DEFAULT_ZOOM_OUT_DURATION_MS = 1015.05;
export const DEFAULT_ZOOM_IN_OVERLAP_MS = 500;
export const DEFAULT_CONNECTED_ZOOM_GAP_MS = 1500;
export const DEFAULT_CONNECTED_ZOOM_DURATION_MS = 1000;
export const DEFAULT_ZOOM_IN_EASING: ZoomEasing = 'quillary';
export const DEFAULT_ZOOM_OUT_EASING: ZoomEasing = 'quillary';
export const DEFAULT_CONNECTED_ZOOM_EASING: ZoomEasing = 'glide';
export const DEFAULT_ZOOM_MOTION_BLUR = 0.35;

/** The depth of a newly added or suggested zoom. */
export const DEFAULT_ZOOM_DEPTH: ZoomDepth = 2;

/**
 * How much each depth enlarges the picture. The steps are uneven: from 4 to 5 the scale goes from
 * 2.2 to 3.5.
 */
export const ZOOM_DEPTH_SCALES: Readonly<Record<ZoomDepth, number>> = {
  1: 1.25,
  2: 1.5,
  3: 1.8,
  4: 2.2,
  5: 3.5,
  6: 5,
};

export const DEFAULT_ZOOM_MOTION_BLUR_TUNING: Readonly<ZoomMotionBlurTuning> = {
  panVelocityThreshold: 0,
  zoomVelocityThreshold: 0,
  maxDirectionalBlurPx: 41.8,
  maxRadialBlurStrength: 1,
  panResponsePerSecond: 11,
  zoomResponsePerSecond: 9,
  zoomSafeZoneRadiusPx: 6,
};

export function normalizeZoomEasing(value: unknown, fallback: ZoomEasing): ZoomEasing {
  return isOneOf(ZOOM_EASINGS, value) ? value : fallback;
}

function clampFraction(value: number): number {
  // NaN is caught first and becomes the middle of the frame.
  return Number.isNaN(value) ? 0.5 : clamp(value, 0, 1);
}

export function clampZoomFocus(focus: ZoomFocus, _depth?: ZoomDepth): ZoomFocus {
  return { cx: clampFraction(focus.cx), cy: clampFraction(focus.cy) };
}
