import type { CursorType } from '../../../bridge/records/recording';

interface CursorPackImage {
  url: string;
  /** The hotspot of the image, as fractions of its width and height. */
  fallbackAnchor: { x: number; y: number };
  /** Keeps the transparent margins, which hold the cursors of a pack at one scale. */
  preserveCanvas?: boolean;
}

export type ImageCursorPack = 'macos' | 'tahoe' | 'windows11';

/** The hotspot stands in the file name, in percent, so that it can't part from its image. */
function packImage(pack: ImageCursorPack, name: string): CursorPackImage {
  const [, x, y] = /__(\d+)-(\d+)$/.exec(name)!;
  return {
    url: `/cursors/${pack}/${name}.svg`,
    fallbackAnchor: { x: Number(x) / 100, y: Number(y) / 100 },
    preserveCanvas: true,
  };
}

export const cursorPackImages: Record<
  ImageCursorPack,
  Partial<Record<CursorType, CursorPackImage>>
> = {
  tahoe: {
    arrow: packImage('tahoe', 'pointer-1__13-6'),
    text: packImage('tahoe', 'ibeamstroke-1__50-50'),
    pointer: packImage('tahoe', 'pointinghand-1__40-10'),
    crosshair: packImage('tahoe', 'crosshair-1__50-50'),
    'open-hand': packImage('tahoe', 'openhand-1__55-57'),
    'closed-hand': packImage('tahoe', 'closedhand-1__50-46'),
    'resize-ew': packImage('tahoe', 'resizeeastwest-1__50-50'),
    'resize-ns': packImage('tahoe', 'resizenorthsouth-1__50-50'),
    'not-allowed': packImage('tahoe', 'notallowed-1__8-6'),
  },
  macos: {
    arrow: packImage('macos', 'pointer-1__34-24'),
    text: packImage('macos', 'ibeamstroke-1__50-50'),
    pointer: packImage('macos', 'pointinghand-1__39-26'),
    crosshair: packImage('macos', 'crosshair-1__50-50'),
    'open-hand': packImage('macos', 'openhand-1__50-50'),
    'closed-hand': packImage('macos', 'closedhand-1__50-50'),
    'resize-ew': packImage('macos', 'resizeeastwest-1__50-50'),
    'resize-ns': packImage('macos', 'resizenorthsouth-1__50-50'),
    'not-allowed': packImage('macos', 'notallowed-1__34-24'),
  },
  windows11: {
    arrow: packImage('windows11', 'arrow__34-24'),
    text: packImage('windows11', 'ibeam__50-50'),
    pointer: packImage('windows11', 'hand__39-26'),
    crosshair: packImage('windows11', 'cross__50-50'),
    'open-hand': packImage('windows11', 'openhand__50-50'),
    'closed-hand': packImage('windows11', 'grab__50-50'),
    'resize-ew': packImage('windows11', 'sizewe__50-50'),
    'resize-ns': packImage('windows11', 'sizens__50-50'),
    'not-allowed': packImage('windows11', 'no__50-50'),
  },
};

/** The one arrow of the "figma" style, which clicks at this pixel of its own. */
export const labelArrowImage = { url: '/cursors/figma-arrow.svg', hotspot: { x: 40, y: 22 } };
