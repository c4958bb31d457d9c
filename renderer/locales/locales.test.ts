import { afterEach, expect, test, vi } from 'vitest';
import { type MessageCatalog, messageCatalogs, translationNamespaces } from './catalogs';
import { detectInitialLocale, normalizeLocale } from './detectLocale';
import { lookupMessage, translateMessage } from './translateMessage';

afterEach(() => vi.unstubAllGlobals());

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

test.each([
  { languages: ['ja-JP', 'fr-CA'], locale: 'fr' },
  { languages: ['en-GB', 'fr-FR'], locale: 'en' },
  { languages: ['', '  ', 7, 'de'], locale: 'de' },
  { languages: [], locale: 'en' },
  { languages: ['fr'], stored: 'zh-tw', locale: 'zh-TW' },
  { languages: ['fr'], stored: 'xx', locale: 'en' },
])('a page of a system with $languages and the choice $stored starts in $locale', (given) => {
  vi.stubGlobal('window', { localStorage: { getItem: () => given.stored ?? null } });
  vi.stubGlobal('navigator', { languages: given.languages });
  expect(detectInitialLocale()).toBe(given.locale);
});

test('a text comes from English before the default of the call, and the key is the last resort', () => {
  expect(translateMessage('de', 'launch.recording.pause', 'Other')).toBe('Pause');
  expect(translateMessage('en', 'app.name')).toBe('Quillary');
  expect(translateMessage('en', 'launch.common.light', 'Light')).toBe('Light');
  expect(translateMessage('en', 'launch.recording.update', 'Group')).toBe('Group');
  expect(translateMessage('en', 'launch.recording.rec.more', '')).toBe('');
  expect(translateMessage('en', 'launch')).toBe('launch');
  expect(lookupMessage({}, 'constructor.name')).toBeUndefined();
});

test('placeholders are filled only when values are given', () => {
  const key = 'launch.recording.update.availableTitle';
  expect(translateMessage('en', key)).toBe('Quillary {{version}} is available.');
  expect(translateMessage('en', key, undefined, { version: '2.1.0' })).toBe(
    'Quillary 2.1.0 is available.',
  );
  expect(translateMessage('en', 'launch.permissions.failedToStart', undefined, {})).toBe(
    'Failed to start recording: ',
  );
  expect(translateMessage('en', 'unknown', 'At {{ percent }}%', { percent: 7 })).toBe('At 7%');
});

test('the English catalogs are whole', () => {
  const texts = (catalog: MessageCatalog): string[] =>
    Object.values(catalog).flatMap((entry) => (typeof entry === 'string' ? entry : texts(entry)));
  const counts = translationNamespaces.map((name) => texts(messageCatalogs.en[name]).length);
  expect(counts).toEqual([18, 83, 119, 29, 217, 55, 12]);
});
