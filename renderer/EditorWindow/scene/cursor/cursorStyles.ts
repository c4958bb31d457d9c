import type { CursorType } from '../../../../bridge/records/recording';

/** The order of the cursor atlas. */
export const cursorTypes = [
  'arrow',
  'text',
  'pointer',
  'crosshair',
  'open-hand',
  'closed-hand',
  'resize-ew',
  'resize-ns',
  'not-allowed',
] as const satisfies CursorType[];

export type ImageCursorStyle = 'macos' | 'tahoe' | 'tahoe-inverted' | 'windows11';
export type DrawnCursorStyle = 'dot' | 'figma';

/** Packs whose images have wide margins are drawn larger, so that all cursors look equally big. */
const cursorStyleScales: Readonly<Record<string, number>> = {
  macos: 1.71678367064372,
  windows11: 32 / 19.0625,
};

export function cursorStyleScale(style: string): number {
  return cursorStyleScales[style] ?? 1;
}

export function isImageCursorStyle(style: string): style is ImageCursorStyle {
  return ['macos', 'tahoe', 'tahoe-inverted', 'windows11'].includes(style);
}

export function isDrawnCursorStyle(style: string): style is DrawnCursorStyle {
  return style === 'dot' || style === 'figma';
}
