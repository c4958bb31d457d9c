/*
 * Draws a shadow on a canvas and places the canvas where the drawing says it belongs. Shape and
 * layers are compared as JSON text, so new objects with equal numbers cause no new drawing. The
 * layout effect runs before the browser paints, so the canvas isn't seen unplaced. Without layers
 * there is no canvas, and the effect ends early.
 */
import { useLayoutEffect, useRef } from 'react';
import { drawSquircleShadow } from '../../scene/frame/drawShadow';
import type { ShadowLayer } from '../../scene/frame/frameEffects';
import type { RoundedRect } from '../../scene/geometry';

/** The shadow that a rounded picture throws, to be laid under it. */
export function SquircleShadow({ rect, layers }: { rect: RoundedRect; layers: ShadowLayer[] }) {
  const canvasRef = useRef<HTMLCanvasElement>(null);
  const key = JSON.stringify([rect, layers]);
  useLayoutEffect(() => {
    const canvas = canvasRef.current;
    if (!canvas) return;
    const [shape, shadows] = JSON.parse(key) as [RoundedRect, ShadowLayer[]];
    const place = drawSquircleShadow(canvas, shape, shadows);
    Object.assign(canvas.style, {
      left: `${place.x}px`,
      top: `${place.y}px`,
      width: `${place.width}px`,
      height: `${place.height}px`,
    });
  }, [key]);
  return layers.length > 0 && <canvas ref={canvasRef} className="absolute max-w-none" />;
}
