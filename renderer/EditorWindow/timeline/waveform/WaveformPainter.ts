import { isDeepEqual } from '../../document/isDeepEqual';
import { drawWaveforms, type Waveform } from './drawWaveform';

/** Draws waveforms in the canvas's text colour, once a frame at most. */
export class WaveformPainter {
  private waveforms: readonly Waveform[] = [];
  private size = { width: 0, height: 0 };
  private frame = 0;
  /** Reading it makes the browser lay the page out, so it is kept. */
  private colour: string | null = null;
  private readonly sizeWatcher = new ResizeObserver(([entry]) => {
    this.size = entry!.contentRect;
    this.request();
  });

  constructor(private readonly canvas: HTMLCanvasElement) {
    this.sizeWatcher.observe(canvas);
    canvas.addEventListener('transitionend', this.followTheme);
  }

  show(waveforms: readonly Waveform[]): void {
    // A block that only moves along keeps its picture.
    if (isDeepEqual(waveforms, this.waveforms)) return;
    this.waveforms = waveforms;
    this.request();
  }

  stop(): void {
    this.sizeWatcher.disconnect();
    this.canvas.removeEventListener('transitionend', this.followTheme);
    cancelAnimationFrame(this.frame);
  }

  private readonly followTheme = () => {
    this.colour = null;
    this.request();
  };

  private request(): void {
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      this.colour ??= getComputedStyle(this.canvas).color;
      drawWaveforms(this.canvas, this.size, this.colour, this.waveforms);
    });
  }
}
