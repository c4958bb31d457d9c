/*
 * Checks for each language that no text is blank and that its placeholders match the English ones
 * by name and number, whatever their order.
 */
import { expect, test } from 'vitest';
import { en } from './en';
import { translations } from './say';

const placeholdersOf = (text: string) => (text.match(/\{\{\w+\}\}/g) ?? []).sort().join();

test.each(Object.entries(translations))('%s says everything that English says', (_, texts) => {
  const wrong = en.filter(
    (text) => texts[text].trim() === '' || placeholdersOf(texts[text]) !== placeholdersOf(text),
  );
  expect(wrong).toEqual([]);
});
