const MOST_LANES = 4;

/**
 * How many lanes draw without slowing down the rest of the machine. Each needs about 250 MB, and three keep
 * eight processors busy, since decoders and encoders have threads of their own. `gigabytes` is the
 * machine's memory, as far as browsers tell it.
 */
export function countLanes(hardwareConcurrency: number, gigabytes = 8): number {
  const forProcessors = Math.floor((3 / 8) * hardwareConcurrency);
  const forMemory = Math.floor(gigabytes / 2);
  return Math.max(1, Math.min(MOST_LANES, forProcessors, forMemory));
}
