/*
 * Holds the webcam bubble's default settings and works out its size, position, corner radius and
 * visibility. A caller first gets the size, from percentages of the container's shorter side, and
 * then passes it to the position function, which shares out the space that is left inside the
 * margin. Before that, getWebcamHeightPercentForCrop may change the height percentage to suit a
 * crop. The functions keep no state and bring percentages, zoom and custom positions into range
 * themselves.
 */
import { clamp } from './clamp';
import { isFullCropRegion, normalizeCropRegion } from './cropRegion';
import {
  DEFAULT_CROP_REGION,
  REFERENCE_FRAME_HEIGHT,
  REFERENCE_FRAME_WIDTH,
} from './frameDefaults';
import { isOneOf } from './oneOf';
import {
  type CropRegion,
  WEBCAM_CORNERS,
  type WEBCAM_PLACES,
  type WebcamCorner,
  type WebcamOverlaySettings,
  type WebcamPositionPreset,
} from './types';

// The webcam bubble is laid out by these functions alone, in the pixels of whatever it is drawn
// into, so that the preview and every export show it in the same place.

const DEFAULT_WEBCAM_SIZE = 40;
const DEFAULT_WEBCAM_REACT_TO_ZOOM = true;
const DEFAULT_WEBCAM_ROUNDNESS = 100;
const DEFAULT_WEBCAM_SHADOW = 0.3;
const DEFAULT_WEBCAM_MARGIN = 24;
/**
 * Typed as a corner and not as any preset, because it also fills the older `corner` setting below.
 */
const DEFAULT_WEBCAM_POSITION_PRESET: WebcamCorner = 'bottom-right';
const DEFAULT_WEBCAM_POSITION_X = 1;
const DEFAULT_WEBCAM_POSITION_Y = 1;
const DEFAULT_WEBCAM_TIME_OFFSET_MS = 0;

/**
 * Readonly covers the top-level fields only: cropRegion and gaps are shared by everyone who reads
 * this object. The crop is spread into a new object so that it isn't the same one as
 * DEFAULT_CROP_REGION.
 */
export const DEFAULT_WEBCAM_OVERLAY: Readonly<WebcamOverlaySettings> = {
  enabled: false,
  sourcePath: null,
  mirror: true,
  cropRegion: { ...DEFAULT_CROP_REGION },
  positionPreset: DEFAULT_WEBCAM_POSITION_PRESET,
  positionX: DEFAULT_WEBCAM_POSITION_X,
  positionY: DEFAULT_WEBCAM_POSITION_Y,
  corner: DEFAULT_WEBCAM_POSITION_PRESET,
  size: DEFAULT_WEBCAM_SIZE,
  width: DEFAULT_WEBCAM_SIZE,
  height: DEFAULT_WEBCAM_SIZE,
  reactToZoom: DEFAULT_WEBCAM_REACT_TO_ZOOM,
  roundness: DEFAULT_WEBCAM_ROUNDNESS,
  shadow: DEFAULT_WEBCAM_SHADOW,
  timeOffsetMs: DEFAULT_WEBCAM_TIME_OFFSET_MS,
  gaps: [],
  margin: DEFAULT_WEBCAM_MARGIN,
};

/** What of the webcam belongs to its recording, and not to its look. */
export const pickWebcamFootage = ({
  enabled,
  sourcePath,
  timeOffsetMs,
  gaps,
}: WebcamOverlaySettings) => ({ enabled, sourcePath, timeOffsetMs, gaps });

/** Whether the webcam has a picture at this time of the recording. */
export function hasWebcamPicture(
  { gaps }: Pick<WebcamOverlaySettings, 'gaps'>,
  sourceMs: number,
): boolean {
  // A gap covers its start but not its end, so of two gaps that touch, only one holds the moment
  // between them. An end of null means that the picture never comes back.
  return !gaps.some(
    ({ startMs, endMs }) => sourceMs >= startMs && (endMs === null || sourceMs < endMs),
  );
}

export const MIN_WEBCAM_PERCENT = 10;
export const MAX_WEBCAM_PERCENT = 100;
/**
 * In pixels of the container, whatever its size, so in a small preview this floor can outweigh the
 * percentage.
 */
