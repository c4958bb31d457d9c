/*
 * Loads and saves the settings that a new editor window starts from. Whatever was stored is
 * treated as unknown data: an old corner radius is converted first, then the look is merged over
 * the defaults, and the remaining fields are checked one by one. Saving runs through the same
 * loading, so a partial change is laid over a complete record.
 */
import { readStoredSetting, writeStoredSetting } from '../../appSettings';
import { type EditorLook, LOOK_FIELDS, REMEMBERED_FIELDS } from '../../project/editFields';
import {
  normalizeExportBackendPreference,
  normalizeExportPipelineModel,
  normalizeMp4FrameRate,
} from '../../project/exportOptions';
import { borderRadiusPxToPercent, getDefaultBorderRadius } from '../../project/frameDefaults';
import { DEFAULT_EDITOR_STATE, normalizeEditorState } from '../../project/normalizeEditorState';
import { pickFields } from '../../project/pickFields';
import { readBoolean, readRecord, type UnknownRecord } from '../../project/readValue';

/** What every new editor window starts from. */
export interface EditorPreferences extends EditorLook {
  /** Older versions stored pixels and no unit. */
  borderRadiusUnit: 'percent';
  /**
   * A positive whole number as text, like the height.
   */
  customAspectWidth: string;
  customAspectHeight: string;
  customWallpapers: string[];
  autoApplyFreshRecordingAutoZooms: boolean;
  whisperExecutablePath: string | null;
  whisperModelPath: string | null;
}

export const EDITOR_PREFERENCES_KEY = 'quillary.editor.preferences';

export const DEFAULT_EDITOR_PREFERENCES: Readonly<EditorPreferences> = {
  ...pickFields(DEFAULT_EDITOR_STATE, LOOK_FIELDS),
  borderRadiusUnit: 'percent',
  customAspectWidth: '16',
  customAspectHeight: '9',
  customWallpapers: [],
  autoApplyFreshRecordingAutoZooms: true,
  whisperExecutablePath: null,
  whisperModelPath: null,
};

/**
 * These fields judge a stored value themselves instead of falling back to the given defaults.
 */
const EXPORT_NORMALIZERS: Partial<Record<keyof EditorLook, (value: unknown) => unknown>> = {
  exportBackendPreference: normalizeExportBackendPreference,
  exportPipelineModel: normalizeExportPipelineModel,
  mp4FrameRate: normalizeMp4FrameRate,
};

/** Lays a stored, perhaps incomplete look over a complete one. */
export function mergeEditorSettings(partial: object, defaults: EditorLook): EditorLook {
  const stored = partial as UnknownRecord;
  const merged: UnknownRecord = {};
  for (const key of REMEMBERED_FIELDS) {
    const normalize = EXPORT_NORMALIZERS[key];
    // A stored null goes to the normalizer when the field has one; elsewhere null and missing
    // values take the default, while false and 0 are kept.
    merged[key] =
      normalize && key in stored ? normalize(stored[key]) : (stored[key] ?? defaults[key]);
  }
  return pickFields(normalizeEditorState(merged), LOOK_FIELDS);
}

function upgradeBorderRadius(stored: UnknownRecord): UnknownRecord {
  const { borderRadius, borderRadiusUnit } = stored;
  // A number without the percent unit is in pixels. Saving writes the unit, so a value is
  // converted only once.
  if (borderRadiusUnit === 'percent' || typeof borderRadius !== 'number') return stored;
  // A stored 0 pixels becomes the default radius, not square corners.
  return {
    ...stored,
    borderRadius:
      borderRadius === 0 ? getDefaultBorderRadius() : borderRadiusPxToPercent(borderRadius),
  };
}

function readPositiveInteger(value: unknown, fallback: string): string {
  // Text such as '16.9' gives '16', while '0', 'abc' and the number 16 give the fallback.
  const number = typeof value === 'string' ? Number.parseInt(value, 10) : Number.NaN;
  return Number.isFinite(number) && number > 0 ? String(number) : fallback;
}

function readPath(value: unknown, fallback: string | null): string | null {
  // Blank text is trimmed to nothing and so takes the fallback.
  return (typeof value === 'string' && value.trim()) || fallback;
}

export function normalizeEditorPreferences(
  value: unknown,
  defaults: EditorPreferences = DEFAULT_EDITOR_PREFERENCES,
): EditorPreferences {
  // This comes before the merge because the result is always labelled as percent.
  const stored = upgradeBorderRadius(readRecord(value));
  const isFilledText = (entry: unknown): entry is string =>
    typeof entry === 'string' && entry !== '';
  // Wallpapers lose empty entries and duplicates but keep their order. A stored empty list stays
  // empty; only something that isn't a list takes the default.
  return {
    ...mergeEditorSettings(stored, defaults),
    borderRadiusUnit: 'percent',
    customAspectWidth: readPositiveInteger(stored.customAspectWidth, defaults.customAspectWidth),
    customAspectHeight: readPositiveInteger(stored.customAspectHeight, defaults.customAspectHeight),
    customWallpapers: Array.isArray(stored.customWallpapers)
      ? [...new Set(stored.customWallpapers.filter(isFilledText))]
      : defaults.customWallpapers,
    autoApplyFreshRecordingAutoZooms: readBoolean(
      stored.autoApplyFreshRecordingAutoZooms,
      defaults.autoApplyFreshRecordingAutoZooms,
    ),
    whisperExecutablePath: readPath(stored.whisperExecutablePath, defaults.whisperExecutablePath),
    whisperModelPath: readPath(stored.whisperModelPath, defaults.whisperModelPath),
  };
}

export function loadEditorPreferences(): EditorPreferences {
  return normalizeEditorPreferences(readStoredSetting(EDITOR_PREFERENCES_KEY));
}

/** Fields that aren't given keep their stored values. */
export function saveEditorPreferences(changes: Partial<EditorPreferences>): void {
  // The changes are written as given and are checked only at the next load.
  writeStoredSetting(EDITOR_PREFERENCES_KEY, { ...loadEditorPreferences(), ...changes });
}
