import { isJsonObject } from '../../../ground/jsonFileStore';

/** One progress line of a program for graphics cards. */
export interface GpuHelperProgress {
  currentFrame: number;
  totalFrames: number;
  /** 0 to 100. */
  percentage: number;
  isFinalizing: boolean;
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
    if (![frame, total, percentage].every(Number.isFinite) || total <= 0) return null;
    return {
      currentFrame: Math.max(0, Math.floor(frame)),
      totalFrames: Math.max(1, Math.floor(total)),
      percentage: Math.min(100, Math.max(0, percentage)),
      isFinalizing: report.stage === 'finalizing',
    };
  } catch {
    return null;
  }
}

/** Tells whether a program has got on since the latest step; one that only repeats itself hangs. */
export function createStepDetector(): (progress: GpuHelperProgress) => boolean {
  let last = { currentFrame: -1, percentage: -1, isFinalizing: false };
  return (progress) => {
    const isStep =
      progress.currentFrame > last.currentFrame ||
      progress.percentage > last.percentage + 0.1 ||
      (progress.isFinalizing && !last.isFinalizing);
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
  return limitMs > 0 ? Math.max(shortestStallMs, limitMs) : usualStallMs;
}
