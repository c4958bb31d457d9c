import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { type Translate, useI18n } from '../locales/i18n';
import { toast } from '../ui/toasts';
import { parseDevOpenConfig } from './devOpenConfig';
import { captureProjectThumbnail } from './document/captureProjectThumbnail';
import { EditorLayout } from './EditorLayout';
import { createEditor, type Editor } from './editing/createEditor';
import { EditorProvider } from './editing/EditorProvider';
import { listenToEditorKeys } from './editing/editorKeys';
import { parseSmokeExportConfig } from './export/smokeExportConfig';

/** For what outlives a change of the language: it always speaks the latest one. */
function useLastingTranslate(): Translate {
  const { t } = useI18n();
  const latest = useRef(t);
  useLayoutEffect(() => {
    latest.current = t;
  }, [t]);
  return useCallback<Translate>((...message) => latest.current(...message), []);
}

function listenToKeys({ stores, project, editing }: Editor): () => void {
  return listenToEditorKeys({
    isMac: stores.ui.getState().appPlatform === 'darwin',
    isPlayPause: ({ key, ctrlKey, metaKey, altKey, shiftKey }) =>
      key === ' ' && !ctrlKey && !metaKey && !altKey && !shiftKey,
    history: project.history,
    togglePlayPause: editing.playback.togglePlayPause,
  });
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

  useEffect(() => {
    const stops = [editor.connect(), listenToKeys(editor)];
    const { search } = window.location;
    void editor.project.openStartupDocument({
      smoke: parseSmokeExportConfig(search),
      dev: parseDevOpenConfig(search),
    });
    return () => {
      for (const stop of stops) stop();
    };
  }, [editor]);

  return (
    <EditorProvider editor={editor}>
      <EditorLayout />
    </EditorProvider>
  );
}
