import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useState,
} from 'react';
import { type Locale, messageCatalogs } from './catalogs';
import { detectInitialLocale, localeStorageKey } from './detectLocale';
import type {
  MessageKey,
  MessageKeyIn,
  MessageValues,
  Translate,
  TranslationNamespace,
} from './messages';
import { speak } from './say';
import { translateMessage } from './translateMessage';

export * from './catalogs';
export {
  detectInitialLocale,
  isSupportedLocale,
  localeStorageKey,
  normalizeLocale,
} from './detectLocale';
export type { MessageKey, MessageKeyUnder, MessageValues, Translate } from './messages';

export interface I18nContextValue {
  locale: Locale;
  /** Switches this page at once and every page that opens later. */
  setLocale(locale: Locale): void;
  t: Translate;
}

export const I18nContext = createContext<I18nContextValue | null>(null);

export function I18nProvider({ children }: { children: ReactNode }) {
  const [locale, showLocale] = useState(() => {
    const initial = detectInitialLocale();
    speak(messageCatalogs[initial]);
    return initial;
  });

  useEffect(() => {
    document.documentElement.lang = locale;
  }, [locale]);

  const value = useMemo<I18nContextValue>(
    () => ({
      locale,
      setLocale(chosen) {
        speak(messageCatalogs[chosen]);
        showLocale(chosen);
        window.localStorage.setItem(localeStorageKey, chosen);
      },
      t: (key, values) => translateMessage(messageCatalogs[locale], key, values),
    }),
    [locale],
  );
  return <I18nContext value={value}>{children}</I18nContext>;
}

export function useI18n(): I18nContextValue {
  const value = useContext(I18nContext);
  if (!value) throw new Error('useI18n must be used within <I18nProvider>');
  return value;
}

/** Asks for the texts of one namespace by their paths in it. */
export function useScopedTranslation<Namespace extends TranslationNamespace>(
  namespace: Namespace,
): (key: MessageKeyIn<Namespace>, values?: MessageValues) => string {
  const { t } = useI18n();
  return useCallback(
    (key, values) => t(`${namespace}.${key}` as MessageKey, values),
    [t, namespace],
  );
}
