import { isSupportedLocale, type Locale } from '../../bridge/records/locale';
import type { MainContext } from './context';
import { texts } from './desktopTexts';

export type DesktopText = keyof typeof texts;

/** The pages choose the language; until one has spoken it is English. */
let spoken: Locale = 'en';

/** A text for menus, tray and the desktop's dialogs, in the language of the pages. */
export function inLanguage(english: DesktopText, values: Record<string, string> = {}): string {
  const text = spoken === 'en' ? english : texts[english][spoken];
  return text.replace(/\{\{(\w+)\}\}/g, (_, name: string) => values[name] ?? '');
}

/** What stands on the desktop for long is drawn anew whenever the language changes. */
export function followLanguage({ ipc }: Pick<MainContext, 'ipc'>, redraw: () => void): void {
  ipc.on('set-ui-language', (_sender, locale) => {
    if (!isSupportedLocale(locale) || locale === spoken) return;
    spoken = locale;
    redraw();
  });
}
