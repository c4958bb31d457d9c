import { readStoredSetting, writeStoredSetting } from '../../../appSettings';
import type { EditorLook } from '../../../project/editFields';
import { normalizeEditorState } from '../../../project/normalizeEditorState';
import { isRecord, readRecord } from '../../../project/readValue';
import type {
  AutoCaptionSettings,
  CropRegion,
  WebcamOverlaySettings,
} from '../../../project/types';
import {
  type EditorPreferences,
  mergeEditorSettings,
  normalizeEditorPreferences,
} from '../editorPreferences';

/** A look to take to other recordings: never a webcam file. */
export interface EditorPresetSnapshot
  extends Omit<EditorLook, 'webcam'>,
    Pick<EditorPreferences, 'borderRadiusUnit' | 'whisperExecutablePath' | 'whisperModelPath'> {
  webcam: Omit<WebcamOverlaySettings, 'sourcePath'>;
  cropRegion: CropRegion;
  autoCaptionSettings: AutoCaptionSettings;
}

export interface EditorPreset {
  id: string;
  name: string;
  /** ISO 8601, as `updatedAt`. */
  createdAt: string;
  updatedAt: string;
  snapshot: EditorPresetSnapshot;
}

const EDITOR_PRESETS_KEY = 'quillary.editor.presets';

/**
 * A preset keeps how the webcam looks, but not its file, its start or whether it is shown: the
 * preset of a film without a webcam would otherwise hide the webcam of the next film.
 */
export function withoutWebcamSource({
  sourcePath: _,
  ...webcam
}: WebcamOverlaySettings): Omit<WebcamOverlaySettings, 'sourcePath'> {
  return { ...webcam, enabled: false, timeOffsetMs: 0, gaps: [] };
}

/**
 * A preset doesn't keep whether captions are shown: the preset of a film without captions would
 * otherwise hide those of the next film.
 */
export function withoutCaptionSwitch(settings: AutoCaptionSettings): AutoCaptionSettings {
  return { ...settings, enabled: false };
}

export function normalizePresetSnapshot(value: unknown): EditorPresetSnapshot {
  const stored = readRecord(value);
  const preferences = normalizeEditorPreferences(stored);
  const { webcam, ...look } = mergeEditorSettings(preferences, preferences);
  const { cropRegion, autoCaptionSettings } = normalizeEditorState({
    cropRegion: stored.cropRegion,
    autoCaptionSettings: stored.autoCaptionSettings,
  });
  return {
    ...look,
    webcam: withoutWebcamSource(webcam),
    borderRadiusUnit: 'percent',
    cropRegion,
    autoCaptionSettings: withoutCaptionSwitch(autoCaptionSettings),
    whisperExecutablePath: preferences.whisperExecutablePath,
    whisperModelPath: preferences.whisperModelPath,
  };
}

/** Two snapshots are the same look exactly when their keys are equal. */
export function presetSnapshotKey(snapshot: EditorPresetSnapshot): string {
  // The paths of the speech programs are stored as well, but they don't change how the film looks.
  const { whisperExecutablePath, whisperModelPath, ...look } = normalizePresetSnapshot(snapshot);
  return JSON.stringify(look);
}

export function collapseWhiteSpace(text: string): string {
  return text.trim().replace(/\s+/g, ' ');
}

function readDate(value: unknown, fallback: string): string {
  const time = typeof value === 'string' ? Date.parse(value) : Number.NaN;
  return Number.isNaN(time) ? fallback : new Date(time).toISOString();
}

/** Newest first. */
export function normalizePresets(value: unknown): EditorPreset[] {
  if (!Array.isArray(value)) return [];
  const presets: EditorPreset[] = [];
  for (const stored of value) {
    if (!isRecord(stored)) continue;
    const name = typeof stored.name === 'string' ? collapseWhiteSpace(stored.name) : '';
    if (!name) continue;
    const now = new Date().toISOString();
    presets.push({
      id: typeof stored.id === 'string' && stored.id.trim() ? stored.id : crypto.randomUUID(),
      name,
      createdAt: readDate(stored.createdAt, now),
      updatedAt: readDate(stored.updatedAt, now),
      snapshot: normalizePresetSnapshot(stored.snapshot),
    });
  }
  return presets.sort((a, b) =>
    a.updatedAt < b.updatedAt ? 1 : a.updatedAt > b.updatedAt ? -1 : 0,
  );
}

export function loadEditorPresets(): EditorPreset[] {
  return normalizePresets(readStoredSetting(EDITOR_PRESETS_KEY));
}

export function saveEditorPresets(presets: readonly EditorPreset[]): boolean {
  return writeStoredSetting(EDITOR_PRESETS_KEY, presets);
}
