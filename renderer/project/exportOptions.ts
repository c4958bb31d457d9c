/*
 * Fixes the values each export setting may take and turns input of unknown type into one of them.
 * The lists are constant arrays from which the types are derived, so the check at run time and the
 * type at compile time come from one place. Most normalizers pass a listed value through and
 * replace anything else with the default; the one for the pipeline ignores its argument.
 */
import { EXPORT_FORMATS, type ExportFormat } from '../../bridge/records/nativeExport';
import { isOneOf } from './oneOf';
export const MP4_FRAME_RATES = [24, 30, 60] as const;
export type Mp4FrameRate = (typeof MP4_FRAME_RATES)[number];
const DEFAULT_MP4_FRAME_RATE: Mp4FrameRate = 30;

export const GIF_FRAME_RATES = [15, 20, 25, 30] as const;
export type GifFrameRate = (typeof GIF_FRAME_RATES)[number];
export const DEFAULT_GIF_FRAME_RATE: GifFrameRate = 15;

export interface GifSizePreset {
  maxHeight: number;
}

/**
 * `satisfies` checks the shape of each entry but keeps the literal keys, so `GifSizePresetId` is
 * the union of these three names. Infinity is a limit that no height reaches.
 */
export const GIF_SIZE_PRESETS = {
  medium: { maxHeight: 720 },
  large: { maxHeight: 1080 },
  original: { maxHeight: Number.POSITIVE_INFINITY },
} as const satisfies Record<string, GifSizePreset>;
export type GifSizePresetId = keyof typeof GIF_SIZE_PRESETS;
export const DEFAULT_GIF_SIZE_PRESET: GifSizePresetId = 'medium';

export const EXPORT_ENCODING_MODES = ['fast', 'balanced', 'quality'] as const;
export type ExportEncodingMode = (typeof EXPORT_ENCODING_MODES)[number];
const DEFAULT_EXPORT_ENCODING_MODE: ExportEncodingMode = 'balanced';

/** "vazeza" is this program's name for frames that the page draws and FFmpeg writes. */
export const EXPORT_BACKEND_PREFERENCES = ['auto', 'webcodecs', 'vazeza'] as const;
export type ExportBackendPreference = (typeof EXPORT_BACKEND_PREFERENCES)[number];
const DEFAULT_EXPORT_BACKEND_PREFERENCE: ExportBackendPreference = 'auto';

export const EXPORT_QUALITIES = ['medium', 'good', 'high', 'source'] as const;
export type ExportQuality = (typeof EXPORT_QUALITIES)[number];
export const DEFAULT_EXPORT_QUALITY: ExportQuality = 'source';

export function isSupportedMp4FrameRate(value: unknown): value is Mp4FrameRate {
  return isOneOf(MP4_FRAME_RATES, value);
}

/**
 * The MP4 list alone counts: 25 is a GIF rate but not an MP4 rate, so it becomes 30.
 */
export function normalizeMp4FrameRate(value: unknown): Mp4FrameRate {
  return isSupportedMp4FrameRate(value) ? value : DEFAULT_MP4_FRAME_RATE;
}

export function normalizeExportEncodingMode(value: unknown): ExportEncodingMode {
  return isOneOf(EXPORT_ENCODING_MODES, value) ? value : DEFAULT_EXPORT_ENCODING_MODE;
}

export function normalizeExportBackendPreference(value: unknown): ExportBackendPreference {
  return isOneOf(EXPORT_BACKEND_PREFERENCES, value) ? value : DEFAULT_EXPORT_BACKEND_PREFERENCE;
}

type ExportPipelineModel = 'modern';
const DEFAULT_EXPORT_FORMAT: ExportFormat = 'mp4';

/**
 * The accepted formats come from the bridge, but the fallback is chosen here and has to stay one
 * of them.
 */
export function normalizeExportFormat(value: unknown): ExportFormat {
  return isOneOf(EXPORT_FORMATS, value) ? value : DEFAULT_EXPORT_FORMAT;
}

/** Projects may name older pipelines; there is one today. */
export function normalizeExportPipelineModel(_value: unknown): ExportPipelineModel {
  return 'modern';
}
