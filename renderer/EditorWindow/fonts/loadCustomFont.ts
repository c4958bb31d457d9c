/** A font of the user's own, for text over the video. */
export interface CustomFont {
  id: string;
  /** The name that the user has given. */
  name: string;
  fontFamily: string;
  /** The address of the stylesheet that loads the font. */
  importUrl: string;
}

const PATIENCE_MS = 5000;

/** Resolves when the stylesheet and all that it imports are there. */
function addStylesheet(style: HTMLStyleElement): Promise<void> {
  return new Promise((resolve, reject) => {
    style.onload = () => resolve();
    style.onerror = () => reject(new Error('The stylesheet could not be loaded'));
    document.head.append(style);
  });
}

async function loadFaces(fontFamily: string): Promise<void> {
  const faces = await document.fonts.load(`16px ${JSON.stringify(fontFamily)}`);
  // For an unknown family the browser reports no failure, but uses another font.
  if (faces.length === 0) throw new Error(`Font "${fontFamily}" failed to load`);
}

/** Makes a font usable in this page. */
export async function loadCustomFont({ id, fontFamily, importUrl }: CustomFont): Promise<void> {
  const elementId = `custom-font-${id}`;
  const earlier = document.getElementById(elementId);
  if (earlier?.dataset.loaded) return;
  earlier?.remove();

  const style = document.createElement('style');
  style.id = elementId;
  style.textContent = `@import url("${importUrl.replace(/["\\]/g, '\\$&')}");`;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('Font load timeout')), PATIENCE_MS);
  });
  try {
    await Promise.race([addStylesheet(style).then(() => loadFaces(fontFamily)), timeout]);
    style.dataset.loaded = 'true';
  } catch (error) {
    style.remove();
    throw error;
  } finally {
    clearTimeout(timer);
  }
}
