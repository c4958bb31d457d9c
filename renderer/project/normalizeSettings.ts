/*
 * Turns the stored settings for captions, padding, the webcam and zoom motion blur into complete
 * objects. Each function accepts any value, reads it as a record and goes through the fields one
 * by one: numbers are held within a range, and what can't be used gives way to a default. Fields
 * that aren't named here are lost. Padding and webcam also understand the shapes of older
 * projects, whose values serve as fallbacks for the newer fields.
 */
import { readWebcamGaps } from '../../bridge/readWebcamGaps';
import { DEFAULT_AUTO_CAPTION_SETTINGS, getCaptionFontFamily } from './captionDefaults';
import { normalizeCropRegion } from './cropRegion';
import { DEFAULT_PADDING, MAX_PADDING, MAX_VERTICAL_PADDING } from './frameDefaults';
import { isOneOf } from './oneOf';
import {
  isFiniteNumber,
  isRecord,
  readBoolean,
  readFilledText,
  readNumber,
  readRecord,
} from './readValue';
import {
  type AutoCaptionSettings,
  CAPTION_ANIMATION_STYLES,
  type FramePadding,
  type WebcamOverlaySettings,
  type ZoomMotionBlurTuning,
} from './types';
import {
  DEFAULT_WEBCAM_OVERLAY,
  isWebcamPositionPreset,
  legacyCornerRadiusToRoundness,
  MAX_WEBCAM_PERCENT,
  MIN_WEBCAM_PERCENT,
  normalizeWebcamCorner,
} from './webcamOverlay';
import { DEFAULT_ZOOM_MOTION_BLUR_TUNING } from './zoomDefaults';

/**
 * The font family is not read from the stored value, so a stored one has no effect. Rows are
 * rounded after they are limited to 1 to 4; as both limits are whole, 2.5 becomes 3 and no result
 * leaves the range.
 */
export function normalizeAutoCaptionSettings(value: unknown): AutoCaptionSettings {
  const stored = readRecord(value);
  const defaults = DEFAULT_AUTO_CAPTION_SETTINGS;
  return {
    enabled: readBoolean(stored.enabled, defaults.enabled),
    timelineQuickAdd: readBoolean(stored.timelineQuickAdd, defaults.timelineQuickAdd),
    language: readFilledText(stored.language, defaults.language).trim(),
    fontFamily: getCaptionFontFamily(),
    fontSize: readNumber(stored.fontSize, 16, 72, defaults.fontSize),
    bottomOffset: readNumber(stored.bottomOffset, 0, 30, defaults.bottomOffset),
    maxWidth: readNumber(stored.maxWidth, 40, 95, defaults.maxWidth),
    maxRows: Math.round(readNumber(stored.maxRows, 1, 4, defaults.maxRows)),
    animationStyle: isOneOf(CAPTION_ANIMATION_STYLES, stored.animationStyle)
      ? stored.animationStyle
      : defaults.animationStyle,
    boxRadius: readNumber(stored.boxRadius, 0, 40, defaults.boxRadius),
    textColor: readFilledText(stored.textColor, defaults.textColor),
    inactiveTextColor: readFilledText(stored.inactiveTextColor, defaults.inactiveTextColor),
    backgroundOpacity: readNumber(stored.backgroundOpacity, 0, 1, defaults.backgroundOpacity),
  };
}

function linkedPadding(side: number): FramePadding {
  return { top: side, bottom: side, left: side, right: side, linked: true };
}

/**
 * A single number takes the linked path below: 30 becomes a record with only `top`, `linked`
 * counts as true when missing, and all four sides become 30.
 */
export function normalizePadding(value: unknown): FramePadding {
  // Older projects store one number.
  const stored = isFiniteNumber(value) ? { top: value } : value;
  // A copy, so that a change to the result can't reach the shared defaults.
  if (!isRecord(stored)) return { ...DEFAULT_PADDING };
  // While the sides are linked only `top` is read, and the lower limit applies because the value
  // also serves left and right: 300 gives 100 on each side, even if another `left` is stored.
  if (readBoolean(stored.linked, true)) {
    return linkedPadding(readNumber(stored.top, 0, MAX_PADDING, DEFAULT_PADDING.top));
  }
  return {
    top: readNumber(stored.top, 0, MAX_VERTICAL_PADDING, DEFAULT_PADDING.top),
    bottom: readNumber(stored.bottom, 0, MAX_VERTICAL_PADDING, DEFAULT_PADDING.bottom),
    left: readNumber(stored.left, 0, MAX_PADDING, DEFAULT_PADDING.left),
    right: readNumber(stored.right, 0, MAX_PADDING, DEFAULT_PADDING.right),
    linked: false,
  };
}

