import type { StoreApi } from 'zustand/vanilla';
import { type AppearanceState, createAppearanceStore } from './appearanceStore';
import type { EditorPreferences } from './editorPreferences';
import { createEditorUiStore, type EditorUiState } from './editorUiStore';
import {
  createExportSessionStore,
  createExportSettingsStore,
  type ExportSessionState,
  type ExportSettingsState,
} from './exportStores';
import { createProjectStore, type ProjectState } from './projectStore';
import { createTimelineStore, type TimelineState } from './timelineStore';

/** Everything that an editor window knows. Made once a window, or by a test. */
export interface EditorStores {
  readonly timeline: StoreApi<TimelineState>;
  readonly project: StoreApi<ProjectState>;
  readonly appearance: StoreApi<AppearanceState>;
  readonly ui: StoreApi<EditorUiState>;
  readonly exportSettings: StoreApi<ExportSettingsState>;
  readonly exportSession: StoreApi<ExportSessionState>;
}

export function createEditorStores(preferences: EditorPreferences): EditorStores {
  const appearance = createAppearanceStore(preferences);
  return {
    timeline: createTimelineStore(),
    project: createProjectStore(),
    appearance,
    ui: createEditorUiStore(preferences, appearance),
    exportSettings: createExportSettingsStore(preferences),
    exportSession: createExportSessionStore(),
  };
}
