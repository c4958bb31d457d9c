import type { CursorType } from './recording';

/** The system's own picture of a cursor. */
export interface SystemCursorAsset {
  dataUrl: string;
  hotspotX: number;
  hotspotY: number;
  width: number;
  height: number;
}

export interface SystemCursorAssetsReply {
  success: boolean;
  cursors: Partial<Record<CursorType, SystemCursorAsset>>;
  error?: string;
}

/** One cell of the picture that holds every cursor type. */
export interface CursorAtlasEntry {
  cursorType: CursorType;
  index: number;
  x: number;
  y: number;
  width: number;
  height: number;
  /** The hot spot, as fractions of the cell. */
  anchorX: number;
  anchorY: number;
  aspectRatio: number;
}
