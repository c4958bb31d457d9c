import { useEffect, useRef } from 'react';
import type { Waveform } from './drawWaveform';
import { WaveformPainter } from './WaveformPainter';

export function WaveformCanvas({
  waveforms,
  className,
}: {
  waveforms: readonly Waveform[];
  className: string;
}) {
  const canvasRef = useRef<HTMLCanvasElement>(null);
  const painterRef = useRef<WaveformPainter>(null);
  useEffect(() => {
    const painter = new WaveformPainter(canvasRef.current!);
    painterRef.current = painter;
    return () => painter.stop();
  }, []);
  useEffect(() => painterRef.current!.show(waveforms));
  return (
    <canvas
      ref={canvasRef}
      className={`pointer-events-none absolute text-(--kind)/45 ${className}`}
    />
  );
}
