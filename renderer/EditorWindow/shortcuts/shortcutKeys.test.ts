/*
 * Checks how presses and bindings are compared, read, shown, searched for conflicts and restored
 * from saved data. The cases write a press as text such as "Ctrl+d", which press turns into the
 * fields of a keyboard event. Expected bindings come from the default table where possible, but
 * some cases rely on particular defaults, such as Space for playPause, and change with them.
 */
import { expect, test } from 'vitest';
import type { Keystroke } from '../../../bridge/readKey';
import type { ShortcutBinding } from './commands';
import {
  findShortcutConflict,
  formatShortcut,
  formatShortcutTokens,
  matchesShortcut,
  mergeStoredShortcuts,
  readBinding,
} from './shortcutKeys';
import { defaultShortcuts } from './shortcutTables';

/**
 * The last part is the key, and modifiers are looked for among all parts: "Ctrl+Shift" is the
 * Shift key with both held.
 */
function press(keys: string): Keystroke {
  const parts = keys.split('+');
  return {
    key: parts.at(-1)!,
    code: '',
    ctrlKey: parts.includes('Ctrl'),
    metaKey: parts.includes('Meta'),
    shiftKey: parts.includes('Shift'),
    altKey: parts.includes('Alt'),
  };
}

const { deleteSelected } = defaultShortcuts;

// Off macOS only Ctrl counts as the command key, so Meta+d still fires a plain d. Shift and Alt
// must match exactly; the case of the letter doesn't matter.
test.each<[string, ShortcutBinding, { isMac: boolean }, boolean]>([
  ['Ctrl+d', deleteSelected, { isMac: false }, true],
  ['Ctrl+d', deleteSelected, { isMac: true }, false],
  ['Meta+d', deleteSelected, { isMac: true }, true],
  ['Meta+d', { key: 'd' }, { isMac: false }, true],
  ['z', { key: 'Z' }, { isMac: false }, true],
  ['Shift+Z', { key: 'z' }, { isMac: false }, false],
  ['Alt+z', { key: 'z' }, { isMac: false }, false],
])('%s fires %j with %j: %s', (keys, binding, { isMac }, fires) => {
  expect(matchesShortcut(press(keys), binding, isMac)).toBe(fires);
});

test('the command key gives the same binding on every platform', () => {
  expect(['Meta+K', 'Ctrl+k', 'Shift+Alt+K'].map((keys) => readBinding(press(keys)))).toEqual([
    { key: 'k', ctrl: true },
    { key: 'k', ctrl: true },
    { key: 'k', shift: true, alt: true },
  ]);
});

test.each(['Ctrl+Shift', 'AltGraph', 'Dead'])('%s alone is no shortcut', (keys) => {
  expect(readBinding(press(keys))).toBeNull();
});

test('keys are shown as they stand on the keyboard', () => {
  const all = { key: 'ArrowUp', ctrl: true, shift: true, alt: true };
  expect([formatShortcut(all, true), formatShortcut(all, false)]).toEqual([
    '⌘ + ⇧ + ⌥ + ↑',
    'Ctrl + Shift + Alt + ↑',
  ]);
  expect(formatShortcut({ key: ' ' }, false)).toBe('Space');
  expect(formatShortcut({ key: 'PageUp' }, false)).toBe('PAGEUP');
  expect(formatShortcutTokens(['Mod', 'Scroll'], true)).toBe('⌘ + Scroll');
});

test('keys that are taken name who has them', () => {
  const find = (binding: ShortcutBinding) =>
    findShortcutConflict(binding, 'addKeyframe', defaultShortcuts);
  expect(find({ key: 'Backspace' })).toEqual({
    type: 'fixed',
    name: 'shortcuts.actions.deleteSelectedAlt',
  });
  expect(find({ key: 'tab', shift: true })).toMatchObject({
    name: 'shortcuts.actions.cycleBackward',
  });
  expect(find({ key: 'S', ctrl: true })).toMatchObject({ name: 'shortcuts.menu.saveProject' });
  expect(find({ key: ' ' })).toEqual({ type: 'configurable', action: 'playPause' });
  // An action's own keys are no conflict: f already belongs to addKeyframe.
  expect(find({ key: 'f' })).toBeNull();
});

// Entries without a text as key are dropped, unknown actions are not read, and Ctrl+Z is refused
// because the menu has it for undo.
test.each([
  null,
  'x',
  [],
  { addZoom: 'x', splitClip: { key: 7 }, other: { key: 'o' } },
  { splitClip: { key: 'z', ctrl: true } },
])('saved keys of %j leave the defaults', (stored) => {
  expect(mergeStoredShortcuts(stored)).toEqual(defaultShortcuts);
});

// Saved keys are given out before defaults. addZoom loses Ctrl+Z to the menu, splitClip takes Z,
// and addKeyframe's z is then a duplicate. addZoom's default z is taken too, so it gets the next
// free default, c; addKeyframe goes back to f.
test('no two actions get the same keys from what was saved', () => {
  const ctrlZ = { key: 'z', ctrl: true };
  const saved = { addZoom: ctrlZ, splitClip: { key: 'Z' }, addKeyframe: { key: 'z' } };
  const { addZoom, splitClip, ...others } = mergeStoredShortcuts(saved);
  expect([addZoom, splitClip]).toEqual([defaultShortcuts.splitClip, { key: 'Z' }]);
  expect(others).toEqual({ ...others, addKeyframe: defaultShortcuts.addKeyframe });
});
