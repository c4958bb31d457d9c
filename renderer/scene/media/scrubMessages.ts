/** What the page tells the worker that finds pictures while the playhead is dragged. */
export type ScrubRequest =
  | { kind: 'open'; url: string }
  /** Milliseconds of the video. */
  | { kind: 'look'; momentMs: number }
  /** The latest picture is on the screen, and there is time for the next one, in the same memory. */
  | { kind: 'shown'; pixels: Uint8ClampedArray<ArrayBuffer> }
  | { kind: 'rest' };

export type ScrubAnswer =
  | { kind: 'picture'; pixels: Uint8ClampedArray<ArrayBuffer>; width: number; height: number }
  | { kind: 'unable' };
