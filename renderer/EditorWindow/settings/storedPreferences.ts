import { createContext, useContext } from 'react';
import type { EditorPreferences } from '../document/editorPreferences';

/** The look that the editor had when the panel was opened: what "Reset" returns to. */
export const StoredPreferencesContext = createContext<EditorPreferences | null>(null);

export function useStoredPreferences(): EditorPreferences {
  const preferences = useContext(StoredPreferencesContext);
  if (!preferences) throw new Error('Settings are used outside <SettingsPanel>');
  return preferences;
}
