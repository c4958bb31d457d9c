import { DEFAULT_ASPECT_RATIO, isAspectRatioPreset, isCustomAspectRatio } from './aspectRatio';
import { normalizeCropRegion } from './cropRegion';
import {
  DEFAULT_CURSOR_CLICK_EFFECT_DURATION_MS,
  DEFAULT_CURSOR_CLICK_EFFECT_OPACITY,
  DEFAULT_CURSOR_CLICK_EFFECT_SCALE,
  DEFAULT_CURSOR_MOTION_BLUR,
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
  GIF_FRAME_RATE_OPTIONS,
  GIF_SIZE_PRESETS,
  normalizeExportBackendPreference,
  normalizeExportEncodingMode,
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
  findMatchingMotionPreset,
  MOTION_PRESETS,
  pickMotionValues,
} from './motionPresets';
import {
  normalizeAnnotationRegions,
  normalizeAudioRegions,
  normalizeCaptionCues,
  normalizeClipRegions,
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
  readRecord,
  type UnknownRecord,
} from './readValue';
import { normalizeMotionBlurSampleCount } from './temporalMotionBlur';
import type { EditorState, ExportSettings, GifSizePresetId, MotionValues } from './types';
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

const GIF_FRAME_RATES = GIF_FRAME_RATE_OPTIONS.map((option) => option.value);
const GIF_SIZE_PRESET_IDS = Object.keys(GIF_SIZE_PRESETS) as GifSizePresetId[];

/**
 * Motion comes in presets: values that were set outside one return as the default preset, so that
 * the settings panel always has a preset to show.
 */
function normalizeMotionValues(stored: UnknownRecord): MotionValues {
  const read = (key: keyof MotionValues, min: number, max: number) =>
    readNumber(stored[key], min, max, DEFAULT_MOTION_PRESET[key]);
  const presetId = findMatchingMotionPreset({
    zoomInDurationMs: read('zoomInDurationMs', 60, 4000),
    zoomOutDurationMs: read('zoomOutDurationMs', 60, 4000),
    cursorSize: read('cursorSize', 0.5, 10),
    cursorSmoothing: read('cursorSmoothing', 0, 2),
    cursorSpringStiffnessMultiplier: read('cursorSpringStiffnessMultiplier', 0.25, 3),
    cursorSpringDampingMultiplier: read('cursorSpringDampingMultiplier', 0.25, 3),
    cursorSpringMassMultiplier: read('cursorSpringMassMultiplier', 0.25, 3),
    cursorClickBounce: read('cursorClickBounce', 0, 5),
    cursorClickBounceDuration: read('cursorClickBounceDuration', 60, 500),
  });
  return pickMotionValues(
    MOTION_PRESETS.find((preset) => preset.id === presetId) ?? DEFAULT_MOTION_PRESET,
  );
}

function readCursorStyle(value: unknown): string {
  // The name that older projects store.
  return value === 'mono' ? 'tahoe-inverted' : readFilledText(value, DEFAULT_CURSOR_STYLE);
}

export function normalizeAspectRatio(value: unknown): string {
  return typeof value === 'string' && (isAspectRatioPreset(value) || isCustomAspectRatio(value))
    ? value
    : DEFAULT_ASPECT_RATIO;
}

function normalizeExportSettings(stored: UnknownRecord): ExportSettings {
  return {
    exportEncodingMode: normalizeExportEncodingMode(stored.exportEncodingMode),
    exportBackendPreference: normalizeExportBackendPreference(stored.exportBackendPreference),
    exportPipelineModel: normalizeExportPipelineModel(stored.exportPipelineModel),
    exportQuality: isOneOf(EXPORT_QUALITIES, stored.exportQuality)
      ? stored.exportQuality
      : DEFAULT_EXPORT_QUALITY,
    mp4FrameRate: normalizeMp4FrameRate(stored.mp4FrameRate),
    exportFormat: stored.exportFormat === 'gif' ? 'gif' : 'mp4',
    gifFrameRate: isOneOf(GIF_FRAME_RATES, stored.gifFrameRate)
      ? stored.gifFrameRate
      : DEFAULT_GIF_FRAME_RATE,
    gifLoop: readBoolean(stored.gifLoop, true),
    gifSizePreset: isOneOf(GIF_SIZE_PRESET_IDS, stored.gifSizePreset)
      ? stored.gifSizePreset
      : DEFAULT_GIF_SIZE_PRESET,
  };
}

