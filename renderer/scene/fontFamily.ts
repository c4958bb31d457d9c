import { DEFAULT_ANNOTATION_STYLE } from '../project/annotationDefaults';
import { getCaptionFontFamily } from '../project/captionDefaults';

/**
 * The fonts that are offered for texts. Edits store their `value`, which names fonts of some systems; what is
 * drawn comes with the program, so that an edit looks the same wherever it is opened.
 */
export const textFonts = [
  {
    id: 'classic',
    value: 'system-ui, -apple-system, sans-serif',
    drawn: '"Source Sans 3 Variable", sans-serif',
  },
  { id: 'editor', value: 'Georgia, serif', drawn: '"Gelasio Variable", serif' },
  {
    id: 'strong',
    value: 'Impact, Arial Black, sans-serif',
    drawn: '"Oswald Variable", sans-serif',
  },
  { id: 'typewriter', value: 'Courier New, monospace', drawn: '"Courier Prime", monospace' },
  { id: 'deco', value: 'Brush Script MT, cursive', drawn: '"Dancing Script Variable", cursive' },
  { id: 'simple', value: 'Arial, sans-serif', drawn: '"Arimo Variable", sans-serif' },
  { id: 'modern', value: 'Verdana, sans-serif', drawn: '"Montserrat Variable", sans-serif' },
  { id: 'clean', value: 'Trebuchet MS, sans-serif', drawn: '"Cabin Variable", sans-serif' },
] as const;

const ownFont = '"Hanken Grotesk Variable", sans-serif';
const drawnFonts = new Map<string, string>([
  [DEFAULT_ANNOTATION_STYLE.fontFamily, ownFont],
  [getCaptionFontFamily(), ownFont],
  ...textFonts.map(({ value, drawn }) => [value, drawn] as const),
]);

/** Names that are no fonts but ask the system for one; in quotes they would be looked for as fonts. */
const SYSTEM_FAMILIES =
  /^(serif|sans-serif|monospace|cursive|fantasy|system-ui|ui-[a-z-]+|math|emoji|fangsong|-apple-system|BlinkMacSystemFont)$/i;

/**
 * The font families of a text as style sheets and canvases take them. Unquoted, a name with a digit at the
 * start of a word ("Exo 2") makes them ignore everything that is said about the font, its size
 * included.
 */
export function toFontStack(families: string): string {
  const drawn = drawnFonts.get(families);
  if (drawn) return drawn;
  return (families.match(/"[^"]*"|'[^']*'|[^,"']+/g) ?? [])
    .map((name) => name.trim())
    .filter(Boolean)
    .map((name) => (/^["']/.test(name) || SYSTEM_FAMILIES.test(name) ? name : JSON.stringify(name)))
    .join(', ');
}

/** What a font is called that has no name of its own in the list. */
export function nameFont(families: string): string {
  const [first = ''] = toFontStack(families).split(',');
  return first.replace(/["']| Variable/g, '');
}
