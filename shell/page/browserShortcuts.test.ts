/*
 * Checks by a table of keys and modifiers which keystrokes count as the browser's and which stay
 * with the page.
 */
import { expect, test } from 'vitest';
import { isBrowserShortcut } from './browserShortcuts';

const ctrl = { ctrlKey: true };

// Alt with an arrow goes back; Ctrl with it moves within text.
test.each([
  ['s', ctrl, true],
  ['S', { ctrlKey: true, shiftKey: true }, true],
  ['Tab', ctrl, true],
  ['F5', {}, true],
  ['Escape', {}, true],
  ['ArrowLeft', { altKey: true }, true],
  ['BrowserBack', {}, true],
  ['v', ctrl, false],
  ['Z', { ctrlKey: true, shiftKey: true }, false],
  ['ArrowLeft', ctrl, false],
  // How "@" is written on a German keyboard.
  ['@', { ctrlKey: true, altKey: true }, false],
  ['f', {}, false],
  [' ', {}, false],
])('%j with %j belongs to the browser: %s', (key, modifiers, expected) => {
  // Spread last, a row's modifiers replace these.
  const keystroke = { code: '', ctrlKey: false, altKey: false, metaKey: false, shiftKey: false };
  expect(isBrowserShortcut({ key, ...keystroke, ...modifiers })).toBe(expected);
});
