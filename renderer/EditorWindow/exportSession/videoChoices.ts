/*
 * Settles the options of an MP4 export from three sources. The pipeline model is chosen first,
 * because the backend and the use of the native export both depend on it.
 */
import type { Mp4ExportRequest, PipelineModel } from '../../export/types';
import type { ExportSettings } from '../../project/editFields';
import type {
  ExportBackendPreference,
  ExportEncodingMode,
  ExportQuality,
  Mp4FrameRate,
} from '../../project/exportOptions';
import type { SmokeExportConfig } from './smokeExportConfig';

export interface VideoChoices {
  quality: ExportQuality;
  encodingMode: ExportEncodingMode;
  frameRate: Mp4FrameRate;
  pipelineModel: PipelineModel;
  backendPreference: ExportBackendPreference;
  usesNativeExport: boolean;
}

function chooseBackend(
  pipelineModel: PipelineModel,
  smoke: SmokeExportConfig,
): ExportBackendPreference {
  // Stands before the unattended options, so even an explicit `backendPreference` has no effect
  // with the legacy pipeline.
  if (pipelineModel === 'legacy') return 'webcodecs';
  if (!smoke.enabled) return 'auto';
  // An unattended run doesn't fall back to `auto`: without a preference, `useNativeExport` decides
  // between `vazeza` and `webcodecs`.
  return smoke.backendPreference ?? (smoke.useNativeExport ? 'vazeza' : 'webcodecs');
}

/** An unattended export's own options come first, then what was asked for, then the settings. */
export function chooseVideoOptions(
  request: Mp4ExportRequest,
  settings: ExportSettings,
  smoke: SmokeExportConfig,
): VideoChoices {
  // An unattended run passes over the request and the settings here, so the user's saved pipeline
  // can't change its result.
  const pipelineModel = smoke.enabled
    ? (smoke.pipelineModel ?? 'modern')
    : (request.pipelineModel ?? settings.exportPipelineModel);
  return {
    quality: smoke.quality ?? request.quality ?? settings.exportQuality,
    encodingMode: smoke.encodingMode ?? request.encodingMode ?? settings.exportEncodingMode,
    frameRate: smoke.fps ?? request.mp4FrameRate ?? settings.mp4FrameRate,
    pipelineModel,
    backendPreference: chooseBackend(pipelineModel, smoke),
    usesNativeExport: pipelineModel === 'modern' && (!smoke.enabled || smoke.useNativeExport),
  };
}
