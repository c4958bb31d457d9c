import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useState,
} from 'react';
import type { Locale, TranslationNamespace } from './catalogs';
import { detectInitialLocale, localeStorageKey } from './detectLocale';
import { type MessageValues, translateMessage } from './translateMessage';

export * from './catalogs';
export {
  detectInitialLocale,
  isSupportedLocale,
  localeStorageKey,
  normalizeLocale,
} from './detectLocale';
export { lookupMessage, type MessageValues, translateMessage } from './translateMessage';

export type Translate = (key: string, defaultText?: string, values?: MessageValues) => string;

export interface I18nContextValue {
  locale: Locale;
  /** Switches this page at once and every page that opens later. */
  setLocale(locale: Locale): void;
  t: Translate;
}

export const I18nContext = createContext<I18nContextValue | null>(null);

export function I18nProvider({ children }: { children: ReactNode }) {
  const [locale, showLocale] = useState(detectInitialLocale);

  useEffect(() => {
    document.documentElement.lang = locale;
  }, [locale]);

  const value = useMemo<I18nContextValue>(
    () => ({
      locale,
      setLocale(chosen) {
        showLocale(chosen);
        window.localStorage.setItem(localeStorageKey, chosen);
      },
      t: (key, defaultText, values) => translateMessage(locale, key, defaultText, values),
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
export function useScopedTranslation(namespace: TranslationNamespace): Translate {
  const { t } = useI18n();
  return useCallback(
    (key, defaultText, values) => t(`${namespace}.${key}`, defaultText, values),
    [t, namespace],
  );
}
