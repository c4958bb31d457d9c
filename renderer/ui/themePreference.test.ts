// @vitest-environment jsdom
import { readFileSync } from 'node:fs';
import { afterEach, expect, test, vi } from 'vitest';
import { followThemePreference } from './themePreference';

const page = readFileSync('renderer/index.html', 'utf8');
/**
 * The s flag lets the dots run over line breaks. Only a script tag without attributes matches, and
 * the test runs its text.
 */
const [, firstScript] = page.match(/<head>.*<script>(.*?)<\/script>.*<\/head>/s)!;

afterEach(() => {
  // The tests share one page, so a stored preference or the home address would otherwise reach the
  // next one.
  vi.unstubAllGlobals();
  localStorage.clear();
  history.replaceState(null, '', '/');
});

test.each([
  { preference: null, isSystemDark: false, isDark: true },
  { preference: 'dark', isSystemDark: false, isDark: true },
  { preference: 'light', isSystemDark: true, isDark: false },
  { preference: 'system', isSystemDark: true, isDark: true },
  { preference: 'system', isSystemDark: false, isDark: false },
])(
  'the page has its colours from the first picture on: $preference, system dark $isSystemDark',
  ({ preference, isSystemDark, isDark }) => {
    // An EventTarget, since followThemePreference also adds a change listener to what matchMedia
    // returns.
    vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: isSystemDark }));
    if (preference) localStorage.setItem('quillary.theme', preference);
    const { classList } = document.documentElement;
    // Begins with the opposite class, so that the check passes only if the script changes it.
    classList.toggle('dark', !isDark);
    new Function(firstScript!)();
    expect(classList.contains('dark')).toBe(isDark);

    classList.toggle('dark', !isDark);
    // The second call stops the listening at once; the class was already set before the function
    // returned.
    followThemePreference()();
    expect(classList.contains('dark')).toBe(isDark);
  },
);

test('the home window is dark, whatever the preference', () => {
  localStorage.setItem('quillary.theme', 'light');
  history.replaceState(null, '', '/?windowType=home');
  document.documentElement.classList.remove('dark');
  new Function(firstScript!)();
  expect(document.documentElement.classList.contains('dark')).toBe(true);
});
