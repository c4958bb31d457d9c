import type { CursorType } from '../../../bridge/records/recording';
import { cursorTypes } from '../../../bridge/records/recording';
import { DEFAULT_CURSOR_STYLE } from '../../project/cursorDefaults';
import {
  createCursorCanvas,
  type DrawnCursor,
  decodeCursorImage,
  drawCursorImage,
  invertColors,
  trimTransparentBorder,
} from './cursorImages';
import { cursorPackImages, type ImageCursorPack, labelArrowImage } from './cursorPackImages';
import { CURSOR_STYLES, type CursorStyleLook, cursorStyles } from './cursorStyles';

/** A cursor's image, ready to be drawn. Shared by all renderers of the window. */
export interface CursorAsset {
  image: HTMLCanvasElement;
  aspectRatio: number;
  /** The hotspot, as fractions of the image. */
  anchorX: number;
  anchorY: number;
}

type CursorPackAssets = Partial<Record<CursorType, CursorAsset>>;

const packs = new Map<string, CursorPackAssets>();
let preload: Promise<void> | null = null;

/**
 * Loads every cursor once for the window. Renderers wait for it, and go without a cursor when it
 * fails.
 */
export function preloadCursorAssets(): Promise<void> {
  preload ??= loadAllStyles();
  return preload;
}

/** A style's images: one for each shape, or the same one for all of them. */
async function loadImages(images: CursorStyleLook['images']): Promise<CursorPackAssets> {
  switch (images) {
    case 'dot':
      return { arrow: toCursorAsset(drawDot()) };
    case 'label':
      return { arrow: await loadLabelArrow() };
    default:
      return loadPack(images);
  }
}

async function loadAllStyles(): Promise<void> {
  const loads = new Map<string, Promise<CursorPackAssets>>();
  await Promise.all(
    cursorStyles.map(async (style) => {
      const { images, isInverted }: CursorStyleLook = CURSOR_STYLES[style];
      const load = loads.get(images) ?? loadImages(images);
      loads.set(images, load);
      const pack = await load;
      packs.set(style, isInverted ? invertPack(pack) : pack);
    }),
  );
  if (!packs.get(DEFAULT_CURSOR_STYLE)?.arrow) {
    throw new Error('Failed to initialize the fallback arrow cursor asset');
  }
}

/**
 * Draws a cursor when it is first shown: all shapes of all styles would take 100 MB, and a film
 * shows only a few.
 */
function drawWhenShown(pack: CursorPackAssets, type: CursorType, draw: () => CursorAsset): void {
  let asset: CursorAsset | null = null;
  Object.defineProperty(pack, type, {
    enumerable: true,
    get() {
      asset ??= draw();
      return asset;
    },
  });
}

/** An image that can't be loaded is left out; the pack's arrow then stands in for it. */
async function loadPack(pack: ImageCursorPack): Promise<CursorPackAssets> {
  const assets: CursorPackAssets = {};
  await Promise.allSettled(
    cursorTypes.map(async (type) => {
      const entry = cursorPackImages[pack][type];
      if (!entry?.url) return;
      const image = await decodeCursorImage(entry.url);
      drawWhenShown(assets, type, () => {
        const picture = drawCursorImage(image, entry.fallbackAnchor);
        return toCursorAsset(entry.preserveCanvas ? picture : trimTransparentBorder(picture));
      });
    }),
  );
  return assets;
}

function invertPack(pack: CursorPackAssets): CursorPackAssets {
  const inverted: CursorPackAssets = {};
  for (const type of Object.keys(pack) as CursorType[]) {
    drawWhenShown(inverted, type, () => invertCursorImage(pack[type]!));
  }
  return inverted;
}

function invertCursorImage(asset: CursorAsset): CursorAsset {
  return { ...asset, image: invertColors(asset.image) };
}

async function loadLabelArrow(): Promise<CursorAsset> {
  const image = await decodeCursorImage(labelArrowImage.url);
  const { x, y } = labelArrowImage.hotspot;
  const anchor = { x: x / image.naturalWidth, y: y / image.naturalHeight };
  return toCursorAsset(trimTransparentBorder(drawCursorImage(image, anchor)));
}

function drawDot(): DrawnCursor {
  const { canvas, context } = createCursorCanvas(112, 112);
  context.beginPath();
  context.arc(56, 56, 26, 0, 2 * Math.PI);
  context.fillStyle = '#ffffff';
  context.fill();
  context.strokeStyle = 'rgba(15, 23, 42, 0.88)';
  context.lineWidth = 10;
  context.stroke();
  return { canvas, hotspot: { x: 56, y: 56 } };
}

function toCursorAsset({ canvas, hotspot }: DrawnCursor): CursorAsset {
  const fraction = (part: number, whole: number) => Math.min(1, Math.max(0, part / whole));
  return {
    image: canvas,
    aspectRatio: canvas.width / canvas.height,
    anchorX: fraction(hotspot.x, canvas.width),
    anchorY: fraction(hotspot.y, canvas.height),
  };
}

/**
 * A shape that a style doesn't have is shown by the style's arrow. A style that is unknown or has no
 * pictures looks like the default one, whose arrow `preloadCursorAssets` makes sure of.
 */
export function getCursorAsset(style: string, type: CursorType): CursorAsset {
  for (const name of [style, DEFAULT_CURSOR_STYLE]) {
    const pack = packs.get(name);
    const asset = pack?.[type] ?? pack?.arrow;
    if (asset) return asset;
  }
  throw new Error('Cursors are drawn before their pictures are loaded');
}
