/*
 * Checks how a language is chosen and whether the catalogs match each other. Tags and system
 * settings are run through the detection with a stubbed browser, and the texts of each supported
 * language are compared with the English ones.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { loadLanguage, supportedLocales } from './catalogs';
import { detectInitialLocale, normalizeLocale } from './detectLocale';
import { en } from './en';
import { translateMessage } from './translateMessage';

afterEach(() => vi.unstubAllGlobals());

// A tag can match exactly, by its letters alone, without its script part, or by its primary
// language: `de-AT` ends at `de`. What matches nothing becomes English.
test.each([
  ['', 'en'],
  ['pt-br', 'pt-BR'],
  ['pt-PT', 'pt-BR'],
  ['zh-Hant-TW', 'zh-TW'],
  ['zh-hant-tw', 'zh-CN'],
  ['zh-HK', 'zh-CN'],
  ['de-AT', 'de'],
  ['ja-JP', 'en'],
])('the language %j is shown in %s', (tag, locale) => {
  expect(normalizeLocale(tag)).toBe(locale);
});

// The stored choice wins over the system, even an unknown one such as "xx", which gives English
// although the system speaks French.
test.each([
  { languages: ['ja-JP', 'fr-CA'], locale: 'fr' },
  { languages: ['en-GB', 'fr-FR'], locale: 'en' },
  { languages: ['', '  ', 7, 'de'], locale: 'de' },
  { languages: [], locale: 'en' },
  { languages: ['fr'], stored: 'zh-tw', locale: 'zh-TW' },
  { languages: ['fr'], stored: 'xx', locale: 'en' },
])('a page of a system with $languages and the choice $stored starts in $locale', (given) => {
  // The detection returns the default when there is no `window`, so one has to exist here, with
  // just the part that is read.
  vi.stubGlobal('window', { localStorage: { getItem: () => given.stored ?? null } });
  vi.stubGlobal('navigator', { languages: given.languages });
  expect(detectInitialLocale()).toBe(given.locale);
});

test('placeholders are filled only when values are given', () => {
  const key = 'launch.recording.update.availableTitle';
  expect(translateMessage(en, key)).toBe('Quillary {{version}} is available.');
  expect(translateMessage(en, key, { version: '2.1.0' })).toBe('Quillary 2.1.0 is available.');
  expect(translateMessage(en, 'launch.permissions.failedToStart', {})).toBe(
    'Failed to start recording: ',
  );
});

type Texts = { readonly [name: string]: string | Texts };

/**
 * Flattens the nested texts into pairs of dotted path and text, the same paths that serve as
 * message keys.
 */
const listTexts = (texts: Texts, path = ''): [string, string][] =>
  Object.entries(texts).flatMap(([name, text]) =>
    typeof text === 'string' ? [[path + name, text]] : listTexts(text, `${path}${name}.`),
  );

/**
 * Sorted, since another language may need its placeholders and tags in another order; how often
 * each occurs still counts.
 */
const placeholdersOf = (text: string) => (text.match(/\{\{\w+\}\}|<\/?\w+>/g) ?? []).sort().join();

test.each(supportedLocales)('%s says everything that English says', async (locale) => {
  const { texts } = await loadLanguage(locale);
  const translated = new Map(listTexts(texts as Texts));
  const english = listTexts(en);
  // A path that is missing stands in as `{{missing}}`, so it is noticed even where the English
  // text has no placeholders.
  const wrong = english.filter(
    ([path, text]) =>
      placeholdersOf(translated.get(path) ?? '{{missing}}') !== placeholdersOf(text),
  );
  expect(wrong.map(([path]) => path)).toEqual([]);
  // Finds the opposite case, texts that exist in a translation but not in English.
  expect(translated.size).toBe(english.length);
});
