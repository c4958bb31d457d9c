/*
 * Packs the cursor shapes of one style into a single row and returns it as a PNG data URL, with
 * each shape's rectangle and hotspot beside it. The pictures have to be loaded before they can be
 * looked up, so a failed load rejects this call too. The places are worked out before the canvas
 * is made, because together they give its width.
 */
import type { CursorAtlasEntry } from '../../../bridge/records/cursorAssets';
import { cursorTypes } from '../../../bridge/records/recording';
import { DEFAULT_CURSOR_STYLE } from '../../project/cursorDefaults';
import { getCursorAsset, preloadCursorAssets } from './cursorAssets';
import { createCursorCanvas } from './cursorImages';

const CELL_HEIGHT = 256;
const GAP = 2;

/** All cursors of one style in a single picture, for renderers outside the page. */
interface CursorAtlas {
  style: string;
  width: number;
  height: number;
  /** PNG. */
  dataUrl: string;
  entries: CursorAtlasEntry[];
}

/** Null where there is nothing to draw with. */
export async function buildCursorAtlas(style = DEFAULT_CURSOR_STYLE): Promise<CursorAtlas | null> {
  if (typeof document === 'undefined') return null;
  await preloadCursorAssets();
  // A shape that the style lacks comes back as an arrow, so every cursor type still gets its
  // entry.
  const assets = cursorTypes.map((type) => getCursorAsset(style, type));

  let x = GAP;
  const entries = assets.map(({ aspectRatio, anchorX, anchorY }, index): CursorAtlasEntry => {
    const width = Math.max(1, Math.round(CELL_HEIGHT * aspectRatio));
    const place = { x, y: GAP, width, height: CELL_HEIGHT };
    // After the last shape x includes the gap at the right edge and is the width of the whole
    // picture: aspect ratios 1 and 0.5 start at 2 and 260, and the picture is 390 wide.
    x += width + GAP;
    return { cursorType: cursorTypes[index]!, index, ...place, anchorX, anchorY, aspectRatio };
  });
  const { canvas, context } = createCursorCanvas(x, CELL_HEIGHT + 2 * GAP);
  for (const [index, entry] of entries.entries()) {
    context.drawImage(assets[index]!.image, entry.x, entry.y, entry.width, entry.height);
  }
  return {
    style,
    width: canvas.width,
    height: canvas.height,
    dataUrl: canvas.toDataURL('image/png'),
    entries,
  };
}
