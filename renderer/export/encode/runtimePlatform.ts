/**
 * Guesses the operating system from what the browser says about itself, and names it for people.
 * The first pattern that matches wins, so 'MacIntel' gives 'darwin' and then 'macOS'.
 */
export type RuntimePlatform = 'win32' | 'linux' | 'darwin' | 'unknown';

const PATTERNS: readonly [RegExp, RuntimePlatform][] = [
  // "darwin" never comes from a browser; it would match "win".
  [/win/i, 'win32'],
  [/linux/i, 'linux'],
  [/mac|iphone|ipad|ipod/i, 'darwin'],
];

const LABELS: Readonly<Record<RuntimePlatform, string | null>> = {
  win32: 'Windows',
  linux: 'Linux',
  darwin: 'macOS',
  unknown: null,
};

type Browser = Pick<Navigator, 'platform' | 'userAgent'>;

export function getRuntimePlatform({ platform, userAgent }: Browser = navigator): RuntimePlatform {
  // The user agent is read only when `platform` is empty.
  const text = platform || userAgent;
  return PATTERNS.find(([pattern]) => pattern.test(text))?.[1] ?? 'unknown';
}

export function getPlatformLabel(browser: Browser = navigator): string {
  // An unknown system is shown in the browser's own words.
  return (
    LABELS[getRuntimePlatform(browser)] ?? (browser.platform || browser.userAgent || 'Unknown')
  );
}
