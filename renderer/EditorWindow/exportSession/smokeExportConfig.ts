/*
 * Turns the query of the page's address into the options of an unattended export. Unless
 * `smokeExport` is exactly `1`, the result is switched off and the other keys aren't read.
 * Otherwise the small readers inside `parseSmokeExportConfig` check each choice and number, and
 * turn what they refuse into `undefined`, so that later code can fall back with `??`. Paths are
 * passed on as they stand, without a check.
 */
import type { PipelineModel, RenderBackend } from '../../export/types';
import type {
  ExportBackendPreference,
  ExportEncodingMode,
  ExportQuality,
  Mp4FrameRate,
} from '../../project/exportOptions';
import {
  EXPORT_BACKEND_PREFERENCES,
  EXPORT_ENCODING_MODES,
  EXPORT_QUALITIES,
  isSupportedMp4FrameRate,
} from '../../project/exportOptions';
import { isOneOf } from '../../project/oneOf';

/** An export that runs without a user, as the page's address asks for it. */
export interface SmokeExportConfig {
  enabled: boolean;
  inputPath: string | null;
  /** Where the video goes without a dialog; the report is written beside it. */
  outputPath: string | null;
  webcamInputPath: string | null;
  /** Opened instead of `inputPath`. */
  projectPath: string | null;
  /**
   * Only `1` in the query switches it on; `true` counts as off.
   */
  useNativeExport: boolean;
  encodingMode?: ExportEncodingMode;
  shadowIntensity?: number;
  webcamShadow?: number;
  webcamSize?: number;
  pipelineModel?: PipelineModel;
  backendPreference?: ExportBackendPreference;
  renderBackend?: RenderBackend;
  maxEncodeQueue?: number;
  maxDecodeQueue?: number;
  maxPendingFrames?: number;
  quality?: ExportQuality;
  fps?: Mp4FrameRate;
}

/**
 * `satisfies` checks that each entry is a known model, not that the list is complete: a model
 * added to `PipelineModel` is refused here until it is listed too.
 */
const PIPELINE_MODELS = ['modern', 'legacy'] as const satisfies PipelineModel[];
const RENDER_BACKENDS = ['webgl', 'webgpu'] as const satisfies RenderBackend[];

/** `search` is the query of the page's address. Values that make no sense are left out. */
export function parseSmokeExportConfig(search: string): SmokeExportConfig {
  const query = new URLSearchParams(search);
  if (query.get('smokeExport') !== '1') {
    return {
      enabled: false,
      inputPath: null,
      outputPath: null,
      webcamInputPath: null,
      projectPath: null,
      useNativeExport: false,
    };
  }
  // The type parameter carries the list's own union through, so that each field gets its exact
  // type without a cast.
  const readOneOf = <Value extends string>(key: string, values: readonly Value[]) => {
    const value = query.get(key);
    return isOneOf(values, value) ? value : undefined;
  };
  // For limits where zero makes no sense. `parseInt` reads the leading digits only: `8.9` and
  // `8px` both give 8, while `0` and `-3` give `undefined`.
  const readCount = (key: string) => {
    const count = Number.parseInt(query.get(key) ?? '', 10);
    return Number.isFinite(count) && count > 0 ? count : undefined;
  };
  // Unlike `readCount`, this keeps fractions and zero: `0.5` gives 0.5 and `0` gives 0, so a
  // shadow can be turned off on purpose; `-1` gives `undefined`.
  const readAmount = (key: string) => {
    const amount = Number.parseFloat(query.get(key) ?? '');
    return Number.isFinite(amount) && amount >= 0 ? amount : undefined;
  };
  // Read as a whole number first, so `29.97` becomes 29 before it is compared with the supported
  // rates.
  const fps = readCount('smokeFps');
  return {
    enabled: true,
    inputPath: query.get('smokeInput'),
    outputPath: query.get('smokeOutput'),
    webcamInputPath: query.get('smokeWebcamInput'),
    projectPath: query.get('smokeProject'),
    useNativeExport: query.get('smokeUseNativeExport') === '1',
    encodingMode: readOneOf('smokeEncodingMode', EXPORT_ENCODING_MODES),
    shadowIntensity: readAmount('smokeShadowIntensity'),
    webcamShadow: readAmount('smokeWebcamShadow'),
    webcamSize: readAmount('smokeWebcamSize'),
    pipelineModel: readOneOf('smokePipelineModel', PIPELINE_MODELS),
    backendPreference: readOneOf('smokeBackendPreference', EXPORT_BACKEND_PREFERENCES),
    renderBackend: readOneOf('smokeRenderBackend', RENDER_BACKENDS),
    maxEncodeQueue: readCount('smokeMaxEncodeQueue'),
    maxDecodeQueue: readCount('smokeMaxDecodeQueue'),
    maxPendingFrames: readCount('smokeMaxPendingFrames'),
    quality: readOneOf('smokeQuality', EXPORT_QUALITIES),
    fps: isSupportedMp4FrameRate(fps) ? fps : undefined,
  };
}
