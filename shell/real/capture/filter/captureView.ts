/** What a capture connection gets to see of the real display. */
export interface CaptureView {
  target: CaptureTarget;
  showsPointer: boolean;
}

/** A monitor by the id of its display, or a window by its X id. */
export type CaptureTarget = { kind: 'monitor' | 'window'; id: number };
