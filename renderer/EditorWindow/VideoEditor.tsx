/*
 * Makes one editor object and keeps it in state, hands it to the providers around the layout, and
 * ties two effects to it: one for the keyboard, one for the connection and the startup document.
 * Both effects return a function that ends what they began.
 */
import { useEffect, useState } from 'react';
import { toast } from '../ui/toasts';
import { parseDevOpenConfig } from './devOpenConfig';
import { captureProjectThumbnail } from './document/captureProjectThumbnail';
import { EditorLayout } from './EditorLayout';
import { createEditor } from './editor/createEditor';
import { EditorProvider } from './editor/EditorProvider';
import { parseSmokeExportConfig } from './exportSession/smokeExportConfig';
import { VoiceoverProvider } from './script/VoiceoverProvider';
import { listenToEditorKeys } from './shortcuts/listenToEditorKeys';
import { useShortcuts } from './shortcuts/ShortcutsProvider';

/** Makes the parts of the editor and connects them. */
export function VideoEditor() {
  const [smokeConfig] = useState(() => parseSmokeExportConfig(window.location.search));
  // The initializer keeps one editor across renders; a plain call to createEditor would give a new
  // one each time and rerun both effects.
  const [editor] = useState(() =>
    createEditor({
      notify: toast,
      captureThumbnail: captureProjectThumbnail,
      smokeConfig,
    }),
  );

  const { shortcuts, isMac } = useShortcuts();
  useEffect(() => {
    const { project, editing, stores } = editor;
    return listenToEditorKeys({
      isMac,
      shortcuts,
      history: project.history,
      playback: editing.playback,
      // A function and not the element, since the ref's content changes when the timeline is
      // mounted anew.
      findTimeline: () => stores.parts.timelineRef.current,
    });
  }, [editor, shortcuts, isMac]);

  useEffect(() => {
    // Connects before the document is asked for. The opening isn't awaited, so the cleanup can be
    // returned at once.
    const stop = editor.connect();
    void editor.project.openStartupDocument({
      smoke: smokeConfig,
      dev: parseDevOpenConfig(window.location.search),
    });
    return stop;
  }, [editor, smokeConfig]);

  return (
    <EditorProvider editor={editor}>
      <VoiceoverProvider editor={editor}>
        <EditorLayout isUnattended={smokeConfig.enabled} />
      </VoiceoverProvider>
    </EditorProvider>
  );
}
