/*
 * Checks `decodeTitle` with the raw bytes of titles in Latin-1, UTF-8 and compound text, some of
 * which change character sets midway.
 */
import { expect, test } from 'vitest';
import { decodeTitle } from './decodeTitle';

// As Xlib writes these titles, but for the one in UTF-8.
test.each([
  ['Café', 'Caf\xe9'],
  ['Café – 5 €', Buffer.from('Café – 5 €').toString('latin1')],
  ['Žluťoučký – 5 €', '\x1b-B\xaelu\xbbou\xe8k\x1b-A\xfd \x1b%G\xe2\x80\x93\x1b%@ 5 \x1b-b\xa4'],
  ['Привет, мир', '\x1b-L\xbf\xe0\xd8\xd2\xd5\xe2, \xdc\xd8\xe0'],
  ['日本語のタイトル', '\x1b$(BF|K\\8l$N%?%$%H%k'],
  ['中文标题', '\x1b$(BCfJ8\x1b$(A1jLb'],
  ['한국어 제목', '\x1b$(CGQ19>n\x1b(B \x1b$(CA&8q'],
  ['ｱｲｳ', '\x1b)I\xb1\xb2\xb3'],
  ['Ünï → 中 ж', '\xdcn\xef \x1b$(B"*\x1b(B \x1b$(BCf\x1b(B \x1b-L\xd6'],
])('reads "%s"', (title, bytes) => {
  // As `latin1`, each character becomes the one byte of its value: `\xe9` is 0xE9.
  expect(decodeTitle(Buffer.from(bytes, 'latin1'))).toBe(title);
});
