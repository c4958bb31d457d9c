import { keepMarksWithWords } from '../../bridge/keepMarksWithWords';
import type { Locale } from '../../bridge/records/locale';
import { de } from './de';
import { type DesktopText, en, type Translation } from './en';
import { es } from './es';
import { fr } from './fr';
import { it } from './it';
import { ko } from './ko';
import { nl } from './nl';
import { ptBR } from './pt-BR';
import { zhCN } from './zh-CN';
import { zhTW } from './zh-TW';

export type { DesktopText } from './en';

export const translations: Record<Locale, Translation> = {
  en: Object.fromEntries(en.map((text) => [text, text])) as Translation,
  es,
  fr,
  de,
  it,
  nl,
  ko,
  'pt-BR': ptBR,
  'zh-CN': zhCN,
  'zh-TW': zhTW,
};

/** The pages choose the language; until one has spoken it is English. */
let spoken: Locale = 'en';

export const spokenLanguage = () => spoken;

/** A text for menus, tray and the desktop's dialogs, in the language of the pages. */
export function say(text: DesktopText, values: Record<string, string> = {}): string {
  return keepMarksWithWords(translations[spoken][text]).replace(
    /\{\{(\w+)\}\}/g,
    (_, name: string) => values[name] ?? '',
  );
}

/**
 * What the online service says of its work, which it does in English only. In another language the program
 * says something of its own; without that, the page tells what could not be done.
 */
export const sayForService = (words: string, own = ''): string => (spoken === 'en' ? words : own);

/** Answers whether it is another one than before. */
export function setLanguage(locale: Locale): boolean {
  const isNew = locale !== spoken;
  spoken = locale;
  return isNew;
}
