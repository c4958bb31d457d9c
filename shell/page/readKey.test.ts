import { expect, test } from 'vitest';
import { readKey } from './readKey';

test.each([
  ['a Cyrillic keyboard', 'С', 'KeyC', 'c'],
  ['a Greek one', 'ψ', 'KeyC', 'c'],
  ['its letters beside the Latin ones', 'х', 'BracketLeft', 'х'],
  ['a French one, whose A lies on another key', 'a', 'KeyQ', 'a'],
  ['a German one', 'Ö', 'Semicolon', 'ö'],
  ['a key with a name', 'Enter', 'Enter', 'enter'],
])('on %s, %j of %s is %j', (_, key, code, expected) => {
  expect(readKey({ key, code })).toBe(expected);
});
