import { useSyncExternalStore } from 'react';

export const THEME_PREFERENCES = ['light', 'dark', 'system'] as const;
export type ThemePreference = (typeof THEME_PREFERENCES)[number];

const storageKey = 'quillary.theme';
const systemIsDark = () => window.matchMedia('(prefers-color-scheme: dark)').matches;
const listeners = new Set<() => void>();

function readPreference(): ThemePreference {
  const stored = window.localStorage.getItem(storageKey);
  return THEME_PREFERENCES.find((preference) => preference === stored) ?? 'dark';
}

function storePreference(preference: ThemePreference): void {
  window.localStorage.setItem(storageKey, preference);
  for (const listener of listeners) listener();
}

/** Hears this page's own choice and, through the shared storage, that of every other window. */
function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  window.addEventListener('storage', listener);
  return () => {
    listeners.delete(listener);
    window.removeEventListener('storage', listener);
  };
}

export function useThemePreference() {
  return {
    preference: useSyncExternalStore(subscribe, readPreference),
    setPreference: storePreference,
  };
}

/** Keeps the class "dark" of the document in step with the preference, from now on. */
export function followThemePreference(): () => void {
  const apply = () => {
    const preference = readPreference();
    const isDark = preference === 'dark' || (preference === 'system' && systemIsDark());
    const root = document.documentElement;
    if (root.classList.contains('dark') === isDark) return;
    // Until the next picture nothing moves or fades: it would lag behind the rest, and flash grey.
    root.dataset.themeChanging = '';
    root.classList.toggle('dark', isDark);
    void root.offsetHeight;
    requestAnimationFrame(() => delete root.dataset.themeChanging);
  };
  apply();
  const systemTheme = window.matchMedia('(prefers-color-scheme: dark)');
  systemTheme.addEventListener('change', apply);
  const unsubscribe = subscribe(apply);
  return () => {
    systemTheme.removeEventListener('change', apply);
    unsubscribe();
  };
}
