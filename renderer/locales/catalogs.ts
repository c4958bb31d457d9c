import type { Locale } from '../../bridge/records/locale';
import { en } from './en';
import type { Translation } from './messages';

export { type Locale, supportedLocales } from '../../bridge/records/locale';

export const defaultLocale: Locale = 'en';

/** Each language's own name for itself. */
export const uiLanguageNames: Record<Locale, string> = {
  en: 'English',
  es: 'Español',
  fr: 'Français',
  de: 'Deutsch',
  it: 'Italiano',
  nl: 'Nederlands',
  ko: '한국어',
  'pt-BR': 'Português',
  'zh-CN': '簡體中文',
  'zh-TW': '繁體中文',
};

/** A language as pages speak it. */
export interface Language {
  locale: Locale;
  texts: Translation;
}

export const english: Language = { locale: 'en', texts: en };

/** Apart from English, each is read only when it is chosen, so that the others cost no start. */
const readers: Record<Locale, () => Promise<Translation>> = {
  en: async () => en,
  es: async () => (await import('./es')).es,
  fr: async () => (await import('./fr')).fr,
  de: async () => (await import('./de')).de,
  it: async () => (await import('./it')).it,
  nl: async () => (await import('./nl')).nl,
  ko: async () => (await import('./ko')).ko,
  'pt-BR': async () => (await import('./pt-BR')).ptBR,
  'zh-CN': async () => (await import('./zh-CN')).zhCN,
  'zh-TW': async () => (await import('./zh-TW')).zhTW,
};

export async function loadLanguage(locale: Locale): Promise<Language> {
  return locale === 'en' ? english : { locale, texts: await readers[locale]() };
}
