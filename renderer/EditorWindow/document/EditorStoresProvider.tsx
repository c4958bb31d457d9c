import { createContext, type ReactNode, useContext } from 'react';
import { useStore } from 'zustand';
import type { AppearanceState } from './appearanceStore';
import type { EditorStores } from './editorStores';
import type { EditorUiState } from './editorUiStore';
import type { ExportSessionState, ExportSettingsState } from './exportStores';
import type { ProjectState } from './projectStore';
import type { TimelineState } from './timelineStore';

const StoresContext = createContext<EditorStores | null>(null);

export function EditorStoresProvider({
  stores,
  children,
}: {
  stores: EditorStores;
  children: ReactNode;
}) {
  return <StoresContext value={stores}>{children}</StoresContext>;
}

/** The stores themselves, for event handlers that read the latest values with `getState()`. */
export function useEditorStores(): EditorStores {
  const stores = useContext(StoresContext);
  if (!stores) throw new Error('The editor stores are used outside <EditorStoresProvider>');
  return stores;
}

// Each hook redraws its component only when the selected value changes, so a panel that doesn't
// select the playhead isn't redrawn by it. Select one value, or wrap the selector in `useShallow`.

export function useTimelineState<Selected>(select: (state: TimelineState) => Selected): Selected {
  return useStore(useEditorStores().timeline, select);
}

export function useProjectState<Selected>(select: (state: ProjectState) => Selected): Selected {
  return useStore(useEditorStores().project, select);
}

export function useAppearanceState<Selected>(
  select: (state: AppearanceState) => Selected,
): Selected {
  return useStore(useEditorStores().appearance, select);
}

export function useEditorUiState<Selected>(select: (state: EditorUiState) => Selected): Selected {
  return useStore(useEditorStores().ui, select);
}

export function useExportSettingsState<Selected>(
  select: (state: ExportSettingsState) => Selected,
): Selected {
  return useStore(useEditorStores().exportSettings, select);
}

export function useExportSessionState<Selected>(
  select: (state: ExportSessionState) => Selected,
): Selected {
  return useStore(useEditorStores().exportSession, select);
}
