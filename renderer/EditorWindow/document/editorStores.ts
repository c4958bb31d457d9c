/*
 * Builds the full set of state for one editor window in a single call. The preferences give
 * starting values to the appearance, UI and export settings stores; the other members are made
 * without them.
 */
import type { StoreApi } from 'zustand/vanilla';
import { type AppearanceState, createAppearanceStore } from './appearanceStore';
import { type AutomaticEdits, createAutomaticEdits } from './automaticEdits';
import type { EditorPreferences } from './editorPreferences';
import { createEditorUiStore, type EditorUiState } from './editorUiStore';
import {
  createExportSessionStore,
  createExportSettingsStore,
  type ExportSessionState,
  type ExportSettingsState,
} from './exportStores';
import { createProjectStore, type ProjectState } from './projectStore';
import { createRegionNumbers, type RegionNumbers } from './regionNumbers';
import { createTimelineStore, type TimelineState } from './timelineStore';
import { createWindowParts, type WindowParts } from './windowParts';

/** Everything that an editor window knows. Made once a window, or by a test. */
export interface EditorStores {
  readonly timeline: StoreApi<TimelineState>;
  readonly project: StoreApi<ProjectState>;
  readonly appearance: StoreApi<AppearanceState>;
  readonly ui: StoreApi<EditorUiState>;
  readonly exportSettings: StoreApi<ExportSettingsState>;
  readonly exportSession: StoreApi<ExportSessionState>;
  readonly regionNumbers: RegionNumbers;
  readonly automaticEdits: AutomaticEdits;
  /**
   * Undo and redo go through the timeline held here when it offers showStep, and act directly
   * otherwise.
   */
  readonly parts: WindowParts;
}

export function createEditorStores(preferences: EditorPreferences): EditorStores {
  // Made first because the UI store needs it, and the same instance must be returned: opening and
  // cancelling the crop editor read and write this store.
  const appearance = createAppearanceStore(preferences);
  return {
    timeline: createTimelineStore(),
    project: createProjectStore(),
    appearance,
    ui: createEditorUiStore(preferences, appearance),
    exportSettings: createExportSettingsStore(preferences),
    exportSession: createExportSessionStore(),
    regionNumbers: createRegionNumbers(),
    automaticEdits: createAutomaticEdits(),
    parts: createWindowParts(),
  };
}
