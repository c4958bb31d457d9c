import type { PictureRun } from '../../../bridge/records/staticLayoutExport';

/** Containers round their times, to a millisecond at worst. */
const roundingMs = 0.4;

/** FFmpeg's expressions know no exponents. */
const decimal = (value: number) => String(Number(value.toFixed(6)));

/**
 * An expression for FFmpeg's "setpts" that gives each picture the time at which the film shows it,
 * counted from frame `start`. What comes earlier goes there, too, and is replaced at once; what comes
 * after the film goes to its end. The runs are halved again and again, since FFmpeg can't read long sums.
 */
export function buildPictureMap(
  runs: readonly PictureRun[],
  { frameRate, start, end }: { frameRate: number; start: number; end: number },
): string {
  const place = ({ originMs, stepMs, firstFrame }: PictureRun) =>
    `max(${firstFrame},ceil((T-${decimal(originMs / 1000)})*${decimal(1000 / stepMs)}))`;
  const isBefore = ({ lastMs }: PictureRun) => `lt(T,${decimal((lastMs + roundingMs) / 1000)})`;

  function choose(some: readonly PictureRun[]): string {
    if (some.length === 1) return place(some[0]!);
    const half = some.length >> 1;
    const condition = isBefore(some[half - 1]!);
    return `if(${condition},${choose(some.slice(0, half))},${choose(some.slice(half))})`;
  }

  const frame = `if(${isBefore(runs.at(-1)!)},${choose(runs)},${end})`;
  return `max(0,${frame}-${start})/${decimal(frameRate)}/TB`;
}
