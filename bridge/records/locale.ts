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

export const isSupportedLocale = (tag: unknown): tag is Locale =>
  supportedLocales.some((locale) => locale === tag);
