/** Languages as options of a choice, each named in the language of the window. */
export function nameLanguages(
  codes: readonly string[],
  locale: string,
  /** For what the browser has no name for. */
  givenNames: Readonly<Record<string, string>> = {},
): { value: string; label: string }[] {
  const names = new Intl.DisplayNames([locale], { type: 'language', fallback: 'none' });
  const name = (code: string) => {
    const found = isLanguageCode(code) ? names.of(code) : undefined;
    return found ?? givenNames[code] ?? code.toUpperCase();
  };
  const begin = (text: string) => text.charAt(0).toLocaleUpperCase(locale) + text.slice(1);
  return codes.map((value) => ({ value, label: begin(name(value)) }));
}

function isLanguageCode(code: string): boolean {
  try {
    return Intl.getCanonicalLocales(code).length > 0;
  } catch {
    return false;
  }
}

export const byLabel = (locale: string) => (a: { label: string }, b: { label: string }) =>
  a.label.localeCompare(b.label, locale);
