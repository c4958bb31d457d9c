import type { CustomFont } from './loadCustomFont';
import { loadCustomFont } from './loadCustomFont';

const STORAGE_KEY = 'quillary_custom_fonts';

export class DuplicateFontError extends Error {
  override readonly name = 'DuplicateFontError';

  constructor({ name }: CustomFont) {
    super(`Font "${name}" has already been added`);
  }
}

function isCustomFont(value: unknown): value is CustomFont {
  if (typeof value !== 'object' || value === null) return false;
  const fields: (keyof CustomFont)[] = ['id', 'name', 'fontFamily', 'importUrl'];
  return fields.every((field) => typeof (value as Partial<CustomFont>)[field] === 'string');
}

/** The oldest first. */
export function getCustomFonts(): CustomFont[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]');
    return Array.isArray(stored) ? stored.filter(isCustomFont) : [];
  } catch {
    return [];
  }
}

function saveCustomFonts(fonts: readonly CustomFont[]): void {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(fonts));
  } catch {
    // Without room in the storage, the font can be used until the window closes.
  }
}

const toFamilyKey = ({ fontFamily }: CustomFont) => fontFamily.trim().toLowerCase();

/** Keeps a font once it can be used; fails when it can't, or is there already. */
export async function addCustomFont(
  font: CustomFont,
  load = loadCustomFont,
): Promise<CustomFont[]> {
  const isSame = (other: CustomFont) =>
    other.id === font.id || toFamilyKey(other) === toFamilyKey(font);
  if (getCustomFonts().some(isSame)) throw new DuplicateFontError(font);
  await load(font);
  const fonts = [...getCustomFonts(), font];
  saveCustomFonts(fonts);
  return fonts;
}

const arrivals = new Map<string, Promise<void>>();

/**
 * Loads the fonts that were added earlier. A font that can't be loaded is left out until the next
 * start.
 */
export function loadStoredFonts(load = loadCustomFont): void {
  for (const font of getCustomFonts()) {
    arrivals.set(
      font.fontFamily,
      load(font).catch(() => {}),
    );
  }
}

/** Resolves when the wanted families that are still loading have arrived or failed. */
export async function awaitStoredFonts(fontFamilies: readonly string[]): Promise<void> {
  await Promise.all(fontFamilies.map((family) => arrivals.get(family)));
}
