import { REGION_FILES } from '../../bridge/records/projectFiles';
import { DEFAULT_ASPECT_RATIO, isAspectRatioPreset, isCustomAspectRatio } from './aspectRatio';
import { normalizeCropRegion } from './cropRegion';
import {
  DEFAULT_CURSOR_CLICK_BOUNCE,
  DEFAULT_CURSOR_CLICK_BOUNCE_DURATION,
  DEFAULT_CURSOR_CLICK_EFFECT_DURATION_MS,
  DEFAULT_CURSOR_CLICK_EFFECT_OPACITY,
  DEFAULT_CURSOR_CLICK_EFFECT_SCALE,
  DEFAULT_CURSOR_MOTION_BLUR,
  DEFAULT_CURSOR_SIZE,
  DEFAULT_CURSOR_STYLE,
  DEFAULT_CURSOR_SWAY,
  normalizeClickEffect,
  normalizeHexColor,
} from './cursorDefaults';
import {
  DEFAULT_EXPORT_QUALITY,
  DEFAULT_GIF_FRAME_RATE,
  DEFAULT_GIF_SIZE_PRESET,
  EXPORT_QUALITIES,
  GIF_FRAME_RATES,
  GIF_SIZE_PRESETS,
  type GifSizePresetId,
  normalizeExportBackendPreference,
  normalizeExportEncodingMode,
  normalizeExportFormat,
  normalizeExportPipelineModel,
  normalizeMp4FrameRate,
} from './exportOptions';
import {
  DEFAULT_CAMERA_SPRING,
  DEFAULT_SHADOW_INTENSITY,
  getDefaultBorderRadius,
} from './frameDefaults';
import {
  DEFAULT_MOTION_PRESET,
  DEFAULT_ZOOM_SMOOTHNESS,
  type MotionValues,
  normalizeMotionValues,
} from './motionPresets';
import {
  normalizeAnnotationRegions,
  normalizeAudioRegions,
  normalizeCaptionCues,
  normalizeClipRegions,
  normalizeCutOffRegions,
  normalizeSpeedRegions,
  normalizeTrimRegions,
  normalizeZoomRegions,
} from './normalizeRegions';
import {
  normalizeAutoCaptionSettings,
  normalizePadding,
  normalizeWebcamOverlay,
  normalizeZoomMotionBlurTuning,
} from './normalizeSettings';
import { isOneOf } from './oneOf';
import {
  isFiniteNumber,
  isRecord,
  readBoolean,
  readFilledText,
  readNumber,
  type UnknownRecord,
} from './readValue';
import { normalizeMotionBlurSampleCount } from './temporalMotionBlur';
import type { SourceAudioTrackSettings } from './types';
import { DEFAULT_WALLPAPER } from './wallpapers';
import {
  DEFAULT_CONNECTED_ZOOM_DURATION_MS,
  DEFAULT_CONNECTED_ZOOM_EASING,
  DEFAULT_CONNECTED_ZOOM_GAP_MS,
  DEFAULT_ZOOM_IN_EASING,
  DEFAULT_ZOOM_IN_OVERLAP_MS,
  DEFAULT_ZOOM_MOTION_BLUR,
  DEFAULT_ZOOM_OUT_EASING,
  normalizeZoomEasing,
} from './zoomDefaults';

/**
 * Every field of an edit, declared once: how it is read from a stored edit of any age (with its
 * default and its limits), which store of the editor holds it, and where it is kept. All other lists
 * of fields, and the types, are made from this table.
 */

/**
 * Reads one stored value. A value that doesn't fit becomes the default, and no value makes this
 * fail.
 */
type Read<Value> = (value: unknown, stored: UnknownRecord) => Value;

/** Of the look: saved with the project, taken along in presets and to the next recording. */
const look = <Value>(read: Read<Value>) =>
  ({ read, store: 'appearance', isSaved: true, isLook: true, isRemembered: true }) as const;
/**
 * Like `look`, but without a control in the interface, so the next recording gets the program's
 * default again.
 */
