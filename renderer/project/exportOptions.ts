import { isOneOf } from './oneOf';
import type {
  ExportBackendPreference,
  ExportEncodingMode,
  ExportPipelineModel,
  ExportQuality,
  GifFrameRate,
  GifSizePresetId,
  Mp4FrameRate,
} from './types';

export const MP4_FRAME_RATES = [24, 30, 60] as const satisfies Mp4FrameRate[];
export const DEFAULT_MP4_FRAME_RATE: Mp4FrameRate = 30;

export const GIF_FRAME_RATE_OPTIONS: readonly { value: GifFrameRate; label: string }[] = [
  { value: 15, label: '15 FPS - Balanced' },
  { value: 20, label: '20 FPS - Smooth' },
  { value: 25, label: '25 FPS - Very smooth' },
  { value: 30, label: '30 FPS - Maximum' },
];
export const DEFAULT_GIF_FRAME_RATE: GifFrameRate = 15;

export interface GifSizePreset {
  maxHeight: number;
  label: string;
}

export const GIF_SIZE_PRESETS: Readonly<Record<GifSizePresetId, GifSizePreset>> = {
  medium: { maxHeight: 720, label: 'Medium (720p)' },
  large: { maxHeight: 1080, label: 'Large (1080p)' },
  original: { maxHeight: Number.POSITIVE_INFINITY, label: 'Original' },
};
export const DEFAULT_GIF_SIZE_PRESET: GifSizePresetId = 'medium';

export const EXPORT_ENCODING_MODES = [
  'fast',
  'balanced',
  'quality',
] as const satisfies ExportEncodingMode[];
export const DEFAULT_EXPORT_ENCODING_MODE: ExportEncodingMode = 'balanced';

export const EXPORT_BACKEND_PREFERENCES = [
  'auto',
  'webcodecs',
  'vazeza',
] as const satisfies ExportBackendPreference[];
export const DEFAULT_EXPORT_BACKEND_PREFERENCE: ExportBackendPreference = 'auto';

export const EXPORT_QUALITIES = [
  'medium',
  'good',
  'high',
  'source',
] as const satisfies ExportQuality[];
export const DEFAULT_EXPORT_QUALITY: ExportQuality = 'source';

export function isSupportedMp4FrameRate(value: unknown): value is Mp4FrameRate {
  return isOneOf(MP4_FRAME_RATES, value);
}

export function normalizeMp4FrameRate(value: unknown): Mp4FrameRate {
  return isSupportedMp4FrameRate(value) ? value : DEFAULT_MP4_FRAME_RATE;
}

export function normalizeExportEncodingMode(value: unknown): ExportEncodingMode {
  return isOneOf(EXPORT_ENCODING_MODES, value) ? value : DEFAULT_EXPORT_ENCODING_MODE;
}

export function normalizeExportBackendPreference(value: unknown): ExportBackendPreference {
  return isOneOf(EXPORT_BACKEND_PREFERENCES, value) ? value : DEFAULT_EXPORT_BACKEND_PREFERENCE;
}

/** Projects may name older pipelines; there is one today. */
export function normalizeExportPipelineModel(_value: unknown): ExportPipelineModel {
  return 'modern';
}
