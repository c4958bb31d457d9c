const MOST_LANES = 4;

/**
 * How many lanes draw without slowing down the rest of the machine. Each needs about 250 MB and keeps up to
 * four processors busy, since decoders and encoders have threads of their own: on eight, a third lane
 * gains nothing. `gigabytes` is the machine's memory, as far as browsers tell it.
 */
export function countLanes(hardwareConcurrency: number, gigabytes = 8): number {
  const forProcessors = Math.round(hardwareConcurrency / 4);
  const forMemory = Math.floor(gigabytes / 2);
  return Math.max(1, Math.min(MOST_LANES, forProcessors, forMemory));
}
