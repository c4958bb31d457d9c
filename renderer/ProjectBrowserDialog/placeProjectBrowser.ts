export interface PanelPlace {
  top: number;
  left: number;
  maxHeight: number;
}

export type PanelDirection = 'auto' | 'up' | 'down';

const EDGE = 12;
const GAP = 8;
const MAX_WIDTH = 280;
/** Three rows with their names. */
const MAX_HEIGHT = 400;
/** Better over its anchor than too small to use. */
const MIN_ROOM = 120;

/** Where the panel stands in the window: at its anchor, or else in the upper right corner. */
export function placeProjectBrowser({
  view,
  anchor,
  panelHeight,
  direction = 'auto',
}: {
  view: { width: number; height: number };
  anchor: { top: number; bottom: number; right: number } | null;
  /** 0 until the panel has been drawn. */
  panelHeight: number;
  direction?: PanelDirection;
}): PanelPlace {
  const width = Math.min(MAX_WIDTH, view.width - 2 * EDGE);
  const cap = Math.min(MAX_HEIGHT, view.height - 2 * EDGE);
  const keepInside = (top: number, left: number, maxHeight: number): PanelPlace => ({
    top: Math.max(EDGE, top),
    left: Math.max(EDGE, Math.min(left, view.width - width - EDGE)),
    maxHeight,
  });
  if (!anchor) {
    const height = Math.min(panelHeight || cap, cap);
    return keepInside(Math.min(56, view.height - height - EDGE), view.width - width - 16, cap);
  }

  const above = Math.max(MIN_ROOM, anchor.top - EDGE - GAP);
  const below = Math.max(MIN_ROOM, view.height - anchor.bottom - EDGE - GAP);
  const isUp = direction === 'auto' ? above > below : direction === 'up';
  const maxHeight = Math.min(cap, isUp ? above : below);
  const height = Math.min(panelHeight || cap, maxHeight);
  const top = isUp
    ? anchor.top - height - GAP
    : Math.min(anchor.bottom + GAP, Math.max(EDGE, view.height - height - EDGE));
  return keepInside(top, anchor.right - width, maxHeight);
}
