import { createContext, useContext } from 'react';
import type { FramePadding } from '../../project/types';
import { type EditorPreferences, saveEditorPreferences } from '../document/editorPreferences';

/** What "Remove background" took away. */
export interface RemovedFrame {
  aspectRatio: string;
  padding: FramePadding;
}

/** What the panel remembers while its sections come and go. */
interface StoredPreferences {
  preferences: EditorPreferences;
  setPreferences(preferences: EditorPreferences): void;
  removedFrame: RemovedFrame | null;
  setRemovedFrame(frame: RemovedFrame | null): void;
}

export const StoredPreferencesContext = createContext<StoredPreferences | null>(null);

function useContextValue(): StoredPreferences {
  const value = useContext(StoredPreferencesContext);
  if (!value) throw new Error('Settings are used outside <SettingsPanel>');
  return value;
}

/** The look that the editor had when the panel was opened: what "Reset" returns to. */
export function useStoredPreferences(): EditorPreferences {
  return useContextValue().preferences;
}

export function useRemovedFrame() {
  const { removedFrame, setRemovedFrame } = useContextValue();
  return [removedFrame, setRemovedFrame] as const;
}

/** The user's own wallpapers, which every project can use. */
export function useCustomWallpapers(): [readonly string[], (wallpapers: string[]) => void] {
  const { preferences, setPreferences } = useContextValue();
  return [
    preferences.customWallpapers,
    (customWallpapers) => {
      setPreferences({ ...preferences, customWallpapers });
      saveEditorPreferences({ customWallpapers });
    },
  ];
}