const SMALLEST_BUBBLE_PX = 56;

/**
 * Each place as the share of the free space that lies to the left of the bubble and above it. The
 * `satisfies` clause makes a place that is added to WEBCAM_PLACES but not here a type error.
 */
const anchors = {
  'top-left': { x: 0, y: 0 },
  'top-center': { x: 0.5, y: 0 },
  'top-right': { x: 1, y: 0 },
  'center-left': { x: 0, y: 0.5 },
  center: { x: 0.5, y: 0.5 },
  'center-right': { x: 1, y: 0.5 },
  'bottom-left': { x: 0, y: 1 },
  'bottom-center': { x: 0.5, y: 1 },
  'bottom-right': { x: 1, y: 1 },
} as const satisfies Record<(typeof WEBCAM_PLACES)[number], { x: number; y: number }>;

const clampPercent = (percent: number) => clamp(percent, MIN_WEBCAM_PERCENT, MAX_WEBCAM_PERCENT);
/**
 * Infinity becomes 0 too, not only NaN and negative numbers.
 */
const nonNegative = (value: number) => (Number.isFinite(value) ? Math.max(0, value) : 0);

export function isWebcamPositionPreset(value: unknown): value is WebcamPositionPreset {
  // Object.hasOwn instead of `in`, or inherited names such as "toString" would pass as presets.
  return value === 'custom' || (typeof value === 'string' && Object.hasOwn(anchors, value));
}

/** Fractions of the free space. Anything unknown is bottom right. */
export function getPositionPresetAnchor(preset: string | null | undefined): {
  x: number;
  y: number;
} {
  const known = preset && Object.hasOwn(anchors, preset) ? (preset as keyof typeof anchors) : null;
  // A copy, so that callers never hold the shared table entry itself.
  return { ...anchors[known ?? 'bottom-right'] };
}

export function normalizeWebcamCorner(value: unknown, fallback: WebcamCorner): WebcamCorner {
  return isOneOf(WEBCAM_CORNERS, value) ? value : fallback;
}

/**
 * Converts a length meant for the reference frame: at half the reference width, 24 px become 12.
 */
export function scalePxToFrameWidth(px: number, frameWidth: number): number {
  return (nonNegative(px) * nonNegative(frameWidth)) / REFERENCE_FRAME_WIDTH;
}

interface WebcamContainer {
  containerWidth: number;
  containerHeight: number;
  /** Pixels of the container. */
  margin: number;
}

interface WebcamZoom {
  zoomScale: number;
  /** The bubble shrinks while the camera zooms in. */
  reactToZoom: boolean;
}

export function computeWebcamDimension({
  containerWidth,
  containerHeight,
  sizePercent,
  margin,
  zoomScale,
  reactToZoom,
}: WebcamContainer & WebcamZoom & { sizePercent: number }): number {
  const shorterSide = Math.min(containerWidth, containerHeight);
  // A zoom that is zero, negative or not finite counts as no zoom, which keeps the division below
  // from giving Infinity or NaN.
  const zoom = Number.isFinite(zoomScale) && zoomScale > 0 ? zoomScale : 1;
  const wanted = (shorterSide * clampPercent(sizePercent)) / 100 / (reactToZoom ? zoom : 1);
  // The smallest size wins over the margin. In a container 80 px high with a margin of 24 only 32
  // px would be left, yet the limit stays at 56, so that the upper bound never falls below the
  // lower one.
  const largest = Math.max(SMALLEST_BUBBLE_PX, shorterSide - 2 * Math.max(0, margin));
  return clamp(wanted, SMALLEST_BUBBLE_PX, largest);
}

export function computeWebcamOverlaySize({
  widthPercent,
  heightPercent,
  ...rest
}: WebcamContainer & WebcamZoom & { widthPercent: number; heightPercent: number }): {
  width: number;
  height: number;
} {
  // Both sides are measured against the container's shorter side, so equal percentages give a
  // square even in a wide frame.
  return {
    width: computeWebcamDimension({ ...rest, sizePercent: widthPercent }),
    height: computeWebcamDimension({ ...rest, sizePercent: heightPercent }),
  };
}

