import { en } from './en';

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

export const translationNamespaces = [
  'common',
  'launch',
  'editor',
  'timeline',
  'settings',
  'dialogs',
  'shortcuts',
] as const;

export type TranslationNamespace = (typeof translationNamespaces)[number];

/** Groups of texts; a text is found by its dotted path. */
export interface MessageCatalog {
  [name: string]: string | MessageCatalog;
}

export type LocaleMessages = Record<TranslationNamespace, MessageCatalog>;

/** Not translated yet: every lookup goes on to English. */
const untranslated: LocaleMessages = {
  common: {},
  launch: {},
  editor: {},
  timeline: {},
  settings: {},
  dialogs: {},
  shortcuts: {},
};

export const messageCatalogs: Record<Locale, LocaleMessages> = {
  en,
  es: untranslated,
  fr: untranslated,
  de: untranslated,
  it: untranslated,
  nl: untranslated,
  ko: untranslated,
  'pt-BR': untranslated,
  'zh-CN': untranslated,
  'zh-TW': untranslated,
};
