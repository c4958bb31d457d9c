import { type Keystroke, readKey } from '../../../bridge/readKey';
import type { MessageKey, MessageKeyUnder } from '../../locales/i18n';
import { say } from '../../locales/say';
import type { ShortcutAction, ShortcutBinding } from './commands';
import {
  configurableShortcutActions,
  defaultShortcuts,
  fixedShortcuts,
  menuShortcuts,
  type ShortcutMap,
} from './shortcutTables';

function shortcutBindingsEqual(a: ShortcutBinding, b: ShortcutBinding): boolean {
  return (
    a.key.toLowerCase() === b.key.toLowerCase() &&
    Boolean(a.ctrl) === Boolean(b.ctrl) &&
    Boolean(a.shift) === Boolean(b.shift) &&
    Boolean(a.alt) === Boolean(b.alt)
  );
}

/** Whether a press fires a binding. */
export function matchesShortcut(
  press: Keystroke,
  binding: ShortcutBinding,
  isMac: boolean,
): boolean {
  const { ctrlKey, metaKey, shiftKey: shift, altKey: alt } = press;
  const ctrl = isMac ? metaKey : ctrlKey;
  return shortcutBindingsEqual({ key: readKey(press), ctrl, shift, alt }, binding);
}

/** Selects all blocks of a kind, or all text. */
export const isSelectAll = (press: Keystroke, isMac: boolean): boolean =>
  matchesShortcut(press, { key: 'a', ctrl: true }, isMac);

/** Keys that only change what the next one means. Those for accents are all called "Dead". */
const modifierKeys = [
  ...['Control', 'Shift', 'Alt', 'Meta'],
  ...['AltGraph', 'CapsLock', 'NumLock', 'Dead'],
];

/** The binding that a press stands for; null while only modifiers are held. */
export function readBinding(event: Keystroke): ShortcutBinding | null {
  if (modifierKeys.includes(event.key)) return null;
  return {
    key: readKey(event),
    ...((event.ctrlKey || event.metaKey) && { ctrl: true }),
    ...(event.shiftKey && { shift: true }),
    ...(event.altKey && { alt: true }),
  };
}

/** Names the keys in the user's language, as keyboards show them. */
export const nameKeys = (keys: string): string =>
  keys.replace(/Ctrl|Shift|Space|Scroll|Del/g, (name) =>
    say(`shortcuts.keys.${name.toLowerCase() as MessageKeyUnder<'shortcuts.keys'>}`),
  );

const shortcutKeyNames: Readonly<Record<string, string>> = {
  ' ': 'Space',
  delete: 'Del',
  backspace: '⌫',
  escape: 'Esc',
  arrowup: '↑',
  arrowdown: '↓',
  arrowleft: '←',
  arrowright: '→',
};

const modifierNames = (isMac: boolean) =>
  isMac ? { ctrl: '⌘', shift: '⇧', alt: '⌥' } : { ctrl: 'Ctrl', shift: 'Shift', alt: 'Alt' };

export function formatShortcut(binding: ShortcutBinding, isMac: boolean): string {
  const names = modifierNames(isMac);
  const keys = [
    binding.ctrl && names.ctrl,
    binding.shift && names.shift,
    binding.alt && names.alt,
    shortcutKeyNames[binding.key.toLowerCase()] ?? binding.key.toUpperCase(),
  ]
    .filter(Boolean)
    .join(' + ');
  return nameKeys(keys);
}

/** The same for what isn't done with keys alone: "mod" and "shift" are replaced, the rest stays. */
export function formatShortcutTokens(tokens: readonly string[], isMac: boolean): string {
  const { ctrl, shift } = modifierNames(isMac);
  const names: Readonly<Record<string, string>> = { mod: ctrl, shift };
  return nameKeys(tokens.map((token) => names[token.toLowerCase()] ?? token).join(' + '));
}

type ShortcutConflict =
  { type: 'fixed'; name: MessageKey } | { type: 'configurable'; action: ShortcutAction };

function findReservation(binding: ShortcutBinding): MessageKey | null {
  const owner = [...fixedShortcuts, ...menuShortcuts].find(({ bindings }) =>
    bindings.some((other) => shortcutBindingsEqual(binding, other)),
  );
  return owner?.name ?? null;
}

/** Finds another action that already has the keys. */
export function findShortcutConflict(
  binding: ShortcutBinding,
  forAction: ShortcutAction,
  shortcuts: ShortcutMap,
): ShortcutConflict | null {
  const name = findReservation(binding);
  if (name !== null) return { type: 'fixed', name };
  const action = configurableShortcutActions.find(
    (other) => other !== forAction && shortcutBindingsEqual(binding, shortcuts[other]),
  );
  return action ? { type: 'configurable', action } : null;
}

function isBinding(value: unknown): value is ShortcutBinding {
  return typeof (value as Partial<ShortcutBinding> | null)?.key === 'string';
}

/**
 * Earlier versions allowed the menu's keys to be given to other actions. Both would then act on one
 * press.
 */
const isUsable = (value: unknown): value is ShortcutBinding =>
  isBinding(value) && findReservation(value) === null;

/** What the user has saved, as far as it can be understood, and the defaults. No two have the same keys. */
export function mergeStoredShortcuts(stored: unknown): ShortcutMap {
  const saved = (stored ?? {}) as Partial<Record<ShortcutAction, unknown>>;
  const taken: ShortcutBinding[] = [];
  const takeFirstFree = (bindings: readonly ShortcutBinding[]) => {
    const free = bindings.find((own) => !taken.some((other) => shortcutBindingsEqual(own, other)));
    if (free) taken.push(free);
    return free;
  };
  const own = configurableShortcutActions.map((action) =>
    takeFirstFree([saved[action]].filter(isUsable)),
  );
  const entries = configurableShortcutActions.map((action, index) => [
    action,
    own[index] ?? takeFirstFree([defaultShortcuts[action], ...Object.values(defaultShortcuts)]),
  ]);
  return Object.fromEntries(entries) as ShortcutMap;
}
