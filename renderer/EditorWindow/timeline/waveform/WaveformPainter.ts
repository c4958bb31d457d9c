import { drawWaveforms, type Waveform } from './drawWaveform';

/** The peaks of hours are many, and never change in place. */
const isShallowEqual = (a: Waveform, b: Waveform) =>
  (Object.keys(a) as (keyof Waveform)[]).every((field) => a[field] === b[field]);

/** Draws waveforms in the canvas's text colour, once a frame at most. */
export class WaveformPainter {
  private waveforms: readonly Waveform[] = [];
  private size = { width: 0, height: 0 };
  private frame = 0;
  /** Reading it makes the browser lay the page out, so it is kept. Both themes have the same. */
  private colour: string | null = null;
  private readonly sizeWatcher = new ResizeObserver(([entry]) => {
    this.size = entry!.contentRect;
    this.request();
  });

  constructor(private readonly canvas: HTMLCanvasElement) {
    this.sizeWatcher.observe(canvas);
  }

  show(waveforms: readonly Waveform[]): void {
    // A block that only moves along keeps its picture.
    const isSame =
      waveforms.length === this.waveforms.length &&
      waveforms.every((waveform, index) => isShallowEqual(waveform, this.waveforms[index]!));
    if (isSame) return;
    this.waveforms = waveforms;
    this.request();
  }

  stop(): void {
    this.sizeWatcher.disconnect();
    cancelAnimationFrame(this.frame);
  }

  private request(): void {
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      this.colour ??= getComputedStyle(this.canvas).color;
      drawWaveforms(this.canvas, this.size, this.colour, this.waveforms);
    });
  }
}