/**
 * Turns any value into a complete, valid editor state. Every stored state passes through here, from
 * whichever version of the program it comes; nothing makes it fail.
 */
export function normalizeEditorState(value: unknown): EditorState {
  const stored = readRecord(value);
  const motion = normalizeMotionValues(stored);
  const zoomMotionBlur = readNumber(stored.zoomMotionBlur, 0, 2, DEFAULT_ZOOM_MOTION_BLUR);
  // Bounded by the stored duration, not by the one that the motion preset replaces it with.
  const longestOverlapMs = readNumber(
    stored.zoomInDurationMs,
    60,
    4000,
    DEFAULT_MOTION_PRESET.zoomInDurationMs,
  );

  return {
    wallpaper: typeof stored.wallpaper === 'string' ? stored.wallpaper : DEFAULT_WALLPAPER,
    shadowIntensity: isFiniteNumber(stored.shadowIntensity)
      ? stored.shadowIntensity
      : DEFAULT_SHADOW_INTENSITY,
    backgroundBlur: readNumber(stored.backgroundBlur, 0, 8, stored.showBlur ? 2 : 0),
    zoomMotionBlur,
    zoomMotionBlurTuning: normalizeZoomMotionBlurTuning(stored.zoomMotionBlurTuning),
    zoomTemporalMotionBlur: readNumber(stored.zoomTemporalMotionBlur, 0, 2, zoomMotionBlur),
    zoomMotionBlurSampleCount: normalizeMotionBlurSampleCount(
      isFiniteNumber(stored.zoomMotionBlurSampleCount) ? stored.zoomMotionBlurSampleCount : 13,
    ),
    zoomMotionBlurShutterFraction: readNumber(stored.zoomMotionBlurShutterFraction, 0.18, 3, 0.94),
    connectZooms: readBoolean(stored.connectZooms, true),
    zoomInDurationMs: motion.zoomInDurationMs,
    zoomInOverlapMs: readNumber(
      stored.zoomInOverlapMs,
      0,
      longestOverlapMs,
      DEFAULT_ZOOM_IN_OVERLAP_MS,
    ),
    zoomOutDurationMs: motion.zoomOutDurationMs,
    connectedZoomGapMs: readNumber(
      stored.connectedZoomGapMs,
      0,
      5000,
      DEFAULT_CONNECTED_ZOOM_GAP_MS,
    ),
    connectedZoomDurationMs: readNumber(
      stored.connectedZoomDurationMs,
      60,
      4000,
      DEFAULT_CONNECTED_ZOOM_DURATION_MS,
    ),
    zoomInEasing: normalizeZoomEasing(stored.zoomInEasing, DEFAULT_ZOOM_IN_EASING),
    zoomOutEasing: normalizeZoomEasing(stored.zoomOutEasing, DEFAULT_ZOOM_OUT_EASING),
    connectedZoomEasing: normalizeZoomEasing(
      stored.connectedZoomEasing,
      DEFAULT_CONNECTED_ZOOM_EASING,
    ),
    showCursor: readBoolean(stored.showCursor, true),
    loopCursor: readBoolean(stored.loopCursor, false),
    cursorStyle: readCursorStyle(stored.cursorStyle),
    cursorClickEffect: normalizeClickEffect(stored.cursorClickEffect),
    cursorClickEffectColor: normalizeHexColor(stored.cursorClickEffectColor),
    cursorClickEffectScale: readNumber(
      stored.cursorClickEffectScale,
      0.5,
      2,
      DEFAULT_CURSOR_CLICK_EFFECT_SCALE,
    ),
    cursorClickEffectOpacity: readNumber(
      stored.cursorClickEffectOpacity,
      0,
      1,
      DEFAULT_CURSOR_CLICK_EFFECT_OPACITY,
    ),
    cursorClickEffectDurationMs: readNumber(
      stored.cursorClickEffectDurationMs,
      120,
      1200,
      DEFAULT_CURSOR_CLICK_EFFECT_DURATION_MS,
    ),
    cursorSize: motion.cursorSize,
    cursorSmoothing: motion.cursorSmoothing,
    cursorSpringStiffnessMultiplier: motion.cursorSpringStiffnessMultiplier,
    cursorSpringDampingMultiplier: motion.cursorSpringDampingMultiplier,
    cursorSpringMassMultiplier: motion.cursorSpringMassMultiplier,
    cameraSpringStiffnessMultiplier: readNumber(
      stored.cameraSpringStiffnessMultiplier,
      0.25,
      3,
      DEFAULT_CAMERA_SPRING.cameraSpringStiffnessMultiplier,
    ),
    cameraSpringDampingMultiplier: readNumber(
      stored.cameraSpringDampingMultiplier,
      0.25,
      3,
      DEFAULT_CAMERA_SPRING.cameraSpringDampingMultiplier,
    ),
    cameraSpringMassMultiplier: readNumber(
      stored.cameraSpringMassMultiplier,
      0.25,
      3,
      DEFAULT_CAMERA_SPRING.cameraSpringMassMultiplier,
    ),
    // No longer adjustable: old values would leave a look that nobody can change back.
    zoomSmoothness: DEFAULT_ZOOM_SMOOTHNESS,
    zoomClassicMode: readBoolean(stored.zoomClassicMode, false),
    cursorMotionBlur: DEFAULT_CURSOR_MOTION_BLUR,
    cursorClickBounce: motion.cursorClickBounce,
    cursorClickBounceDuration: motion.cursorClickBounceDuration,
    cursorSway: readNumber(stored.cursorSway, 0, 2, DEFAULT_CURSOR_SWAY),
    borderRadius: readNumber(stored.borderRadius, 0, 50, getDefaultBorderRadius()),
    padding: normalizePadding(stored.padding),
    cropRegion: normalizeCropRegion(readRecord(stored.cropRegion)),
    zoomRegions: normalizeZoomRegions(stored.zoomRegions),
    trimRegions: normalizeTrimRegions(stored.trimRegions),
    clipRegions: normalizeClipRegions(stored.clipRegions),
    autoFullTrackClipId:
      typeof stored.autoFullTrackClipId === 'string' ? stored.autoFullTrackClipId : null,
    autoFullTrackClipEndMs: isFiniteNumber(stored.autoFullTrackClipEndMs)
      ? Math.round(stored.autoFullTrackClipEndMs)
      : null,
    speedRegions: normalizeSpeedRegions(stored.speedRegions),
    annotationRegions: normalizeAnnotationRegions(stored.annotationRegions),
    audioRegions: normalizeAudioRegions(stored.audioRegions),
    autoCaptions: normalizeCaptionCues(stored.autoCaptions),
    autoCaptionSettings: normalizeAutoCaptionSettings(stored.autoCaptionSettings),
    webcam: normalizeWebcamOverlay(stored.webcam),
    sourceAudioTrackSettingsByClip: readAudioSettings(stored.sourceAudioTrackSettingsByClip),
    defaultSourceAudioTrackSettings: readAudioSettings(stored.defaultSourceAudioTrackSettings),
    aspectRatio: normalizeAspectRatio(stored.aspectRatio),
    ...normalizeExportSettings(stored),
  };
}

/** Taken over as stored; whoever plays a track reads missing levels as full volume. */
function readAudioSettings<Settings extends object>(value: unknown): Settings {
  return (isRecord(value) ? value : {}) as Settings;
}

/** What a new document starts from. */
export const DEFAULT_EDITOR_STATE: Readonly<EditorState> = normalizeEditorState({});
