const STYLESHEET_HOST = 'fonts.googleapis.com';
const STYLESHEET_PATHS = ['/css', '/css2'];

/** Whether it is the address of a stylesheet that brings a font. */
export function isValidFontImportUrl(text: string): boolean {
  if (!URL.canParse(text)) return false;
  const { protocol, host, pathname, searchParams } = new URL(text);
  return (
    protocol === 'https:' &&
    host === STYLESHEET_HOST &&
    STYLESHEET_PATHS.includes(pathname) &&
    searchParams.has('family')
  );
}

/** The family without the weights that may follow it; null when there is none. */
export function fontFamilyFromImportUrl(text: string): string | null {
  if (!URL.canParse(text)) return null;
  const family = new URL(text).searchParams.get('family') ?? '';
  return family.split(':')[0]!.replaceAll('+', ' ') || null;
}
