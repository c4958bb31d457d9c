/*
 * Defines which settings make up a look and lists their names at run time, so that code can copy
 * or filter them. The export names form a list of their own, which is spread into the full list
 * and later subtracted to get the fields of the appearance store. The picker then builds a record
 * from any such list.
 */
import type { AppearanceSettings, EditorState, ExportSettings } from '../../project/types';

/** What the editor remembers from one recording to the next, and what a style preset holds. */
export type EditorLook = Omit<
  AppearanceSettings,
  'cropRegion' | 'zoomSmoothness' | 'zoomClassicMode'
> &
  ExportSettings &
  Pick<EditorState, 'aspectRatio'>;

/**
 * The satisfies clause rejects a name that isn't an export setting, but it doesn't notice a
 * missing one: a new setting has to be added here by hand.
 */
export const EXPORT_FIELDS = [
  'exportEncodingMode',
  'exportBackendPreference',
  'exportPipelineModel',
  'exportQuality',
  'mp4FrameRate',
  'exportFormat',
  'gifFrameRate',
  'gifLoop',
  'gifSizePreset',
] as const satisfies (keyof ExportSettings)[];

export const LOOK_FIELDS = [
  'wallpaper',
  'shadowIntensity',
  'backgroundBlur',
  'zoomMotionBlur',
  'zoomMotionBlurTuning',
  'zoomTemporalMotionBlur',
  'zoomMotionBlurSampleCount',
  'zoomMotionBlurShutterFraction',
  'connectZooms',
  'zoomInDurationMs',
  'zoomInOverlapMs',
  'zoomOutDurationMs',
  'connectedZoomGapMs',
  'connectedZoomDurationMs',
  'zoomInEasing',
  'zoomOutEasing',
  'connectedZoomEasing',
  'showCursor',
  'loopCursor',
  'cursorStyle',
  'cursorSize',
  'cursorSmoothing',
  'cursorSpringStiffnessMultiplier',
  'cursorSpringDampingMultiplier',
  'cursorSpringMassMultiplier',
  'cameraSpringStiffnessMultiplier',
  'cameraSpringDampingMultiplier',
  'cameraSpringMassMultiplier',
  'cursorMotionBlur',
  'cursorClickEffect',
  'cursorClickEffectColor',
  'cursorClickEffectScale',
  'cursorClickEffectOpacity',
  'cursorClickEffectDurationMs',
  'cursorClickBounce',
  'cursorClickBounceDuration',
  'cursorSway',
  'borderRadius',
  'padding',
  'webcam',
  'aspectRatio',
  ...EXPORT_FIELDS,
] as const satisfies (keyof EditorLook)[];

/**
 * The lists are const, so these are unions of the literal names. The type guard below needs them
 * to subtract the export fields and aspectRatio.
 */
type LookField = (typeof LOOK_FIELDS)[number];
type ExportField = (typeof EXPORT_FIELDS)[number];

/** The part of a look that the appearance store holds. */
export const APPEARANCE_LOOK_FIELDS = LOOK_FIELDS.filter(
  (key): key is Exclude<LookField, ExportField | 'aspectRatio'> =>
    key !== 'aspectRatio' && !(EXPORT_FIELDS as readonly string[]).includes(key),
);

/** A new record with exactly these fields, in this order. */
export function pickFields<From extends object, Key extends keyof From>(
  from: From,
  keys: readonly Key[],
): Pick<From, Key> {
  // The copy is shallow: a nested value such as webcam is shared with the source. A key that the
  // source lacks appears with the value undefined.
  return Object.fromEntries(keys.map((key) => [key, from[key]])) as Pick<From, Key>;
}
