import { en } from './en';
import type { Messages } from './messages';

/** The menus list the languages in this order, and a system language takes the first that fits. */
export const supportedLocales = [
  'en',
  'es',
  'fr',
  'de',
  'it',
  'nl',
  'ko',
  'pt-BR',
  'zh-CN',
  'zh-TW',
] as const;

export type Locale = (typeof supportedLocales)[number];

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

/** What isn't translated yet is English. */
export const messageCatalogs: Record<Locale, Messages> = {
  en,
  es: en,
  fr: en,
  de: en,
  it: en,
  nl: en,
  ko: en,
  'pt-BR': en,
  'zh-CN': en,
  'zh-TW': en,
};
