/*
 * Describes three sets of cursor images as data and turns them into SVG text. Each entry pairs a
 * drawing and an ink with a hotspot and, where needed, a width and a scale of its own. drawCursor
 * moves the drawing's origin onto the hotspot, applies both scales and lets inkDrawing paint the
 * parts. renderIcons walks the packs and writes one file for each image. drawLabelArrow stands
 * apart, with a fixed arrow that takes nothing from the packs or inks.
 */
import {
  type CursorDrawing,
  type CursorInk,
  closedHand,
  crosshair,
  inkDrawing,
  notAllowed,
  openHand,
  pointingHand,
  resizeEastWest,
  resizeNorthSouth,
  tailedArrow,
  textBeam,
  withNotAllowedBadge,
} from './cursorShapes';

/** A cursor image: the drawing, and where on its canvas the clicking point lies, in percent. */
interface CursorImage {
  /**
   * Becomes the file name in a folder named after the pack, so two images of one pack with the
   * same name would overwrite each other.
   */
  name: string;
  /**
   * Horizontal share first, taken from the image's own width, then the vertical one, taken from
   * the pack's height. The names below end in the same two numbers, but neither is derived from
   * the other, so they have to be changed together.
   */
  hotspot: [number, number];
  drawing: CursorDrawing;
  ink: CursorInk;
  /**
   * Multiplied by the pack's scale, and 1 when left out. The pointing hand of tahoe comes out at
   * 0.9 × 1.02 = 0.918.
   */
  scale?: number;
  /** Canvas width in units; the height is the pack's. */
  width?: number;
}

interface CursorPack {
  /**
   * Every image of a pack has this height, and a cursor of size s is drawn s times the pack's
   * factor high. The factor is this height divided by the arrow's, so that arrows of all packs come
   * out equally large and their companions keep their size beside them.
   */
  canvasHeight: number;
  /** Brings the arrow to exactly the height that the factor expects. */
  scale: number;
  images: CursorImage[];
}

const dark: CursorInk = { fill: '#0d0d10', outline: '#ffffff', outlineWidth: 1.1 };
const light: CursorInk = { fill: '#ffffff', outline: '#111114', outlineWidth: 0.85 };
/**
 * Spreads `dark`, so a new colour there arrives here too; only the outline is narrower.
 */
const darkHairline: CursorInk = { ...dark, outlineWidth: 0.9 };

/**
 * The keys are also the names of the folders that the images are written to.
 */
