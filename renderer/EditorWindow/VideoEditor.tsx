import { useEffect, useState } from 'react';
import { useLastingTranslate } from '../locales/useLastingTranslate';
import { toast } from '../ui/toasts';
import { parseDevOpenConfig } from './devOpenConfig';
import { captureProjectThumbnail } from './document/captureProjectThumbnail';
import { EditorLayout } from './EditorLayout';
import { listenToEditorKeys } from './editing/editorKeys';
import { createEditor } from './editor/createEditor';
import { EditorProvider } from './editor/EditorProvider';
import { parseSmokeExportConfig } from './exportSession/smokeExportConfig';
import { VoiceoverProvider } from './script/VoiceoverProvider';
import { useShortcuts } from './shortcuts/ShortcutsProvider';
import { matchesShortcut } from './shortcuts/shortcutKeys';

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
      <VoiceoverProvider editor={editor}>
        <EditorLayout />
      </VoiceoverProvider>
    </EditorProvider>
  );
}