/**
 * Works out the fallbacks first, then reads the newer fields against them. The result holds only
 * newer fields beside `corner` and `size`, so a second pass no longer needs the old ones.
 */
export function normalizeWebcamOverlay(value: unknown): WebcamOverlaySettings {
  const stored = readRecord(value);
  const defaults = DEFAULT_WEBCAM_OVERLAY;
  const readPercent = (percent: unknown, fallback: number) =>
    readNumber(percent, MIN_WEBCAM_PERCENT, MAX_WEBCAM_PERCENT, fallback);
  // Also the fallback for width and height, so a project that stores only a size of 30 gets 30 for
  // both.
  const size = readPercent(stored.size, defaults.size);

  // Fields of older projects, read only when the newer one is missing.
  const legacySide = (side: unknown) => [side, stored.size].find(isFiniteNumber) ?? defaults.size;
  // The radius is converted relative to the webcam's sides. A side that isn't stored is taken from
  // the stored size, then from the default. These sides are the raw numbers, before the percent
  // limits are applied.
  const legacyRoundness = isFiniteNumber(stored.cornerRadius)
    ? legacyCornerRadiusToRoundness(
        stored.cornerRadius,
        legacySide(stored.width),
        legacySide(stored.height),
      )
    : defaults.roundness;
  // The old field was a strength and the new one is a switch: 0 means off, anything above it on.
  const legacyReactToZoom = isFiniteNumber(stored.zoomScaleEffect)
    ? stored.zoomScaleEffect > 0
    : defaults.reactToZoom;
  // Stands in for a missing or unknown position preset too, so an old project with 'top-left'
  // keeps its place.
  const corner = normalizeWebcamCorner(stored.corner, defaults.corner);

  // The time offset is rounded but has no range, so it may be negative. Positions are limited to 0
  // to 1.
  return {
    enabled: readBoolean(stored.enabled, defaults.enabled),
    sourcePath: typeof stored.sourcePath === 'string' ? stored.sourcePath : defaults.sourcePath,
    mirror: readBoolean(stored.mirror, defaults.mirror),
    cropRegion: normalizeCropRegion(stored.cropRegion),
    positionPreset: isWebcamPositionPreset(stored.positionPreset) ? stored.positionPreset : corner,
    positionX: readNumber(stored.positionX, 0, 1, defaults.positionX),
    positionY: readNumber(stored.positionY, 0, 1, defaults.positionY),
    corner,
    size,
    width: readPercent(stored.width, size),
    height: readPercent(stored.height, size),
    reactToZoom: readBoolean(stored.reactToZoom, legacyReactToZoom),
    roundness: readNumber(stored.roundness, 0, 100, legacyRoundness),
    shadow: readNumber(stored.shadow, 0, 1, defaults.shadow),
    timeOffsetMs: isFiniteNumber(stored.timeOffsetMs)
      ? Math.round(stored.timeOffsetMs)
      : defaults.timeOffsetMs,
    gaps: readWebcamGaps(stored.gaps),
    margin: readNumber(stored.margin, 0, 96, defaults.margin),
  };
}

export function normalizeZoomMotionBlurTuning(value: unknown): ZoomMotionBlurTuning {
  const stored = readRecord(value);
  // One key picks both the stored value and its default, so the two can't be mixed up. The ranges
  // are given per field below, and a new field needs its own line there.
  const read = (key: keyof ZoomMotionBlurTuning, min: number, max: number) =>
    readNumber(stored[key], min, max, DEFAULT_ZOOM_MOTION_BLUR_TUNING[key]);
  return {
    panVelocityThreshold: read('panVelocityThreshold', 0, 240),
    zoomVelocityThreshold: read('zoomVelocityThreshold', 0, 0.4),
    maxDirectionalBlurPx: read('maxDirectionalBlurPx', 0, 96),
    maxRadialBlurStrength: read('maxRadialBlurStrength', 0, 1.5),
    panResponsePerSecond: read('panResponsePerSecond', 1, 30),
    zoomResponsePerSecond: read('zoomResponsePerSecond', 1, 30),
    zoomSafeZoneRadiusPx: read('zoomSafeZoneRadiusPx', 0, 80),
  };
}
