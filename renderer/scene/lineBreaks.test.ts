/*
 * Checks where a line of text may be broken, across several scripts and kinds of punctuation.
 */
import { expect, test } from 'vitest';
import { splitAtLineBreaks } from './lineBreaks';

test.each([
  ['at blanks, which stay at the end', 'one two  three', 'one |two  |three'],
  ['not behind an indentation', '  one two', '  one |two'],
  [
    'not at blanks that hold words together',
    'pour 100\u00A0€. Oui\u202F?',
    'pour |100\u00A0€. |Oui\u202F?',
  ],
  ['not before French marks', 'Ça va ? « Oui » !', 'Ça |va ? |« Oui » !'],
  [
    'between Chinese words, not before their marks',
    '今天我们来看。“设置”（新）',
    '今天|我们|来看。|“设置”|（新）',
  ],
  ['between Japanese words', '録画ボタンを押して、ちょっと', '録画|ボタン|を|押して、|ちょっと'],
  ['between Thai words', 'สวัสดีครับ คุณ', 'สวัสดี|ครับ |คุณ'],
  ['beside a foreign word', '打开Quillary设置', '打开|Quillary|设置'],
  ['not within words', 'state-of-the-art .NET :) don’t', 'state-of-the-art |.NET :) |don’t'],
  ['nowhere in nothing', '', ''],
])('a line may break %s', (_, text, expected) => {
  // Each bar marks an allowed break, and blanks stay visible in front of it: "two  " keeps both of
  // its blanks. Empty text gives no pieces, which join to an empty string.
  expect(splitAtLineBreaks(text).join('|')).toBe(expected);
});
