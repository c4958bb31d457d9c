import type { TimelineSpan } from '../../editing/regionEdits';
import type { WaveformPeaks } from './WaveformPeaks';

export interface WaveformLook {
  peaks: WaveformPeaks;
  segment: TimelineSpan;
  gain: number;
  normalize: boolean;
}

/** The loudest moment between two places in the list; between two peaks, a value in between. */
function readLevel(peaks: Float32Array, from: number, to: number): number {
  const first = Math.floor(from);
  if (to - from <= 1) {
    const [a, b] = [peaks[first]!, peaks[Math.min(first + 1, peaks.length - 1)]!];
    return a + (b - a) * (from - first);
  }
  let level = 0;
  for (let i = first; i < to && i < peaks.length; i++) level = Math.max(level, peaks[i]!);
  return level;
}

/** The height of each column, 0 to 1; 0 beyond the ends of the sound. */
export function computeWaveform(
  { peaks: { peaks, durationMs }, segment, gain, normalize }: WaveformLook,
  columns: number,
): Float32Array {
  const levels = new Float32Array(columns);
  const perMs = (peaks.length - 1) / durationMs;
  const step = (segment.end - segment.start) / columns;
  if (!(durationMs > 0 && step > 0)) return levels;
  for (let x = 0; x < columns; x++) {
    const timeMs = segment.start + x * step;
    if (timeMs < 0 || timeMs > durationMs) continue;
    const level = readLevel(peaks, timeMs * perMs, (timeMs + step) * perMs);
    levels[x] = Math.min(1, gain * (normalize ? Math.sqrt(level) : level));
  }
  return levels;
}

/** As much of the height as the loudest moment takes. */
const FULL_HEIGHT = 0.85;

export function drawWaveform(canvas: HTMLCanvasElement, look: WaveformLook): void {
  const ratio = window.devicePixelRatio || 1;
  const width = Math.round(canvas.clientWidth * ratio);
  const height = Math.round(canvas.clientHeight * ratio);
  if (width === 0 || height === 0) return;
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d')!;
  const middle = height / 2;
  context.beginPath();
  computeWaveform(look, width).forEach((level, x) => {
    if (level === 0) return;
    const reach = Math.max(0.5, level * middle * FULL_HEIGHT);
    context.rect(x, middle - reach, 1, 2 * reach);
  });
  context.fillStyle = getComputedStyle(canvas).color;
  context.fill();
}
