import { useI18n } from '../../locales/i18n';
import { useEditorStores } from '../document/EditorStoresProvider';
import { useEditingController } from '../editor/EditorProvider';
import { commands, type ShortcutAction } from './commands';
import { useShortcuts } from './ShortcutsProvider';
import { formatShortcut } from './shortcutKeys';

/** A command as its button or menu entry needs it, with the keys that the user has chosen. */
export function useCommand(action: ShortcutAction): {
  label: string;
  shortcut: string;
  onClick(): void;
} {
  const { t } = useI18n();
  const { parts } = useEditorStores();
  const { playback } = useEditingController();
  const { shortcuts, isMac } = useShortcuts();
  const { name, run } = commands[action];
  return {
    label: t(name),
    shortcut: formatShortcut(shortcuts[action], isMac),
    onClick: () => run({ timeline: parts.timelineRef.current, playback }),
  };
}
