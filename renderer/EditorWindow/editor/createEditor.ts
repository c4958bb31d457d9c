import type { StoreApi } from 'zustand/vanilla';
import type { DrawEdit } from '../document/captureProjectThumbnail';
import { connectEditorUi } from '../document/connectEditorUi';
import type { Notify } from '../document/documentContext';
import { type EditorPreferences, loadEditorPreferences } from '../document/editorPreferences';
import { createEditorStores, type EditorStores } from '../document/editorStores';
import {
  createProjectController,
  type ProjectController,
} from '../document/lifecycle/projectController';
import type { EditorPreset } from '../document/presets/editorPresets';
import {
  createCurrentPresetReader,
  createEditorPresetsStore,
  type EditorPresetsState,
} from '../document/presets/editorPresetsStore';
import { createEditingController, type EditingController } from '../editing/editingController';
import { drawEdit } from '../exportSession/drawEdit';
import { createExportController, type ExportController } from '../exportSession/exportController';
import { parseSmokeExportConfig, type SmokeExportConfig } from '../exportSession/smokeExportConfig';

/** An editor without its panels. */
export interface Editor {
  readonly stores: EditorStores;
  readonly project: ProjectController;
  readonly editing: EditingController;
  readonly exporting: ExportController;
  readonly presets: StoreApi<EditorPresetsState>;
  /** The style preset that the current look matches. */
  findCurrentPreset(): EditorPreset | null;
  /** Starts to work with the window and the main process; returns the way to stop. */
  connect(): () => void;
}

export function createEditor({
  notify,
  captureThumbnail,
  smokeConfig = parseSmokeExportConfig(''),
  preferences = loadEditorPreferences(),
}: {
  notify: Notify;
  /** A small picture of the edit as a PNG data URL, null when there is nothing to draw. */
  captureThumbnail(stores: EditorStores, drawEdit: DrawEdit): Promise<string | null>;
  /** An export that runs by itself; none when left out. */
  smokeConfig?: SmokeExportConfig;
  preferences?: EditorPreferences;
}): Editor {
  const stores = createEditorStores(preferences);
  const project = createProjectController({
    stores,
    notify,
    captureThumbnail: () =>
      captureThumbnail(stores, (room) => drawEdit({ stores, editing, smoke: smokeConfig }, room)),
  });
  const presets = createEditorPresetsStore({ stores, notify });
  const editing = createEditingController({ stores, projectController: project, notify });
  const exporting = createExportController({ stores, editing, notify, smoke: smokeConfig });
  return {
    stores,
    project,
    editing,
    exporting,
    presets,
    findCurrentPreset: createCurrentPresetReader(stores, presets),
    connect() {
      const stops = [
        connectEditorUi(stores),
        project.connect(),
        editing.connect(),
        exporting.connect(),
      ];
      void project.refreshProjectLibrary();
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}
