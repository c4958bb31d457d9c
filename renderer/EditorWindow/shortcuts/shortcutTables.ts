import type { MessageKey } from '../../locales/i18n';
import { commands, type ShortcutAction, type ShortcutBinding } from './commands';

export type ShortcutMap = Record<ShortcutAction, ShortcutBinding>;

/** In the order in which they are shown. */
export const configurableShortcutActions = Object.keys(commands) as ShortcutAction[];

export const defaultShortcuts = Object.fromEntries(
  configurableShortcutActions.map((action) => [action, commands[action].keys]),
) as ShortcutMap;

export interface FixedShortcut {
  name: MessageKey;
  display: string;
  /** None for what is done with the mouse. */
  bindings: readonly ShortcutBinding[];
}

export const fixedShortcuts: readonly FixedShortcut[] = [
  { name: 'shortcuts.actions.cycleForward', display: 'Tab', bindings: [{ key: 'tab' }] },
  {
    name: 'shortcuts.actions.cycleBackward',
    display: 'Shift + Tab',
    bindings: [{ key: 'tab', shift: true }],
  },
  {
    name: 'shortcuts.actions.deleteSelectedAlt',
    display: 'Del / ⌫',
    bindings: [{ key: 'delete' }, { key: 'backspace' }],
  },
  { name: 'shortcuts.actions.panTimeline', display: 'Shift + Scroll', bindings: [] },
  { name: 'shortcuts.actions.zoomTimeline', display: 'Ctrl + Scroll', bindings: [] },
];