const unchosen = <Value>(read: Read<Value>) => ({ ...look(read), isRemembered: false }) as const;
/**
 * Belongs to the picture of this one recording, such as its crop, and is not taken along to the
 * next.
 */
const picture = <Value>(read: Read<Value>) =>
  ({ read, store: 'appearance', isSaved: true, isLook: false }) as const;
/** Lies on the timeline, and an undo brings it back. */
const regions = <Value>(read: Read<Value>) =>
  ({ read, store: 'timeline', isSaved: true, isLook: false, isUndone: true }) as const;
/** Belongs to the timeline, and stays as it is when something is undone. */
const timelineSetting = <Value>(read: Read<Value>) =>
  ({ ...regions(read), isUndone: false }) as const;
const exporting = <Value>(read: Read<Value>) =>
  ({ read, store: 'exportSettings', isSaved: true, isLook: true, isRemembered: true }) as const;

const number = (min: number, max: number, fallback: number) => (value: unknown) =>
  readNumber(value, min, max, fallback);
const flag = (fallback: boolean) => (value: unknown) => readBoolean(value, fallback);
const springFactor = (fallback: number) => look(number(0.25, 3, fallback));
const motion = (field: keyof MotionValues) =>
  look((_, stored) => normalizeMotionValues(stored)[field]);

const readZoomMotionBlur = number(0, 2, DEFAULT_ZOOM_MOTION_BLUR);

/** Taken over as stored: the code that plays a track reads a missing level as full volume. */
function readAudioSettings<Settings extends object>(value: unknown): Settings {
  return (isRecord(value) ? value : {}) as Settings;
}

