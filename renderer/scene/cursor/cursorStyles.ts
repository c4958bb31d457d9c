import type { CursorType } from '../../../bridge/records/recording';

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

export type DrawnCursorStyle = 'dot' | 'figma';

/** Packs whose images have wide margins are drawn larger, so that all cursors look equally big. */
const cursorStyleScales: Readonly<Record<string, number>> = {
  macos: 1.71678367064372,
  windows11: 32 / 19.0625,
};

export function cursorStyleScale(style: string): number {
  return cursorStyleScales[style] ?? 1;
}
