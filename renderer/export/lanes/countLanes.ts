/** Each needs about 250 MB. */
const MOST_LANES = 4;

/**
 * How many lanes draw without slowing down the rest of the machine. Each keeps about two processors busy:
 * one draws, another one encodes. `gigabytes` is the machine's memory, as far as browsers tell it.
 */
export function countLanes(hardwareConcurrency: number, gigabytes = 8): number {
  const forProcessors = Math.floor((hardwareConcurrency - 2) / 2);
  const forMemory = Math.floor(gigabytes / 2);
  return Math.max(1, Math.min(MOST_LANES, forProcessors, forMemory));
}