/** The bubble's top left corner. */
export function computeWebcamOverlayPosition({
  containerWidth,
  containerHeight,
  size,
  width = size,
  height = size,
  margin,
  positionPreset,
  positionX,
  positionY,
  legacyCorner,
}: WebcamContainer & {
  size?: number;
  width?: number;
  height?: number;
  positionPreset?: WebcamPositionPreset | null;
  positionX: number;
  positionY: number;
  legacyCorner?: WebcamCorner | null;
}): { x: number; y: number } {
  const inset = Math.max(0, margin);
  // `size` stands in for a side that is left out. If only one side is known, the other takes the
  // same length.
  const bubbleWidth = Math.max(0, width ?? height ?? 0);
  const bubbleHeight = Math.max(0, height ?? width ?? 0);
  // Never negative: a bubble too large for the container stays at the inset for every anchor and
  // isn't pushed out past the left or top edge.
  const freeWidth = Math.max(0, containerWidth - bubbleWidth - 2 * inset);
  const freeHeight = Math.max(0, containerHeight - bubbleHeight - 2 * inset);
  // Only 'custom' reads positionX and positionY. Without a preset the older corner setting
  // decides, and without that, too, the bubble goes to the bottom right.
  const anchor =
    positionPreset === 'custom'
      ? { x: clamp(positionX, 0, 1), y: clamp(positionY, 0, 1) }
      : getPositionPresetAnchor(positionPreset || legacyCorner);
  return { x: inset + freeWidth * anchor.x, y: inset + freeHeight * anchor.y };
}

/** Lets a bubble whose two sides are set equal take the shape of its crop. */
export function getWebcamHeightPercentForCrop(
  widthPercent: number,
  heightPercent: number,
  webcamWidth: number | null | undefined,
  webcamHeight: number | null | undefined,
  crop: Partial<CropRegion> | null | undefined,
): number {
  const width = Number.isFinite(widthPercent) ? widthPercent : DEFAULT_WEBCAM_SIZE;
  const height = Number.isFinite(heightPercent) ? heightPercent : width;
  // Sides that differ were set on purpose and are kept. The tolerance lets percentages that differ
  // only by rounding still count as equal.
  if (Math.abs(width - height) > 0.001 || isFullCropRegion(crop)) return clampPercent(height);

  const sourceWidth = nonNegative(webcamWidth ?? 0);
  const sourceHeight = nonNegative(webcamHeight ?? 0);
  const sourceAspect = sourceWidth > 0 && sourceHeight > 0 ? sourceWidth / sourceHeight : 1;
  const region = normalizeCropRegion(crop);
  // The crop is given in fractions of the picture, so its real aspect also needs that of the
  // source: half the width of a 16:9 picture is 8:9.
  const cropAspect = (region.width * sourceAspect) / Math.max(0.001, region.height);
  // The width stays and the height follows. A narrow crop with an aspect of 0.2 would ask for 200
  // percent at a width of 40 and is held at 100, so its shape is then not fully kept.
  return clampPercent(Number.isFinite(cropAspect) && cropAspect > 0 ? width / cropAspect : height);
}

export function getWebcamCornerRadius(roundness: number, width: number, height: number): number {
  const share = Number.isFinite(roundness) ? clamp(roundness, 0, 100) / 100 : 0;
  // What a round corner cuts off grows with the square of its radius, so the root makes roundness
  // even in area: 25 gives half of the largest radius, not a quarter.
  return (Math.max(0, Math.min(width, height)) / 2) * Math.sqrt(share);
}

/** Older projects store the corner radius in pixels. */
export function legacyCornerRadiusToRoundness(
  radiusPx: number,
  widthPercent: number,
  heightPercent: number,
): number {
  // The old radius is compared with the bubble as it measures on the reference frame, without
  // zoom. The clamped percentage keeps this side above 0 for the division below.
  const side = (clampPercent(Math.min(widthPercent, heightPercent)) / 100) * REFERENCE_FRAME_HEIGHT;
  // The inverse of getWebcamCornerRadius, hence the square. With a side of 432, a radius of 108 is
  // half of the largest one, 216, and gives 25. Larger radii end at 100.
  return clamp(Math.max(0, radiusPx) / (side / 2), 0, 1) ** 2 * 100;
}
