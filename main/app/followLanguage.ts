import { isSupportedLocale } from '../../bridge/records/locale';
import type { Ipc } from '../ground/ipc';
import { setLanguage } from '../texts/say';

/** Menu and tray stay on the desktop, so they are drawn anew when a page chooses another language. */
export function followLanguage(ipc: Ipc, redraw: () => void): void {
  ipc.on('set-ui-language', (_, locale) => {
    if (isSupportedLocale(locale) && setLanguage(locale)) redraw();
  });
}
