/*
 * Gives the page its language and the function that translates its texts. The provider holds the
 * shown language as state; a choice made here and one made on another page both go through
 * `switchTo`, which loads the texts before it shows them. Pages tell each other through local
 * storage, whose event reaches the other pages but not the one that wrote. The formatting in `say`
 * lives outside React and has to be told of each change separately.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useState,
} from 'react';
import { findBridge } from '../../bridge/page';
import { english, type Language, type Locale, loadLanguage } from './catalogs';
import { detectInitialLocale, localeStorageKey, normalizeLocale } from './detectLocale';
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
  localeStorageKey,
  normalizeLocale,
} from './detectLocale';
export type { MessageKey, MessageKeyUnder, MessageValues, Translate } from './messages';

export interface I18nContextValue {
  locale: Locale;
  /** Switches every open page, and those that open later. */
  setLocale(locale: Locale): void;
  t: Translate;
}

/**
 * Null marks a missing provider, which `useI18n` turns into an error.
 */
const I18nContext = createContext<I18nContextValue | null>(null);

/** Once before the first picture of a page, so that it needn't begin in English. */
export const loadInitialLanguage = (): Promise<Language> =>
  loadLanguage(detectInitialLocale()).catch((error) => {
    console.error('The chosen language could not be loaded:', error);
    return english;
  });

export function I18nProvider({
  initial = english,
  children,
}: {
  /**
   * Read on the first render only; a later change of this prop has no effect.
   */
  initial?: Language;
  children: ReactNode;
}) {
  // The initializer runs before the children render, so what they format on the first render is
  // already in this language.
  const [{ locale, texts }, show] = useState(() => {
    speak(initial);
    return initial;
  });

  useEffect(() => {
    document.documentElement.lang = locale;
    findBridge().setUiLanguage?.(locale);
  }, [locale]);

  useEffect(() => {
    const followOtherPages = ({ key, newValue }: StorageEvent) => {
      // A removed key arrives with a null value, which `normalizeLocale` turns into the default.
      if (key === localeStorageKey) void switchTo(normalizeLocale(newValue), show);
    };
    window.addEventListener('storage', followOtherPages);
    return () => window.removeEventListener('storage', followOtherPages);
  }, []);

  const value = useMemo<I18nContextValue>(
    () => ({
      locale,
      setLocale(chosen) {
        // Stored before the texts are loaded, so other pages begin to switch at the same time as
        // this one.
        window.localStorage.setItem(localeStorageKey, chosen);
        void switchTo(chosen, show);
      },
      t: (key, values) => translateMessage(texts, key, values),
    }),
    [locale, texts],
  );
  return <I18nContext value={value}>{children}</I18nContext>;
}

/**
 * The last language asked for, shared by the whole module and set before loading begins, so that
 * an overtaken request can recognise itself.
 */
let wanted: Locale | null = null;

async function switchTo(locale: Locale, show: (language: Language) => void): Promise<void> {
  wanted = locale;
  try {
    const language = await loadLanguage(locale);
    // Another one was chosen while its texts were on their way.
    if (wanted !== locale) return;
    // Must come before `show`, as the render that `show` sets off may already format numbers
    // through `say`.
    speak(language);
    show(language);
  } catch (error) {
    // The page goes on in the language it was showing.
    console.error('The language could not be changed:', error);
  }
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