/** In the order in which a project file holds them. */
export const EDIT_FIELDS = {
  /** A public path of the catalogue, another image or video, a colour or a gradient. */
  wallpaper: look((value) => (typeof value === 'string' ? value : DEFAULT_WALLPAPER)),
  shadowIntensity: look(number(0, 2, DEFAULT_SHADOW_INTENSITY)),
  backgroundBlur: look((value, stored) => readNumber(value, 0, 8, stored.showBlur ? 2 : 0)),
  zoomMotionBlur: look(readZoomMotionBlur),
  zoomMotionBlurTuning: { ...unchosen(normalizeZoomMotionBlurTuning), isSaved: false },
  zoomTemporalMotionBlur: unchosen((value, stored) =>
    readNumber(value, 0, 2, readZoomMotionBlur(stored.zoomMotionBlur)),
  ),
  zoomMotionBlurSampleCount: unchosen((value) =>
    normalizeMotionBlurSampleCount(isFiniteNumber(value) ? value : 13),
  ),
  zoomMotionBlurShutterFraction: unchosen(number(0.18, 3, 0.94)),
  connectZooms: look(flag(true)),
  zoomInDurationMs: motion('zoomInDurationMs'),
  zoomInOverlapMs: look((value, stored) => {
    // Bounded by the stored duration, not by the one that the motion preset replaces it with.
    const longest = readNumber(
      stored.zoomInDurationMs,
      60,
      4000,
      DEFAULT_MOTION_PRESET.zoomInDurationMs,
    );
    return readNumber(value, 0, longest, DEFAULT_ZOOM_IN_OVERLAP_MS);
  }),
  zoomOutDurationMs: motion('zoomOutDurationMs'),
  connectedZoomGapMs: look(number(0, 5000, DEFAULT_CONNECTED_ZOOM_GAP_MS)),
  connectedZoomDurationMs: look(number(60, 4000, DEFAULT_CONNECTED_ZOOM_DURATION_MS)),
  zoomInEasing: look((value) => normalizeZoomEasing(value, DEFAULT_ZOOM_IN_EASING)),
  zoomOutEasing: look((value) => normalizeZoomEasing(value, DEFAULT_ZOOM_OUT_EASING)),
  connectedZoomEasing: look((value) => normalizeZoomEasing(value, DEFAULT_CONNECTED_ZOOM_EASING)),
  showCursor: look(flag(true)),
  loopCursor: look(flag(false)),
  cursorStyle: look((value) =>
    // The name that older projects store.
    value === 'mono' ? 'tahoe-inverted' : readFilledText(value, DEFAULT_CURSOR_STYLE),
  ),
  cursorSize: look(number(0.5, 10, DEFAULT_CURSOR_SIZE)),
  cursorSmoothing: motion('cursorSmoothing'),
  cursorSpringStiffnessMultiplier: motion('cursorSpringStiffnessMultiplier'),
  cursorSpringDampingMultiplier: motion('cursorSpringDampingMultiplier'),
  cursorSpringMassMultiplier: motion('cursorSpringMassMultiplier'),
  cameraSpringStiffnessMultiplier: springFactor(
    DEFAULT_CAMERA_SPRING.cameraSpringStiffnessMultiplier,
  ),
  cameraSpringDampingMultiplier: springFactor(DEFAULT_CAMERA_SPRING.cameraSpringDampingMultiplier),
  cameraSpringMassMultiplier: springFactor(DEFAULT_CAMERA_SPRING.cameraSpringMassMultiplier),
  // This setting has no control any more. An old project's value is ignored, since its user
  // couldn't change it back.
  zoomSmoothness: picture((): number => DEFAULT_ZOOM_SMOOTHNESS),
  zoomClassicMode: picture(flag(false)),
  cursorMotionBlur: look((): number => DEFAULT_CURSOR_MOTION_BLUR),
  cursorClickEffect: look((value) => normalizeClickEffect(value)),
  cursorClickEffectColor: look((value) => normalizeHexColor(value)),
  cursorClickEffectScale: look(number(0.5, 2, DEFAULT_CURSOR_CLICK_EFFECT_SCALE)),
  cursorClickEffectOpacity: look(number(0, 1, DEFAULT_CURSOR_CLICK_EFFECT_OPACITY)),
  cursorClickEffectDurationMs: look(number(120, 1200, DEFAULT_CURSOR_CLICK_EFFECT_DURATION_MS)),
  cursorClickBounce: look(number(0, 5, DEFAULT_CURSOR_CLICK_BOUNCE)),
  cursorClickBounceDuration: look(number(60, 500, DEFAULT_CURSOR_CLICK_BOUNCE_DURATION)),
  cursorSway: look(number(0, 2, DEFAULT_CURSOR_SWAY)),
  /** Percent of the frame height. */
  borderRadius: look((value) => readNumber(value, 0, 50, getDefaultBorderRadius())),
  padding: look(normalizePadding),
  cropRegion: picture(normalizeCropRegion),
  webcam: look(normalizeWebcamOverlay),
  zoomRegions: regions((value, stored) => normalizeZoomRegions(value, stored.cropRegion)),
  // Follows from the clips.
  trimRegions: timelineSetting(normalizeTrimRegions),
  clipRegions: regions(normalizeClipRegions),
  speedRegions: regions(normalizeSpeedRegions),
  annotationRegions: regions((value, stored) =>
    normalizeAnnotationRegions(value, stored.cropRegion),
  ),
  audioRegions: regions(normalizeAudioRegions),
  autoCaptions: regions(normalizeCaptionCues),
  autoCaptionSettings: timelineSetting(normalizeAutoCaptionSettings),
  /** "native", a preset such as "16:9", or a custom ratio of two whole numbers. */
  aspectRatio: { ...look(normalizeAspectRatio), store: 'ui' },
  exportEncodingMode: exporting(normalizeExportEncodingMode),
  exportBackendPreference: exporting(normalizeExportBackendPreference),
  exportPipelineModel: exporting(normalizeExportPipelineModel),
  exportQuality: exporting((value) =>
    isOneOf(EXPORT_QUALITIES, value) ? value : DEFAULT_EXPORT_QUALITY,
  ),
  mp4FrameRate: exporting(normalizeMp4FrameRate),
  exportFormat: exporting(normalizeExportFormat),
  gifFrameRate: exporting((value) =>
    isOneOf(GIF_FRAME_RATES, value) ? value : DEFAULT_GIF_FRAME_RATE,
  ),
  gifLoop: exporting(flag(true)),
  gifSizePreset: exporting(
    (value): GifSizePresetId =>
      typeof value === 'string' && Object.hasOwn(GIF_SIZE_PRESETS, value)
        ? (value as GifSizePresetId)
        : DEFAULT_GIF_SIZE_PRESET,
  ),
  /** By clip id. */
  sourceAudioTrackSettingsByClip: timelineSetting(
    readAudioSettings<Record<string, SourceAudioTrackSettings>>,
  ),
  /** For clips without levels of their own. */
  defaultSourceAudioTrackSettings: timelineSetting(readAudioSettings<SourceAudioTrackSettings>),
  cutOffRegions: regions(normalizeCutOffRegions),
} as const;

