/*
 * Hands one editor to the components below it and lets each of them read just the part it needs.
 * Some hooks return a controller as it is; others take a selector and redraw their component when
 * the selected value becomes a different one. Values computed from several stores go through
 * useDerived, which listens to those stores and reads again when one of them changes, while values
 * held in one store use useStore directly. The stores and the controllers come from the same
 * editor, so they belong together.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useSyncExternalStore,
} from 'react';
import { useStore } from 'zustand';
import { EditorStoresProvider } from '../document/EditorStoresProvider';
import type { DocumentStatus, ProjectController } from '../document/lifecycle/projectController';
import type { EditorPreset } from '../document/presets/editorPresets';
import type { EditorPresetsState } from '../document/presets/editorPresetsStore';
import type { TimelineProjection } from '../document/timelineProjection';
import type { CursorTelemetryViews } from '../editing/cursorTelemetry';
import type { EditingController } from '../editing/editingController';
import type { ExportController } from '../exportSession/exportController';
import type { SourceAudioPreview } from '../sound/createSourceAudioPreview';
import type { Editor } from './createEditor';

/**
 * Null stands for "no provider above", which useEditor turns into an error.
 */
const EditorContext = createContext<Editor | null>(null);

export function EditorProvider({ editor, children }: { editor: Editor; children: ReactNode }) {
  return (
    <EditorContext value={editor}>
      <EditorStoresProvider stores={editor.stores}>{children}</EditorStoresProvider>
    </EditorContext>
  );
}

function useEditor(): Editor {
  const editor = useContext(EditorContext);
  if (!editor) throw new Error('The editor is used outside <EditorProvider>');
  return editor;
}

export function useProjectController(): ProjectController {
  return useEditor().project;
}

export function useEditingController(): EditingController {
  return useEditor().editing;
}

export function useExportController(): ExportController {
  return useEditor().exporting;
}

/** Redraws the component when a value that is made of several stores has changed. */
function useDerived<Value>(read: (editor: Editor) => Value): Value {
  const editor = useEditor();
  // React subscribes anew whenever it gets another subscribe function. Keeping this one for as
  // long as the editor stays the same avoids leaving and joining nine stores at each render.
  const subscribe = useCallback(
    (listener: () => void) => {
      // A derived value may depend on these stores and no others: a change elsewhere wouldn't wake
      // the component.
      const { timeline, project, appearance, ui, exportSettings, exportSession } = editor.stores;
      const stores = [
        timeline,
        project,
        appearance,
        ui,
        exportSettings,
        exportSession,
        editor.presets,
        editor.editing.audio.sidecars,
        editor.editing.audio.measuredGains,
      ];
      const stops = stores.map((store) => store.subscribe(listener));
      return () => {
        for (const stop of stops) stop();
      };
    },
    [editor],
  );
  // React compares the results of read with Object.is, so an unchanged number or the same object
  // causes no redraw, even though a listener was called.
  return useSyncExternalStore(subscribe, () => read(editor));
}

// Select existing values here. A selector that makes a new object would redraw its component
// endlessly.

export function useTimelineProjection<Value>(
  select: (projection: TimelineProjection) => Value,
): Value {
  return useDerived((editor) => select(editor.editing.projection));
}

export function useCursorTelemetry<Value>(select: (cursor: CursorTelemetryViews) => Value): Value {
  return useDerived((editor) => select(editor.editing.cursor));
}

export function useSourceAudio<Value>(select: (audio: SourceAudioPreview) => Value): Value {
  return useDerived((editor) => select(editor.editing.audio));
}

export function useDocumentStatus<Value>(select: (status: DocumentStatus) => Value): Value {
  return useDerived((editor) => select(editor.project.status));
}

export function useEditorPresets<Value>(select: (state: EditorPresetsState) => Value): Value {
  return useStore(useEditor().presets, select);
}

export function useCurrentEditorPreset(): EditorPreset | null {
  // The reader has to return the same object until the preset changes, as the selectors above do.
  return useDerived((editor) => editor.findCurrentPreset());
}

export function useEditorHistory(): {
  canUndo: boolean;
  canRedo: boolean;
  handleUndo(): void;
  handleRedo(): void;
} {
  const { history } = useProjectController();
  // Two selections of plain booleans; one selector that returned both in a new object would differ
  // at each read.
  const canUndo = useStore(history.state, (state) => state.canUndo);
  const canRedo = useStore(history.state, (state) => state.canRedo);
  // The handlers are passed on without their history object, so they must not rely on "this".
  return { canUndo, canRedo, handleUndo: history.handleUndo, handleRedo: history.handleRedo };
}
