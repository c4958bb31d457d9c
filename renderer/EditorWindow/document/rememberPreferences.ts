import { EXPORT_FIELDS, LOOK_FIELDS } from '../../project/editFields';
import { pickFields } from '../../project/pickFields';
import { type EditorPreferences, saveEditorPreferences } from './editorPreferences';
import type { EditorStores } from './editorStores';

/** Storing blocks the page for a moment, so a slider that is dragged must not store every step. */
const DELAY_MS = 300;

/**
 * The values of the open document that the next one starts with: its look and a few other choices.
 */
export function readPreferences({
  appearance,
  exportSettings,
  ui,
}: EditorStores): Partial<EditorPreferences> {
  const { aspectRatio, whisperExecutablePath, whisperModelPath } = ui.getState();
  return {
    ...pickFields(
      {
        ...appearance.getState(),
        ...pickFields(exportSettings.getState(), EXPORT_FIELDS),
        aspectRatio,
      },
      LOOK_FIELDS,
    ),
    autoApplyFreshRecordingAutoZooms: appearance.getState().autoApplyFreshRecordingAutoZooms,
    whisperExecutablePath,
    whisperModelPath,
  };
}

/** The last look becomes the next window's first one. Returns the way to stop. */
export function rememberPreferences(stores: EditorStores): () => void {
  let remembered = readPreferences(stores);
  let timer: ReturnType<typeof setTimeout> | undefined;

  const store = () => {
    clearTimeout(timer);
    timer = undefined;
    const current = readPreferences(stores);
    const keys = Object.keys(current) as (keyof typeof current)[];
    if (keys.every((key) => Object.is(current[key], remembered[key]))) return;
    remembered = current;
    saveEditorPreferences(current);
  };
  const schedule = () => {
    timer ??= setTimeout(store, DELAY_MS);
  };

  const stopWatching = [
    stores.appearance.subscribe(schedule),
    stores.exportSettings.subscribe(schedule),
    stores.ui.subscribe((now, before) => {
      const isRemembered =
        now.aspectRatio !== before.aspectRatio ||
        now.whisperExecutablePath !== before.whisperExecutablePath ||
        now.whisperModelPath !== before.whisperModelPath;
      if (isRemembered) schedule();
    }),
  ];
  window.addEventListener('pagehide', store);
  return () => {
    for (const stop of stopWatching) stop();
    window.removeEventListener('pagehide', store);
    store();
  };
}
