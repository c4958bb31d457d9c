import type { Rect, RoundedRect } from '../geometry';
import { type DrawingContext, enableHighQualitySmoothing } from './canvas';
import { type ShadowLayer, shadowPadding } from './frameEffects';
import { traceSquircleCanvasPath } from './squircle';

/** A blur of this many pixels is smooth enough to be enlarged. */
const SMALLEST_DRAWN_BLUR = 3;

/**
 * Draws the shadows of a rounded shape, without the shape, once and for all: blurring them anew with
 * every frame would take longer than the frame. They are soft, so a small picture is enough. Returns
 * the place that the picture covers.
 */
export function drawSquircleShadow(
  canvas: HTMLCanvasElement | OffscreenCanvas,
  shape: RoundedRect,
  layers: readonly ShadowLayer[],
): Rect {
  const padding = Math.max(...layers.map(({ blur, offset }) => shadowPadding(1.5 * blur, offset)));
  const place = {
    x: shape.x - padding,
    y: shape.y - padding,
    width: shape.width + 2 * padding,
    height: shape.height + 2 * padding,
  };
  const finest = Math.min(...layers.map(({ blur }) => blur));
  const scale = Math.min(1, SMALLEST_DRAWN_BLUR / finest);
  canvas.width = Math.max(1, Math.ceil(place.width * scale));
  canvas.height = Math.max(1, Math.ceil(place.height * scale));
  const context = enableHighQualitySmoothing(
    canvas.getContext('2d', { willReadFrequently: true }) as DrawingContext | null,
  );
  if (!context) return place;

  for (const { blur, offset, alpha } of layers) {
    context.filter = `blur(${blur * scale}px)`;
    context.globalAlpha = alpha;
    traceSquircleCanvasPath(context, {
      x: padding * scale,
      y: (padding + offset) * scale,
      width: shape.width * scale,
      height: shape.height * scale,
      radius: shape.radius * scale,
    });
    context.fill();
  }
  return place;
}
