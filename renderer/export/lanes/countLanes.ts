/** Each needs about 250 MB. */
const MOST_LANES = 4;

/**
 * How many lanes draw without slowing down the rest of the machine. Each keeps about two processors busy:
 * one draws, another one encodes.
 */
export function countLanes(hardwareConcurrency: number): number {
  return Math.min(MOST_LANES, Math.max(1, Math.floor((hardwareConcurrency - 2) / 2)));
}
