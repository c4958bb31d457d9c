import type { ImageCursorPack } from './cursorPackImages';

export interface CursorStyleLook {
  /** The images of a pack, or one that is drawn for all shapes. */
  images: ImageCursorPack | 'dot' | 'label';
  isInverted?: boolean;
  hasShadow?: boolean;
  /** Packs whose images have wide margins are drawn larger, so that all cursors look equally big. */
  scale?: number;
  /** The size of the style's arrow in the list of styles, in pixels, for the same reason. */
  previewSize?: number;
}

/** In the order in which they are offered. */
export const CURSOR_STYLES = {
  macos: { images: 'macos', scale: 1.71678367064372, previewSize: 60 },
  tahoe: { images: 'tahoe', previewSize: 27 },
  'tahoe-inverted': { images: 'tahoe', isInverted: true, previewSize: 27 },
  windows11: { images: 'windows11', scale: 32 / 19.0625, previewSize: 58 },
  dot: { images: 'dot' },
  figma: { images: 'label', hasShadow: false, previewSize: 34 },
} as const satisfies Record<string, CursorStyleLook>;

type CursorStyle = keyof typeof CURSOR_STYLES;

export const cursorStyles = Object.keys(CURSOR_STYLES) as CursorStyle[];

/** Projects may name styles that this version doesn't know. */
export function getCursorStyleLook(style: string): Partial<CursorStyleLook> {
  return Object.hasOwn(CURSOR_STYLES, style) ? CURSOR_STYLES[style as CursorStyle] : {};
}