function normalizeAspectRatio(value: unknown): string {
  return typeof value === 'string' && (isAspectRatioPreset(value) || isCustomAspectRatio(value))
    ? value
    : DEFAULT_ASPECT_RATIO;
}

type Fields = typeof EDIT_FIELDS;
export type EditField = keyof Fields;
type FieldsWhere<Condition> = {
  [Field in EditField]: Fields[Field] extends Condition ? Field : never;
}[EditField];

export type EditValues = { [Field in EditField]: ReturnType<Fields[Field]['read']> };

const editFields = Object.keys(EDIT_FIELDS) as EditField[];

function fieldsWhere<Condition extends Partial<Fields[EditField]>>(
  condition: Condition,
): FieldsWhere<Condition>[] {
  const conditions = Object.entries(condition);
  return editFields.filter((field) => {
    const declared: UnknownRecord = { ...EDIT_FIELDS[field] };
    return conditions.every(([name, value]) => declared[name] === value);
  }) as FieldsWhere<Condition>[];
}

/** What a project file holds of the edit; a change of any of it counts as unsaved. */
export const PERSISTED_FIELDS = fieldsWhere({ isSaved: true } as const);
/** What the editor remembers from one recording to the next, and what a style preset holds. */
export const LOOK_FIELDS = fieldsWhere({ isLook: true } as const);
export const REMEMBERED_FIELDS = fieldsWhere({ isRemembered: true } as const);
export const EXPORT_FIELDS = fieldsWhere({ store: 'exportSettings' } as const);
export const TIMELINE_FIELDS = fieldsWhere({ store: 'timeline' } as const);
export const UNDONE_FIELDS = fieldsWhere({ isUndone: true } as const);
export const APPEARANCE_FIELDS = fieldsWhere({ store: 'appearance' } as const);
/** The part of a look that the appearance store holds. */
export const APPEARANCE_LOOK_FIELDS = fieldsWhere({ store: 'appearance', isLook: true } as const);
/** The rest of that store, such as the crop: another recording starts without it. */
export const PICTURE_FIELDS = fieldsWhere({ store: 'appearance', isLook: false } as const);

/** The look of the edit. */
export type AppearanceSettings = Pick<EditValues, (typeof APPEARANCE_FIELDS)[number]>;
export type ExportSettings = Pick<EditValues, (typeof EXPORT_FIELDS)[number]>;
export type EditorLook = Pick<EditValues, (typeof LOOK_FIELDS)[number]>;
/** The edit as a project file stores it. */
export type PersistedEditorState = Pick<EditValues, (typeof PERSISTED_FIELDS)[number]>;
export type EditorRegions = Pick<EditValues, (typeof UNDONE_FIELDS)[number] | 'trimRegions'>;

/** The lists on the timeline. */
export type RegionList = Exclude<(typeof UNDONE_FIELDS)[number], 'cutOffRegions'>;

/** Nobody reads it: a new list doesn’t compile until `REGION_FILES` tells where its regions name files. */
export const regionFileFields: Record<RegionList, object> = REGION_FILES;
