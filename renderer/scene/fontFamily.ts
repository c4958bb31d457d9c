/** Names that are no fonts but ask the system for one; in quotes they would be looked for as fonts. */
const SYSTEM_FAMILIES =
  /^(serif|sans-serif|monospace|cursive|fantasy|system-ui|ui-[a-z-]+|math|emoji|fangsong|-apple-system|BlinkMacSystemFont)$/i;

/**
 * A list of font families as style sheets and canvases take it. Unquoted, a name with a digit at the
 * start of a word ("Exo 2") makes them ignore everything that is said about the font, its size
 * included.
 */
export function quoteFontFamilies(families: string): string {
  return (families.match(/"[^"]*"|'[^']*'|[^,"']+/g) ?? [])
    .map((name) => name.trim())
    .filter(Boolean)
    .map((name) => (/^["']/.test(name) || SYSTEM_FAMILIES.test(name) ? name : JSON.stringify(name)))
    .join(', ');
}
