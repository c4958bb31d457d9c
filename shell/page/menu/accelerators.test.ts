/*
 * Checks that a keystroke matches an accelerator only with the same modifiers, apart from some
 * leniency for plus, and that accelerators are written out for display.
 */
import { expect, test } from 'vitest';
import { describeAccelerator, matchesAccelerator } from './accelerators';

const press = (key: string, ...modifiers: ('ctrlKey' | 'altKey' | 'shiftKey')[]) => ({
  key,
  code: '',
  ctrlKey: modifiers.includes('ctrlKey'),
  altKey: modifiers.includes('altKey'),
  shiftKey: modifiers.includes('shiftKey'),
  metaKey: false,
});

// With plus as the key, Shift doesn't count: "+" with it and "=" without it both match. For S, one
// Shift too many is already a mismatch.
test.each([
  ['CmdOrCtrl+S', press('s', 'ctrlKey'), true],
  ['CmdOrCtrl+S', press('S', 'ctrlKey', 'shiftKey'), false],
  ['CmdOrCtrl+Shift+S', press('S', 'ctrlKey', 'shiftKey'), true],
  ['CmdOrCtrl+S', press('s'), false],
  ['CmdOrCtrl+Plus', press('+', 'ctrlKey', 'shiftKey'), true],
  ['CmdOrCtrl+Plus', press('=', 'ctrlKey'), true],
  ['CmdOrCtrl+-', press('-', 'ctrlKey'), true],
  ['F11', press('F11'), true],
])('%s is or is not pressed', (accelerator, keystroke, isPressed) => {
  expect(matchesAccelerator(accelerator, keystroke)).toBe(isPressed);
});

test('keys are shown as they are printed on them', () => {
  expect(describeAccelerator('CmdOrCtrl+Shift+s')).toBe('Ctrl+Shift+S');
  expect(describeAccelerator('CmdOrCtrl+Plus')).toBe('Ctrl++');
});
