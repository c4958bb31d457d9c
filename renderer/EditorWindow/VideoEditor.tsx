import { useEffect, useState } from 'react';
import { toast } from '../ui/toasts';
import { parseDevOpenConfig } from './devOpenConfig';
import { captureProjectThumbnail } from './document/captureProjectThumbnail';
import { EditorLayout } from './EditorLayout';
import { listenToEditorKeys } from './editing/editorKeys';
import { createEditor } from './editor/createEditor';
import { EditorProvider } from './editor/EditorProvider';
import { parseSmokeExportConfig } from './exportSession/smokeExportConfig';
import { VoiceoverProvider } from './script/VoiceoverProvider';
import { commands } from './shortcuts/commands';
import { useShortcuts } from './shortcuts/ShortcutsProvider';
import { matchesShortcut } from './shortcuts/shortcutKeys';
import { configurableShortcutActions } from './shortcuts/shortcutTables';

/** Deleting works only in the timeline, where the user can see what is deleted. */
const everywhereActions = configurableShortcutActions.filter((name) => name !== 'deleteSelected');

/** Makes the parts of the editor and connects them. */
export function VideoEditor() {
  const [smokeConfig] = useState(() => parseSmokeExportConfig(window.location.search));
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
      findCommand(event) {
        const action = everywhereActions.find((name) =>
          matchesShortcut(event, shortcuts[name], isMac),
        );
        const timeline = stores.parts.timelineRef.current;
        return action ? () => commands[action].run({ timeline, playback: editing.playback }) : null;
      },
      history: project.history,
    });
  }, [editor, shortcuts, isMac]);

  useEffect(() => {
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
