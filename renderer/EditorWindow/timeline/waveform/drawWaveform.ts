import { screenFineness } from '../../../ui/pageZoom';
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
/** The rounded corners of a block. */
const CORNER_PX = 8;
const EDGE_PX = 1;

/** How much a rounded corner leaves out of the height, so far from the edge. */
function cutByCorner(distance: number, radius: number): number {
  return distance < radius ? radius - Math.sqrt(radius ** 2 - (radius - distance) ** 2) : 0;
}

/**
 * There may be hundreds of them, drawn anew with every move of the pointer. Without a graphics card that
 * takes 130 ms with paths and clipping, and 2 ms with rectangles of whole pixels.
 */
export function drawWaveforms(
  canvas: HTMLCanvasElement,
  /** As it is displayed. */
  size: { width: number; height: number },
  colour: string,
  waveforms: readonly Waveform[],
): void {
  const ratio = screenFineness();
  const [width, height] = [Math.round(size.width * ratio), Math.round(size.height * ratio)];
  const context = canvas.getContext('2d')!;
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  else context.clearRect(0, 0, width, height);
  context.fillStyle = colour;
  const middle = height / 2;
  const radius = Math.min(CORNER_PX * ratio, middle);
  for (const waveform of waveforms) {
    const left = Math.round((waveform.left + EDGE_PX) * ratio);
    const right = Math.round((waveform.left + waveform.width - EDGE_PX) * ratio);
    const [from, to] = [Math.max(0, left), Math.min(width, right)];
    // A clip that is held over another one covers it.
    context.clearRect(from, 0, to - from, height);
    for (let x = from; x < to; x++) {
      const level = readWaveform(waveform, x / ratio - waveform.left);
      if (level === 0) continue;
      const room = middle - cutByCorner(Math.min(x - left, right - 1 - x) + 0.5, radius);
      const top = Math.round(middle - Math.min(room, level * middle * FULL_HEIGHT));
      context.fillRect(x, top, 1, Math.max(1, height - 2 * top));
    }
  }
}
