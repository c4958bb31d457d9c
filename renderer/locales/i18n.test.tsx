// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { english, type Language, type Locale } from './catalogs';
import { type I18nContextValue, I18nProvider, useI18n } from './i18n';

/**
 * Keeps the `resolve` of each requested language, so the test decides when and in which order the
 * texts arrive.
 */
const answers = new Map<Locale, (language: Language) => void>();
vi.mock('./catalogs', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  // Only the loading is replaced; `english` and the rest of the module stay real.
  loadLanguage: (locale: Locale) => new Promise((resolve) => answers.set(locale, resolve)),
}));

let i18n: I18nContextValue;
/**
 * Hands the current context value out of the tree on each render.
 */
function Reader() {
  i18n = useI18n();
  return null;
}

test('of two languages the last one chosen stays, whichever comes last', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const root = createRoot(document.body);
  await act(async () =>
    root.render(
      <I18nProvider>
        <Reader />
      </I18nProvider>,
    ),
  );
  i18n.setLocale('de');
  i18n.setLocale('fr');
  // The later choice is answered first, so the German texts arrive last and must be ignored.
  for (const locale of ['fr', 'de'] as const) {
    await act(async () => answers.get(locale)!({ locale, texts: english.texts }));
  }
  expect(i18n.locale).toBe('fr');
  await act(async () => root.unmount());
});
