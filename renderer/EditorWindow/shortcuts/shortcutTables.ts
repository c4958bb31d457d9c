/*
 * Holds the tables that say which keys belong to what. The actions and their default keys are
 * derived from the commands, so a new command appears in both without a change here. The fixed and
 * menu tables list keys that no command may be given: the search for conflicts and the reading of
 * saved keys both look there. They only reserve and describe keys; handling a press happens
 * elsewhere.
 */
import type { MessageKey } from '../../locales/i18n';
import { commands, type ShortcutAction, type ShortcutBinding } from './commands';

/**
 * Has a binding for every action, so a lookup needs no check for a missing one.
 */
export type ShortcutMap = Record<ShortcutAction, ShortcutBinding>;

/** In the order in which they are shown. */
export const configurableShortcutActions = Object.keys(commands) as ShortcutAction[];

/**
 * Defaults must differ from each other, because restoring saved keys falls back on any default
 * that is still free. They must also stay out of the fixed and menu tables: only saved keys are
 * checked against those.
 */
export const defaultShortcuts = Object.fromEntries(
  configurableShortcutActions.map((action) => [action, commands[action].keys]),
) as ShortcutMap;

/**
 * Keys that cannot be reassigned. Conflicts are found through bindings alone, so display has to be
 * kept in step with them by hand.
 */
interface FixedShortcut {
  name: MessageKey;
  display: string;
  /** None for what is done with the mouse. */
  bindings: readonly ShortcutBinding[];
}

/**
 * Gives the same modifiers to both arrows: { shift: true } makes Shift+← and Shift+→.
 */
const sideArrows = (modifiers: Omit<ShortcutBinding, 'key'>): ShortcutBinding[] =>
  ['arrowleft', 'arrowright'].map((key) => ({ key, ...modifiers }));

/** What the arrow keys do on the timeline. */
export const timelineArrowKeys: readonly FixedShortcut[] = [
  { name: 'shortcuts.actions.movePlayhead', display: '← / →', bindings: sideArrows({}) },
  {
    name: 'shortcuts.actions.movePlayheadFar',
    display: 'Shift + ← / →',
    bindings: sideArrows({ shift: true }),
  },
  {
    name: 'shortcuts.actions.chooseBlock',
    display: '↑ / ↓',
    bindings: [{ key: 'arrowup' }, { key: 'arrowdown' }],
  },
  {
    name: 'shortcuts.actions.moveBlock',
    display: 'Alt + ← / →',
    bindings: sideArrows({ alt: true }),
  },
  {
    name: 'shortcuts.actions.moveBlockStart',
    display: 'Ctrl + ← / →',
    bindings: sideArrows({ ctrl: true }),
  },
  {
    name: 'shortcuts.actions.moveBlockEnd',
    display: 'Ctrl + Shift + ← / →',
    bindings: sideArrows({ ctrl: true, shift: true }),
  },
];

/**
 * Searched before the menu's keys, and the first entry that fits gives the conflict its name. An
 * entry with empty bindings is there to be shown and reserves nothing.
 */
export const fixedShortcuts: readonly FixedShortcut[] = [
  ...timelineArrowKeys,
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

/** The keys of the application's menu, which act whatever else they are given to. */
export const menuShortcuts: readonly Pick<FixedShortcut, 'name' | 'bindings'>[] = [
  { name: 'common.actions.undo', bindings: [{ key: 'z', ctrl: true }] },
  {
    name: 'common.actions.redo',
    bindings: [
      { key: 'z', ctrl: true, shift: true },
      { key: 'y', ctrl: true },
    ],
  },
  { name: 'shortcuts.menu.openProjects', bindings: [{ key: 'o', ctrl: true }] },
  { name: 'shortcuts.menu.saveProject', bindings: [{ key: 's', ctrl: true }] },
  { name: 'shortcuts.menu.saveProjectAs', bindings: [{ key: 's', ctrl: true, shift: true }] },
  { name: 'shortcuts.menu.quit', bindings: [{ key: 'q', ctrl: true }] },
  { name: 'shortcuts.menu.closeWindow', bindings: [{ key: 'w', ctrl: true }] },
  { name: 'shortcuts.menu.cut', bindings: [{ key: 'x', ctrl: true }] },
  { name: 'shortcuts.menu.copy', bindings: [{ key: 'c', ctrl: true }] },
  { name: 'shortcuts.menu.paste', bindings: [{ key: 'v', ctrl: true }] },
  { name: 'shortcuts.menu.selectAll', bindings: [{ key: 'a', ctrl: true }] },
  {
    name: 'shortcuts.menu.pageSize',
    bindings: [
      { key: '0', ctrl: true },
      { key: '-', ctrl: true },
      { key: '=', ctrl: true },
      { key: '+', ctrl: true },
      { key: '+', ctrl: true, shift: true },
    ],
  },
  { name: 'shortcuts.menu.fullScreen', bindings: [{ key: 'f11' }] },
];
