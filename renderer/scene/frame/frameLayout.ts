import type { CropRegion, FramePadding } from '../../project/types';
import type { Point, Rect } from '../geometry';

export interface Size {
  width: number;
  height: number;
}

/** The visible rectangle of the video on the stage: cropped, padded, rounded. */
export interface MaskRect extends Rect {
  sourceCrop?: CropRegion;
}

/** What a renderer keeps of its layout between two changes. */
export interface SceneLayout {
  stageSize: Size;
  /** The cropped source. */
  videoSize: Size;
  baseScale: number;
  baseOffset: Point;
  maskRect: MaskRect;
}

export interface FrameLayoutInput extends Size {
  /** A number counts for all four sides. */
  padding: FramePadding | number;
  frameInsets?: null;
  cropRegion?: CropRegion | null;
  videoWidth: number;
  videoHeight: number;
}

interface FrameLayout {
  /** Source pixels to stage pixels. */
  scale: number;
  /** Where the whole source picture begins; what the crop leaves out lies beyond the mask. */
  spriteX: number;
  spriteY: number;
  /** The rectangle of the cropped picture. */
  centerOffsetX: number;
  centerOffsetY: number;
  croppedDisplayWidth: number;
  croppedDisplayHeight: number;
  /** Source pixels. */
  cropStartX: number;
  cropStartY: number;
}

/** A padding of 100 keeps this part of an axis free at its side. */
const FULL_PADDING_SHARE = 0.2;
/** However large the padding, this part of an axis is left for the picture. */
const SMALLEST_PICTURE_SHARE = 0.05;

const FULL_CROP: CropRegion = { x: 0, y: 0, width: 1, height: 1 };

/** Places the picture on the stage. Every renderer uses this one function. */
export function computeFrameLayout(input: FrameLayoutInput): FrameLayout {
  const { width, height, videoWidth, videoHeight } = input;
  const crop = input.cropRegion ?? FULL_CROP;
  const sides = sidesOf(input.padding);
  const horizontal = freeSpan(width, sides.left, sides.right);
  const vertical = freeSpan(height, sides.top, sides.bottom);

  const croppedWidth = videoWidth * crop.width;
  const croppedHeight = videoHeight * crop.height;
  const scale =
    croppedWidth > 0 && croppedHeight > 0
      ? Math.min(horizontal.length / croppedWidth, vertical.length / croppedHeight)
      : 0;

  const croppedDisplayWidth = croppedWidth * scale;
  const croppedDisplayHeight = croppedHeight * scale;
  const centerOffsetX = horizontal.start + (horizontal.length - croppedDisplayWidth) / 2;
  const centerOffsetY = vertical.start + (vertical.length - croppedDisplayHeight) / 2;
  const cropStartX = crop.x * videoWidth;
  const cropStartY = crop.y * videoHeight;
  return {
    scale,
    spriteX: centerOffsetX - cropStartX * scale,
    spriteY: centerOffsetY - cropStartY * scale,
    centerOffsetX,
    centerOffsetY,
    croppedDisplayWidth,
    croppedDisplayHeight,
    cropStartX,
    cropStartY,
  };
}

function sidesOf(padding: FramePadding | number): Omit<FramePadding, 'linked'> {
  if (typeof padding !== 'number') return padding;
  return { top: padding, bottom: padding, left: padding, right: padding };
}

function freeSpan(length: number, before: number, after: number) {
  const axis = Math.max(0, length);
  const start = Math.max(0, before / 100) * FULL_PADDING_SHARE;
  const end = Math.max(0, after / 100) * FULL_PADDING_SHARE;
  const squeeze = Math.min(1, (1 - SMALLEST_PICTURE_SHARE) / (start + end));
  return { start: axis * start * squeeze, length: axis * (1 - (start + end) * squeeze) };
}

export function toSceneLayout(input: FrameLayoutInput, layout: FrameLayout): SceneLayout {
  const sourceCrop = input.cropRegion ?? FULL_CROP;
  return {
    stageSize: { width: input.width, height: input.height },
    videoSize: {
      width: input.videoWidth * sourceCrop.width,
      height: input.videoHeight * sourceCrop.height,
    },
    baseScale: layout.scale,
    baseOffset: { x: layout.spriteX, y: layout.spriteY },
    maskRect: {
      x: layout.centerOffsetX,
      y: layout.centerOffsetY,
      width: layout.croppedDisplayWidth,
      height: layout.croppedDisplayHeight,
      sourceCrop,
    },
  };
}
