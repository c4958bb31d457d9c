/*
 * Checks the name that readKey gives a press on keyboards of many scripts. The first table holds
 * no modifier and leaves out keyCode; the second holds Ctrl and adds it, which the rules for
 * letter and digit keys depend on.
 */
import { expect, test } from 'vitest';
import { readKey } from './readKey';

const plain = { ctrlKey: false, altKey: false, metaKey: false, shiftKey: false };

// The Cyrillic "х" stays because BracketLeft has no Latin counterpart in readKey, and "à" stays
// because a digit key gives way only with Ctrl or Meta.
test.each([
  ['a Cyrillic keyboard', 'С', 'KeyC', 'c'],
  ['a Greek one', 'ψ', 'KeyC', 'c'],
  ['its letters beside the Latin ones', 'х', 'BracketLeft', 'х'],
  ['a Hindi one, with vowel signs on letter keys', 'े', 'KeyS', 's'],
  ['a Thai one', 'ี', 'KeyU', 'u'],
  ['the digits of a Hindi one', '०', 'Digit0', '0'],
  ['the sign for larger on a Thai one', 'ช', 'Equal', '='],
  ['a French one, whose A lies on another key', 'a', 'KeyQ', 'a'],
  ['its digit keys', 'à', 'Digit0', 'à'],
  ['a German one', 'Ö', 'Semicolon', 'ö'],
  ['a key with a name', 'Enter', 'Enter', 'enter'],
])('on %s, %j of %s is %j', (_, key, code, expected) => {
  expect(readKey({ ...plain, key, code })).toBe(expected);
});

// `keyCode` as Chromium reports it for these keyboards.
test.each([
  ['a Hebrew Q', 'q', '/', 'KeyQ', 81],
  ['a Thai Z with Shift', 'z', '(', 'KeyZ', 90],
  ['the 0 of a French keyboard', '0', 'à', 'Digit0', 48],
  ['its minus, on a digit key', '-', '-', 'Digit6', 54],
  ['its comma', ',', ',', 'KeyM', 188],
  ['the semicolon of a Dvorak keyboard', ';', ';', 'KeyZ', 186],
])('with Ctrl, %s is %j', (_, expected, key, code, keyCode) => {
  // Code 81 is "Q" and matches KeyQ, so "/" becomes "q"; 188 is no letter's code, so the comma
  // stays.
  expect(readKey({ ...plain, ctrlKey: true, key, code, keyCode })).toBe(expected);
});

// Without Ctrl a matching keyCode isn't enough.
test('a sign that is typed on a letter key is no letter', () => {
  expect(readKey({ ...plain, key: '@', code: 'KeyQ', keyCode: 81 })).toBe('@');
});
