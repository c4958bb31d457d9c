import { isSupportedLocale, type Locale, supportedLocales } from '../../bridge/records/locale';
import { defaultLocale } from './catalogs';

export const localeStorageKey = 'quillary.locale';

const primaryLanguage = (tag: string) => tag.split('-')[0]!.toLowerCase();

/** The supported locale for any language tag. */
export function normalizeLocale(tag: string | null | undefined): Locale {
  if (!tag) return defaultLocale;
  if (isSupportedLocale(tag)) return tag;
  const sameLetters = supportedLocales.find((locale) => locale.toLowerCase() === tag.toLowerCase());
  if (sameLetters) return sameLetters;
  const parts = tag.split('-');
  const withoutScript = `${parts[0]}-${parts.at(-1)}`;
  if (parts.length >= 3 && isSupportedLocale(withoutScript)) return withoutScript;
  return (
    supportedLocales.find((locale) => primaryLanguage(locale) === primaryLanguage(tag)) ??
    defaultLocale
  );
}

/** The first language of the system that the program speaks. */
function chooseLocale(languages: readonly unknown[]): Locale {
  for (const language of languages) {
    if (typeof language !== 'string' || !language.trim()) continue;
    const locale = normalizeLocale(language);
    // Every unknown language becomes English too, and must not win over a later known one.
    if (locale !== 'en' || /^en/i.test(language)) return locale;
  }
  return defaultLocale;
}

export function detectInitialLocale(): Locale {
  if (typeof window === 'undefined') return defaultLocale;
  const stored = window.localStorage.getItem(localeStorageKey);
  if (stored) return normalizeLocale(stored);
  return chooseLocale(navigator.languages ?? [navigator.language]);
}
