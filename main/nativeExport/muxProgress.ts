export interface MuxProgress {
  /** 0 to 1, never less than before. */
  ratio: number;
  processedSec: number;
  totalSec: number;
}

const smallestStep = 0.0025;

function readClock(text: string): number {
  const [, hours, minutes, seconds] = text.match(/^(\d+):(\d+):([\d.]+)$/) ?? [];
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
}

/** Seconds of output that a line of FFmpeg's "-progress" report tells of; NaN for other lines. */
function readProcessedSec(line: string): number {
  const separator = line.indexOf('=');
  const key = line.slice(0, separator).trim();
  const value = line.slice(separator + 1).trim();
  if (key === 'out_time') return readClock(value);
  // Both are microseconds, whatever the second one is called.
  const isMicroseconds = key === 'out_time_us' || key === 'out_time_ms';
  return isMicroseconds && value !== '' ? Number(value) / 1e6 : Number.NaN;
}

/** Takes FFmpeg's report as it comes, and tells of every step that can be seen. */
export function createMuxProgressParser(
  totalSec: number,
  onProgress: (progress: MuxProgress) => void,
): (text: string) => void {
  let unfinishedLine = '';
  let reported = 0;
  return (text) => {
    const lines = (unfinishedLine + text).split(/\r?\n/);
    unfinishedLine = lines.pop()!;
    for (const processedSec of lines.map(readProcessedSec)) {
      const ratio = Math.min(1, processedSec / totalSec);
      if (!(ratio >= reported + smallestStep || (ratio === 1 && reported < 1))) continue;
      reported = ratio;
      onProgress({ ratio, processedSec, totalSec });
    }
  };
}
