import { audioVersionCacheKey } from '../../scene/audio/audioVersions';
import type { WaveformPeaks } from './WaveformPeaks';
import type { WaveformWorkerRequest, WaveformWorkerResponse } from './waveformMessages';

const MOST_FILES = 24;
const PEAK_COUNT = 2048;

function createWaveformWorker(): Worker {
  return new Worker(new URL('./waveform.worker.ts', import.meta.url), {
    type: 'module',
    name: 'waveforms',
  });
}

/** Reads each sound file once, in a worker, however many blocks show it. */
export class WaveformPeakGenerator {
  private worker: Worker | null = null;
  private lastRequestId = 0;
  private readonly waiting = new Map<
    number,
    { resolve(peaks: WaveformPeaks): void; reject(error: Error): void }
  >();
  /** By URL, from the least to the most recently used one. */
  private readonly files = new Map<string, { key: string; peaks: Promise<WaveformPeaks> }>();

  constructor(private readonly createWorker = createWaveformWorker) {}

  /** A newer version of a file takes the place of the older one. */
  generate(url: string, version = 0): Promise<WaveformPeaks> {
    const key = audioVersionCacheKey(url, version);
    const known = this.files.get(url);
    const file = known?.key === key ? known : { key, peaks: this.request(url) };
    this.files.delete(url);
    this.files.set(url, file);
    if (this.files.size > MOST_FILES) this.files.delete(this.files.keys().next().value!);
    // What has failed may work the next time.
    file.peaks.catch(() => this.files.get(url) === file && this.files.delete(url));
    return file.peaks;
  }

  private request(url: string): Promise<WaveformPeaks> {
    const requestId = ++this.lastRequestId;
    this.worker ??= this.startWorker();
    const message: WaveformWorkerRequest = { requestId, url, peakCount: PEAK_COUNT };
    this.worker.postMessage(message);
    return new Promise((resolve, reject) => this.waiting.set(requestId, { resolve, reject }));
  }

  private startWorker(): Worker {
    const worker = this.createWorker();
    worker.onmessage = ({ data }: MessageEvent<WaveformWorkerResponse>) => {
      const request = this.waiting.get(data.requestId);
      this.waiting.delete(data.requestId);
      if ('error' in data) request?.reject(new Error(data.error));
      else request?.resolve({ peaks: data.peaks, durationMs: data.durationMs });
    };
    worker.onerror = (event) => {
      worker.terminate();
      this.worker = null;
      const lost = [...this.waiting.values()];
      this.waiting.clear();
      for (const request of lost) request.reject(new Error(event.message || 'Worker crashed'));
    };
    return worker;
  }
}

/** The one of the editor window. */
export const waveformPeakGenerator = new WaveformPeakGenerator();
