import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { type Translate, useI18n } from '../locales/i18n';
import { toast } from '../ui/toasts';
import { parseDevOpenConfig } from './devOpenConfig';
import { captureProjectThumbnail } from './document/captureProjectThumbnail';
import { EditorLayout } from './EditorLayout';
import { listenToEditorKeys } from './editing/editorKeys';
import { createEditor } from './editor/createEditor';
import { EditorProvider } from './editor/EditorProvider';
import { parseSmokeExportConfig } from './exportSession/smokeExportConfig';
import { useShortcuts } from './shortcuts/ShortcutsProvider';
import { matchesShortcut } from './shortcuts/shortcutKeys';

/** For what outlives a change of the language: it always speaks the latest one. */
function useLastingTranslate(): Translate {
  const { t } = useI18n();
  const latest = useRef(t);
  useLayoutEffect(() => {
    latest.current = t;
  }, [t]);
  return useCallback<Translate>((...message) => latest.current(...message), []);
}

/** Makes the parts of the editor and connects them. */
export function VideoEditor() {
  const t = useLastingTranslate();
  const [editor] = useState(() =>
    createEditor({
      notify: toast,
      t,
      captureThumbnail: captureProjectThumbnail,
      smokeConfig: parseSmokeExportConfig(window.location.search),
    }),
  );

  const { shortcuts, isMac } = useShortcuts();
  useEffect(() => {
    const { project, editing } = editor;
    return listenToEditorKeys({
      isMac,
      isPlayPause: (event) => matchesShortcut(event, shortcuts.playPause, isMac),
      history: project.history,
      togglePlayPause: editing.playback.togglePlayPause,
    });
  }, [editor, shortcuts, isMac]);

  useEffect(() => {
    const stop = editor.connect();
    const { search } = window.location;
    void editor.project.openStartupDocument({
      smoke: parseSmokeExportConfig(search),
      dev: parseDevOpenConfig(search),
    });
    return stop;
  }, [editor]);

  return (
    <EditorProvider editor={editor}>
      <EditorLayout />
    </EditorProvider>
  );
}
