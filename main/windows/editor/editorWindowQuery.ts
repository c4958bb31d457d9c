/*
 * Builds the flat record of strings that an editor page gets at its start from environment
 * variables. Two tables map each query key to the variable that supplies it, and valuesOf reads a
 * whole table at once. The first table counts in any run, the second only when isUnattendedExport
 * holds.
 */
import type { Environment } from '../../../shell';

/** What the editor's page is told at its start, beside its window type. */
type EditorWindowQuery = Record<string, string>;

const developmentKeys = {
  devOpenInput: 'QUILLARY_DEV_OPEN_RECORDING_INPUT',
  devOpenWebcam: 'QUILLARY_DEV_OPEN_RECORDING_WEBCAM',
};

const unattendedExportKeys = {
  smokeInput: 'QUILLARY_SMOKE_EXPORT_INPUT',
  smokeOutput: 'QUILLARY_SMOKE_EXPORT_OUTPUT',
  smokeUseNativeExport: 'QUILLARY_SMOKE_EXPORT_USE_NATIVE',
  smokeEncodingMode: 'QUILLARY_SMOKE_EXPORT_ENCODING_MODE',
  smokeShadowIntensity: 'QUILLARY_SMOKE_EXPORT_SHADOW_INTENSITY',
  smokeWebcamInput: 'QUILLARY_SMOKE_EXPORT_WEBCAM_INPUT',
  smokeWebcamShadow: 'QUILLARY_SMOKE_EXPORT_WEBCAM_SHADOW',
  smokeWebcamSize: 'QUILLARY_SMOKE_EXPORT_WEBCAM_SIZE',
  smokePipelineModel: 'QUILLARY_SMOKE_EXPORT_PIPELINE',
  smokeBackendPreference: 'QUILLARY_SMOKE_EXPORT_BACKEND',
  smokeRenderBackend: 'QUILLARY_SMOKE_EXPORT_RENDER_BACKEND',
  smokeMaxEncodeQueue: 'QUILLARY_SMOKE_EXPORT_MAX_ENCODE_QUEUE',
  smokeMaxDecodeQueue: 'QUILLARY_SMOKE_EXPORT_MAX_DECODE_QUEUE',
  smokeMaxPendingFrames: 'QUILLARY_SMOKE_EXPORT_MAX_PENDING_FRAMES',
  smokeProject: 'QUILLARY_SMOKE_EXPORT_PROJECT',
  smokeQuality: 'QUILLARY_SMOKE_EXPORT_QUALITY',
  smokeFps: 'QUILLARY_SMOKE_EXPORT_FPS',
};

/** The program opens the editor, exports and ends, without a user. */
export function isUnattendedExport(env: Environment): boolean {
  return env.QUILLARY_SMOKE_EXPORT === '1';
}

/**
 * An unset variable and an empty one are both left out, so the result holds no empty strings. The
 * text '0' isn't empty and is passed on as it stands.
 */
function valuesOf(env: Environment, keys: Record<string, string>): EditorWindowQuery {
  const entries = Object.entries(keys).flatMap(([key, variable]) => {
    const value = env[variable];
    return value ? [[key, value]] : [];
  });
  return Object.fromEntries(entries);
}

export function editorWindowQuery(env: Environment): EditorWindowQuery {
  const query = valuesOf(env, developmentKeys);
  if (!isUnattendedExport(env)) return query;
  // This one key is taken out of the rest because only the exact value '1' may reach the page:
  // with '0' or 'true' the key is absent, since spreading false adds nothing.
  const { smokeUseNativeExport, ...smoke } = valuesOf(env, unattendedExportKeys);
  return {
    ...query,
    smokeExport: '1',
    ...smoke,
    ...(smokeUseNativeExport === '1' && { smokeUseNativeExport }),
  };
}
