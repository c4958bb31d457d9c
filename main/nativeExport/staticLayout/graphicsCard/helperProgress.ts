/*
 * Reads what a running program reports and judges whether it is still getting on. Lines marked
 * with PROGRESS carry a JSON object, which is parsed into a progress record with its numbers
 * brought into range. The step detector compares such records with each other, and the stall limit
 * says how long a pause between steps may last.
 */
import type {
  HelperCounter,
  NativeStaticLayoutProgress,
} from '../../../../bridge/records/staticLayoutExport';
import { isJsonObject } from '../../../ground/jsonFileStore';

/** One progress line of a program for graphics cards. */
export type GpuHelperProgress = Pick<
  NativeStaticLayoutProgress,
  'currentFrame' | 'totalFrames' | 'percentage' | 'stage' | HelperCounter
>;

const isCounter = (name: string): name is HelperCounter =>
  /^(averageFps|instantFps|interval[A-Z]\w*)$/.test(name);

function readCounters(report: Record<string, unknown>): Partial<Record<HelperCounter, number>> {
  // Counters that are negative or not numbers are left out one by one, so a bad one doesn't spoil
  // the whole report.
  const counters = Object.entries(report)
    .filter(([name]) => isCounter(name))
    .map(([name, value]) => [name, Number(value)] as const)
    .filter(([, value]) => Number.isFinite(value) && value >= 0);
  return Object.fromEntries(counters);
}

export const isProgressLine = (line: string) => line.trim().startsWith('PROGRESS ');

export function parseHelperProgressLine(line: string): GpuHelperProgress | null {
  if (!isProgressLine(line)) return null;
  try {
    const report: unknown = JSON.parse(line.trim().slice('PROGRESS '.length));
    if (!isJsonObject(report)) return null;
    const [frame, total, percentage] = [
      Number(report.currentFrame),
      Number(report.totalFrames),
      Number(report.percentage),
    ] as const;
    // A missing field has become NaN by now, so a report without all three numbers is ignored. A
    // frame of 12.7 of 300 at 104 percent passes and gives 12, 300 and 100.
    if (![frame, total, percentage].every(Number.isFinite) || total <= 0) return null;
    const { stage } = report;
    return {
      currentFrame: Math.max(0, Math.floor(frame)),
      totalFrames: Math.max(1, Math.floor(total)),
      percentage: Math.min(100, Math.max(0, percentage)),
      ...((stage === 'preparing' || stage === 'finalizing') && { stage }),
      ...readCounters(report),
    };
  } catch {
    return null;
  }
}

/** Tells whether a program has got on since the latest step; one that only repeats itself hangs. */
export function createStepDetector(): (progress: GpuHelperProgress) => boolean {
  let last: Pick<GpuHelperProgress, 'currentFrame' | 'percentage' | 'stage'> = {
    currentFrame: -1,
    percentage: -1,
  };
  return (progress) => {
    // Compared with the latest step, not the latest report, so slow progress adds up: after a step
    // at 10 percent, 10.06 is none, but 10.12 is one.
    const isStep =
      progress.currentFrame > last.currentFrame ||
      progress.percentage > last.percentage + 0.1 ||
      (progress.stage === 'finalizing' && last.stage !== 'finalizing');
    if (isStep) last = progress;
    return isStep;
  };
}

const shortestStallMs = 10_000;
const usualStallMs = 120_000;

/** How long a program may stand still; null for as long as it likes. */
export function readStallLimit(setting = ''): number | null {
  if (/^(0|off)$/i.test(setting.trim())) return null;
  const limitMs = Math.round(Number(setting));
  // A setting of 5000 is raised to 10000; one that is missing, negative or not a number gives
  // 120000.
  return limitMs > 0 ? Math.max(shortestStallMs, limitMs) : usualStallMs;
}
