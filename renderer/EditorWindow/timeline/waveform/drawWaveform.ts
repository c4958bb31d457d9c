import type { WaveformPeaks } from './WaveformPeaks';

/** A stretch of sound and where it is drawn. */
export interface Waveform {
  peaks: WaveformPeaks;
  /** The sound's own milliseconds at the left edge, and for each pixel. */
  startMs: number;
  msPerPx: number;
  left: number;
  width: number;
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

/** How loud it is at a pixel from its left edge, 0 to 1; 0 beyond the ends of the sound. */
export function readWaveform(waveform: Waveform, px: number): number {
  const { startMs, msPerPx, gain, normalize } = waveform;
  const { peaks, durationMs } = waveform.peaks;
  const timeMs = startMs + px * msPerPx;
  if (peaks.length === 0 || !(timeMs >= 0 && timeMs <= durationMs)) return 0;
  const perMs = (peaks.length - 1) / durationMs;
  const level = readLevel(peaks, timeMs * perMs, (timeMs + msPerPx) * perMs);
  return Math.min(1, gain * (normalize ? Math.sqrt(level) : level));
}

/** As much of the height as the loudest moment takes. */
const FULL_HEIGHT = 0.85;
/** Those of a block: there is a gap to the next one. */
const CORNER_PX = 8;
const EDGE_PX = 1;

export function drawWaveforms(
  canvas: HTMLCanvasElement,
  /** As it is displayed. */
  size: { width: number; height: number },
  colour: string,
  waveforms: readonly Waveform[],
): void {
  const ratio = window.devicePixelRatio || 1;
  canvas.width = Math.round(size.width * ratio);
  canvas.height = Math.round(size.height * ratio);
  const context = canvas.getContext('2d')!;
  context.fillStyle = colour;
  context.scale(ratio, ratio);
  const middle = size.height / 2;
  const column = 1 / ratio;
  for (const waveform of waveforms) {
    const { left, width } = waveform;
    context.save();
    context.beginPath();
    context.roundRect(left + EDGE_PX, 0, width - 2 * EDGE_PX, size.height, CORNER_PX);
    context.clip();
    // A clip that is held over another one covers it.
    context.clearRect(left, 0, width, size.height);
    context.beginPath();
    for (let px = Math.max(0, -left); px < width && left + px < size.width; px += column) {
      const level = readWaveform(waveform, px);
      if (level === 0) continue;
      const reach = Math.max(column / 2, level * middle * FULL_HEIGHT);
      context.rect(left + px, middle - reach, column, 2 * reach);
    }
    context.fill();
    context.restore();
  }
}
