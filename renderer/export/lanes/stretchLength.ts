/**
 * What is encoded waits in memory until the stretches before it are done, and the browser's encoder needs
 * the most of it. x264 starts anew for each stretch, which takes as long as twenty frames.
 */
export const LONGEST_SECONDS = { browser: 10, x264: 20 };
const SHORTEST_SECONDS = 1.5;

/**
 * In frames. Each stretch begins with decoding what lies between a key frame and its first picture, so
 * that there should be few; they only become shorter towards the end.
 */
export function chooseStretchLength(
  left: number,
  laneCount: number,
  frameRate: number,
  longestSeconds: number,
): number {
  const share = left / laneCount;
  return Math.min(longestSeconds * frameRate, Math.max(SHORTEST_SECONDS * frameRate, share));
}

/** Whether another stretch begins: best with a key picture, where nothing is decoded twice. */
export function isStretchOver({
  length,
  wanted,
  left,
  isKeyPicture,
}: {
  /** Of the stretch so far. */
  length: number;
  wanted: number;
  /** Frames of the film. */
  left: number;
  isKeyPicture: boolean;
}): boolean {
  return length >= (isKeyPicture ? 0.55 : 1.25) * wanted && left > wanted / 4;
}
