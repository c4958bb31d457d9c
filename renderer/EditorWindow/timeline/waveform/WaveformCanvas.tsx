import { useEffect, useRef } from 'react';
import type { TimelineSpan } from '../../editing/regionEdits';
import { drawWaveform } from './drawWaveform';
import type { WaveformPeaks } from './WaveformPeaks';

/** Zooming draws all waveforms anew with every turn of the wheel. */
const SHORTEST_PAUSE_MS = 33;

export interface WaveformCanvasProps {
  peaks: WaveformPeaks;
  /** The part of the sound that reaches over the width, in its own milliseconds. */
  segment: TimelineSpan;
  gain?: number;
  normalize?: boolean;
  className: string;
}

export function WaveformCanvas({
  peaks,
  segment: { start, end },
  gain = 1,
  normalize = false,
  className,
}: WaveformCanvasProps) {
  const canvasRef = useRef<HTMLCanvasElement>(null);
  const drawnAt = useRef(Number.NEGATIVE_INFINITY);

  useEffect(() => {
    const canvas = canvasRef.current!;
    let frame = 0;
    const draw = (now: number) => {
      if (now - drawnAt.current < SHORTEST_PAUSE_MS) {
        frame = requestAnimationFrame(draw);
        return;
      }
      drawnAt.current = now;
      drawWaveform(canvas, { peaks, segment: { start, end }, gain, normalize });
    };
    const request = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(draw);
    };
    const sizeWatcher = new ResizeObserver(request);
    sizeWatcher.observe(canvas);
    // The theme has changed, and the colour with it.
    canvas.addEventListener('transitionend', request);
    return () => {
      sizeWatcher.disconnect();
      canvas.removeEventListener('transitionend', request);
      cancelAnimationFrame(frame);
    };
  }, [peaks, start, end, gain, normalize]);

  return <canvas ref={canvasRef} className={`transition-colors ${className}`} />;
}
