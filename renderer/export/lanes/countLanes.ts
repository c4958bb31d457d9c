/** How many lanes use the processor well, and leave some of it to the rest of the machine. */
export function countLanes(hardwareConcurrency: number): number {
  return Math.max(1, Math.floor(hardwareConcurrency / 2));
}
