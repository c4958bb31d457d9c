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

/** What was multiplied and divided may end just below the whole number that it is. */
const ROUNDING = 1e-6;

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
  const [width, height] = [floorToEven(sourceWidth), floorToEven(sourceHeight)];
  const ratio = getAspectRatioValue(aspectRatio, width / height);
  // Fitted into its own sides, the film of a window would lose the window's pixels. So there is room as on the
  // smallest screen of 16:9 that holds it, up to Full HD.
  const screen = Math.min(1920, Math.max(width, (height * 16) / 9));
  const long = Math.max(width, height, screen);
  const short = Math.max(Math.min(width, height), (screen * 9) / 16);
  // A landscape recording becomes a portrait video that is as tall as the recording is wide.
  const [roomAcross, roomDown] = ratio >= 1 ? [long, short] : [short, long];
  const neededAcross = Math.max(width, height * ratio);
  const filmWidth = Math.min(neededAcross, roomAcross, roomDown * ratio);
  return {
    width: floorToEven(filmWidth + ROUNDING),
    height: floorToEven(filmWidth / ratio + ROUNDING),
  };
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
