import type { Rect } from '../../index';

/** What a capture connection gets to see of the real display. */
export interface CaptureView {
  /** A monitor by its place in physical pixels, or a window by its X id. */
  target: { kind: 'monitor'; bounds: Rect } | { kind: 'window'; id: number };
  showsPointer: boolean;
}

/** What proves to the X server that a client may connect. */
export interface DisplayCookie {
  name: string;
  data: string;
}
