/*
 * Helpers around canvas contexts and the Pixi renderer: smoother image scaling, the kind of
 * renderer in use, and readable text for a failed start.
 */
import type { Application } from 'pixi.js';

export type DrawingContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

export function enableHighQualitySmoothing<Context extends DrawingContext>(
  context: Context | null | undefined,
): Context | null {
  // Passes a missing context on as null, so the result of getContext can be handed in unchecked.
  if (!context) return null;
  context.imageSmoothingEnabled = true;
  context.imageSmoothingQuality = 'high';
  return context;
}

/** The scene graph falls back to plain canvas drawing by itself, which can't show our filters. */
export function isCanvasRenderer(application: Pick<Application, 'renderer'>): boolean {
  return rendererTypeName(application).toLowerCase().includes('canvas');
}

export function rendererTypeName(application: Pick<Application, 'renderer'>): string {
  // Without a renderer the name is 'unknown', which doesn't count as canvas.
  return application.renderer?.constructor?.name || 'unknown';
}

export function rendererErrorMessage(failure: unknown): string {
  if (failure instanceof Error) return failure.message;
  return failure == null ? 'Unknown renderer init error' : String(failure);
}
