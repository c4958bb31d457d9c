/** Blur and shadows, stated for a picture 640 pixels wide and grown with the surface. */

const BASE_WIDTH = 640;

interface FrameEffectMetrics {
  backgroundBlurPx: number;
  /** How far the blurred background is drawn beyond each edge, so that its edges stay opaque. */
  backgroundOverscanPx: number;
}

interface ShadowLayerSpec {
  offsetScale: number;
  alphaScale: number;
  blurScale: number;
}

/** In pixels of a picture 640 wide: a wide soft shadow, a nearer one and one that grounds the edge. */
const videoShadowLayerSpecs: readonly Readonly<ShadowLayerSpec>[] = [
  { offsetScale: 12, alphaScale: 0.7, blurScale: 48 },
  { offsetScale: 4, alphaScale: 0.5, blurScale: 16 },
  { offsetScale: 2, alphaScale: 0.3, blurScale: 8 },
];

/** In fractions of the bubble's shorter side. */
const webcamShadowLayerSpecs: readonly Readonly<ShadowLayerSpec>[] = [
  { offsetScale: 0.06, alphaScale: 0.9, blurScale: 0.22 },
  { offsetScale: 0.025, alphaScale: 0.8, blurScale: 0.07 },
];

export function frameEffectMetrics(input: {
  viewportWidth: number;
  backgroundBlur: number;
}): FrameEffectMetrics {
  const viewportScale = Math.max(1, input.viewportWidth) / BASE_WIDTH;
  const backgroundBlurPx = Math.max(0, input.backgroundBlur) * viewportScale;
  return { backgroundBlurPx, backgroundOverscanPx: Math.ceil(2 * backgroundBlurPx) };
}

/**
 * Strength of the shadow, 0 to 1. The middle of the setting's range already gives the full
 * strength.
 */
function webcamShadowStrength(shadow: number): number {
  return Number.isFinite(shadow) ? Math.min(1, Math.max(0, 2 * shadow)) : 0;
}

/** One shadow of a shape: the shape in black, blurred, moved down and mixed in. Pixels. */
export interface ShadowLayer {
  offset: number;
  blur: number;
  alpha: number;
}

function toShadowLayers(
  specs: readonly ShadowLayerSpec[],
  size: number,
  strength: number,
): ShadowLayer[] {
  if (strength === 0) return [];
  return specs.map(({ offsetScale, blurScale, alphaScale }) => ({
    offset: offsetScale * size * strength,
    blur: blurScale * size * strength,
    alpha: Math.min(1, alphaScale * strength),
  }));
}

/** The shadows under the framed video. */
export function videoShadowLayers(viewportWidth: number, shadowIntensity: number): ShadowLayer[] {
  const strength = Math.min(1, Math.max(0, shadowIntensity));
  return toShadowLayers(videoShadowLayerSpecs, Math.max(1, viewportWidth) / BASE_WIDTH, strength);
}

/** `size` is the bubble's shorter side. */
export function webcamShadowLayers(size: number, shadow: number): ShadowLayer[] {
  return toShadowLayers(webcamShadowLayerSpecs, Math.max(0, size), webcamShadowStrength(shadow));
}

/** The margin that a rasterised shadow needs around its shape. */
export function shadowPadding(blur: number, offset: number): number {
  return Math.ceil(Math.max(0, 2 * blur + Math.abs(offset)));
}