export const cursorPacks: Record<'tahoe' | 'macos' | 'windows11', CursorPack> = {
  tahoe: {
    canvasHeight: 20,
    scale: 1.02,
    images: [
      { name: 'pointer-1__13-6', hotspot: [13, 6], drawing: tailedArrow(1), ink: dark, width: 14 },
      { name: 'ibeamstroke-1__50-50', hotspot: [50, 50], drawing: textBeam, ink: darkHairline },
      {
        name: 'pointinghand-1__40-10',
        hotspot: [40, 10],
        drawing: pointingHand,
        ink: dark,
        scale: 0.9,
      },
      { name: 'crosshair-1__50-50', hotspot: [50, 50], drawing: crosshair, ink: darkHairline },
      { name: 'openhand-1__55-57', hotspot: [55, 57], drawing: openHand, ink: dark, scale: 0.88 },
      {
        name: 'closedhand-1__50-46',
        hotspot: [50, 46],
        drawing: closedHand,
        ink: dark,
        scale: 0.94,
      },
      { name: 'resizeeastwest-1__50-50', hotspot: [50, 50], drawing: resizeEastWest, ink: dark },
      {
        name: 'resizenorthsouth-1__50-50',
        hotspot: [50, 50],
        drawing: resizeNorthSouth,
        ink: dark,
      },
      {
        name: 'notallowed-1__8-6',
        hotspot: [8, 6],
        width: 22,
        drawing: withNotAllowedBadge(tailedArrow(1)),
        ink: dark,
      },
    ],
  },
  macos: {
    canvasHeight: 32,
    scale: 18.64 / 19.06,
    images: [
      {
        name: 'pointer-1__34-24',
        hotspot: [34, 24],
        drawing: tailedArrow(0.25),
        ink: darkHairline,
      },
      { name: 'ibeamstroke-1__50-50', hotspot: [50, 50], drawing: textBeam, ink: darkHairline },
      { name: 'pointinghand-1__39-26', hotspot: [39, 26], drawing: pointingHand, ink: light },
      { name: 'crosshair-1__50-50', hotspot: [50, 50], drawing: crosshair, ink: darkHairline },
      { name: 'openhand-1__50-50', hotspot: [50, 50], drawing: openHand, ink: light },
      { name: 'closedhand-1__50-50', hotspot: [50, 50], drawing: closedHand, ink: light },
      {
        name: 'resizeeastwest-1__50-50',
        hotspot: [50, 50],
        drawing: resizeEastWest,
        ink: darkHairline,
      },
      {
        name: 'resizenorthsouth-1__50-50',
        hotspot: [50, 50],
        drawing: resizeNorthSouth,
        ink: darkHairline,
      },
      {
        name: 'notallowed-1__34-24',
        hotspot: [34, 24],
        drawing: withNotAllowedBadge(tailedArrow(0.25)),
        ink: darkHairline,
      },
    ],
  },
  windows11: {
    canvasHeight: 32,
    scale: 19.0625 / 18.94,
    images: [
      { name: 'arrow__34-24', hotspot: [34, 24], drawing: tailedArrow(0.12), ink: light },
      { name: 'ibeam__50-50', hotspot: [50, 50], drawing: textBeam, ink: light },
      { name: 'hand__39-26', hotspot: [39, 26], drawing: pointingHand, ink: light },
      { name: 'cross__50-50', hotspot: [50, 50], drawing: crosshair, ink: light },
      { name: 'openhand__50-50', hotspot: [50, 50], drawing: openHand, ink: light },
      { name: 'grab__50-50', hotspot: [50, 50], drawing: closedHand, ink: light },
      { name: 'sizewe__50-50', hotspot: [50, 50], drawing: resizeEastWest, ink: light },
      { name: 'sizens__50-50', hotspot: [50, 50], drawing: resizeNorthSouth, ink: light },
      { name: 'no__50-50', hotspot: [50, 50], drawing: notAllowed, ink: light },
    ],
  },
};

/**
 * Enlarges only the outer width and height, while the viewBox stays in units. A canvas 20 units
 * high becomes 640 pixels, one of 32 units 1024.
 */
const pixelsPerUnit = 32;

/**
 * Takes the pack without its images because only the height and the scale matter here; a whole
 * pack fits as well.
 */
export function drawCursor(image: CursorImage, pack: Omit<CursorPack, 'images'>): string {
  const { canvasHeight } = pack;
  // Without a width of its own the canvas is square. The tahoe arrow takes 14 units, but with the
  // badge 22, as the disc reaches 12.4 + 3.5 + 0.7 = 16.6 units to the right of the tip even
  // before its outline.
  const width = image.width ?? canvasHeight;
  // From percent to units: the tahoe arrow with 13 and 6 on a canvas of 14 × 20 lands at 1.82 and
  // 1.2.
  const [left, top] = [(image.hotspot[0] / 100) * width, (image.hotspot[1] / 100) * canvasHeight];
  // The translation stands before the scale, so the drawing is scaled around its own origin and
  // the clicking point stays on the hotspot at any scale. The other way round, the offset would be
  // scaled too.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width * pixelsPerUnit}" height="${canvasHeight * pixelsPerUnit}" viewBox="0 0 ${width} ${canvasHeight}">
  <g transform="translate(${left.toFixed(3)} ${top.toFixed(3)}) scale(${((image.scale ?? 1) * pack.scale).toFixed(4)})">
    ${inkDrawing(image.drawing, image.ink)}
  </g>
</svg>
`;
}

/** One arrow for every cursor type, clicking at 40 and 22 pixels from its corner. */
export const drawLabelArrow =
  () => `<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512" viewBox="0 0 512 512">
  <path d="M70 52L210 452L293 289L460 211Z" fill="#ffffff" stroke="#ffffff" stroke-width="82" stroke-linejoin="round"/>
  <path d="M70 52L210 452L293 289L460 211Z" fill="#4a5fe0" stroke="#4a5fe0" stroke-width="30" stroke-linejoin="round"/>
</svg>
`;
