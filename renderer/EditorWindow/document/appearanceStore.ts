import type { StoreApi } from 'zustand/vanilla';
import type { AppearanceSettings } from '../../project/editFields';
import { APPEARANCE_LOOK_FIELDS, PICTURE_FIELDS } from '../../project/editFields';
import { DEFAULT_EDITOR_STATE } from '../../project/normalizeEditorState';
import { pickFields } from '../../project/pickFields';
import {
  DEFAULT_ZOOM_IN_DURATION_MS,
  DEFAULT_ZOOM_OUT_DURATION_MS,
} from '../../project/zoomDefaults';
import { DEFAULT_EDITOR_PREFERENCES, type EditorPreferences } from './editorPreferences';
import { createValueStore, type ValueState } from './valueStore';

/** The look of the edit. */
export interface AppearanceValues extends AppearanceSettings {
  autoApplyFreshRecordingAutoZooms: boolean;
  /** The URL under which the page plays the webcam file. */
  resolvedWebcamVideoUrl: string | null;
}

export type AppearanceState = ValueState<AppearanceValues>;

export function createAppearanceStore(
  preferences: Partial<EditorPreferences>,
): StoreApi<AppearanceState> {
  const start: EditorPreferences = {
    ...DEFAULT_EDITOR_PREFERENCES,
    // Defaults for a stored look without these two values. New looks get the values of a motion
    // preset.
    zoomInDurationMs: DEFAULT_ZOOM_IN_DURATION_MS,
    zoomOutDurationMs: DEFAULT_ZOOM_OUT_DURATION_MS,
    ...preferences,
  };
  return createValueStore<AppearanceValues>({
    ...pickFields(start, APPEARANCE_LOOK_FIELDS),
    ...pickFields(DEFAULT_EDITOR_STATE, PICTURE_FIELDS),
    autoApplyFreshRecordingAutoZooms: start.autoApplyFreshRecordingAutoZooms,
    resolvedWebcamVideoUrl: null,
  });
}
