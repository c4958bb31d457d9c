import { assertNever } from '../assertNever';
import { getAspectRatioValue } from '../project/aspectRatio';
import type { ExportSettings } from '../project/editFields';
import {
  type ExportQuality,
  GIF_SIZE_PRESETS,
  type GifSizePreset,
  type GifSizePresetId,
} from '../project/exportOptions';
import type { CropRegion } from '../project/types';
import type { Size } from './types';

const QUALITY_SCALES: Readonly<Record<ExportQuality, number>> = {
  medium: 0.6,
  good: 0.75,
  high: 0.9,
  source: 1,
};

/** H.264 takes even sides only. */
export function floorToEven(pixels: number): number {
  return Math.max(2, 2 * Math.floor(pixels / 2));
}

export function computeQualityDimensions(
  width: number,
  height: number,
  quality: ExportQuality,
): Size {
  const scale = QUALITY_SCALES[quality];
  return { width: floorToEven(width * scale), height: floorToEven(height * scale) };
}

/** Below Full HD, only their sizes tell screens from windows. */
const SMALL_SCREENS = new Set([
  ...['1024x768', '1152x864', '1280x720', '1280x768', '1280x800', '1280x960', '1280x1024'],
  ...['1360x768', '1366x768', '1400x1050', '1440x900', '1600x900', '1600x1200', '1680x1050'],
]);

/**
 * The longer and the shorter side of the recorded screen, into which the film has to fit. A window would
 * lose its pixels in that: it counts as the smallest screen that holds it, up to Full HD.
 */
function findScreen(width: number, height: number): [long: number, short: number] {
  const [long, short] = [Math.max(width, height), Math.min(width, height)];
  if (SMALL_SCREENS.has(`${long}x${short}`)) return [long, short];
  const room = Math.min(1920, Math.max(width, Math.ceil((height * 16) / 9)));
  return [Math.max(long, room), Math.max(short, Math.ceil((room * 9) / 16))];
}

/** The size of a video export before the encoder is asked whether it can do it. */
export function computeAspectTargetSize(
  sourceWidth: number,
  sourceHeight: number,
  aspectRatio: string,
  crop?: CropRegion,
): Size {
  if (aspectRatio === 'native') {
    return {
      width: floorToEven(sourceWidth * (crop?.width ?? 1)),
      height: floorToEven(sourceHeight * (crop?.height ?? 1)),
    };
  }
  const sides = [floorToEven(sourceWidth), floorToEven(sourceHeight)] as const;
  const ratio = getAspectRatioValue(aspectRatio, sides[0] / sides[1]);
  // A landscape recording becomes a portrait video that is as tall as the recording is wide.
  const [long, short] = findScreen(...sides);
  const [width, height] = ratio >= 1 ? [long, short] : [short, long];
  return width / height > ratio
    ? { width: floorToEven(height * ratio), height: floorToEven(height) }
    : { width: floorToEven(width), height: floorToEven(width / ratio) };
}

/** The size of a GIF. */
export function calculateOutputDimensions(
  sourceWidth: number,
  sourceHeight: number,
  preset: GifSizePresetId,
  presets: Readonly<Record<GifSizePresetId, GifSizePreset>>,
): Size {
  const { maxHeight } = presets[preset];
  if (sourceHeight <= maxHeight) return { width: sourceWidth, height: sourceHeight };
  const raiseToEven = (pixels: number) => pixels + (pixels % 2);
  return {
    width: raiseToEven(Math.round((maxHeight * sourceWidth) / sourceHeight)),
    height: raiseToEven(maxHeight),
  };
}

/** The size of an export with these settings, if the encoder can do it. */
export function computeExportSize(
  target: Size,
  settings: Pick<ExportSettings, 'exportFormat' | 'exportQuality' | 'gifSizePreset'>,
): Size {
  const { width, height } = target;
  switch (settings.exportFormat) {
    case 'gif':
      return calculateOutputDimensions(width, height, settings.gifSizePreset, GIF_SIZE_PRESETS);
    case 'mp4':
      return computeQualityDimensions(width, height, settings.exportQuality);
    default:
      return assertNever(settings.exportFormat);
  }
}
