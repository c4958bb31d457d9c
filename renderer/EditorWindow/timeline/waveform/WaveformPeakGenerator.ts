import { audioVersionCacheKey } from '../../../scene/audio/audioVersions';
import type { WaveformPeaks } from './WaveformPeaks';
import type {
  WaveformLook,
  WaveformWorkerRequest,
  WaveformWorkerResponse,
} from './waveformMessages';

const MOST_FILES = 24;
const PEAK_COUNT = 2048;

function createWaveformWorker(): Worker {
  return new Worker(new URL('./waveform.worker.ts', import.meta.url), {
    type: 'module',
    name: 'waveforms',
  });
}

type ShowPeaks = (peaks: WaveformPeaks) => void;

/** A file that is read, or has been. */
interface SoundFile {
  key: string;
  requestId: number;
  /** As far as it is known. */
  peaks: WaveformPeaks | null;
  readonly viewers: Set<ShowPeaks>;
  done: Promise<WaveformPeaks>;
}

/** Reads each sound file once, in a worker, however many blocks show it. */
export class WaveformPeakGenerator {
  private worker: Worker | null = null;
  private lastRequestId = 0;
  private readonly waiting = new Map<
    number,
    { show: ShowPeaks; resolve: ShowPeaks; reject(error: Error): void }
  >();
  /** By URL, from the least to the most recently used one. */
  private readonly files = new Map<string, SoundFile>();

  constructor(private readonly createWorker = createWaveformWorker) {}

  /**
   * A newer version of a file takes the place of the older one. `show` gets the peaks as they come
   * in.
   */
  async generate(url: string, version = 0, show: ShowPeaks = () => {}): Promise<WaveformPeaks> {
    const key = audioVersionCacheKey(url, version);
    const known = this.files.get(url);
    const file = known?.key === key ? known : this.read(url, key);
    this.files.delete(url);
    this.files.set(url, file);
    if (this.files.size > MOST_FILES) this.files.delete(this.files.keys().next().value!);
    if (file.peaks) show(file.peaks);
    file.viewers.add(show);
    try {
      return await file.done;
    } catch (error) {
      // A failed file is forgotten, since reading it may work the next time.
      if (this.files.get(url) === file) this.files.delete(url);
      throw error;
    } finally {
      file.viewers.delete(show);
    }
  }

  /** The sound is seen from this moment on. While it is read, that part comes first. */
  look(peaks: WaveformPeaks, seenMs: number): void {
    const file = [...this.files.values()].find((each) => each.peaks === peaks);
    if (!file || !this.waiting.has(file.requestId)) return;
    const message: WaveformLook = { requestId: file.requestId, seenMs };
    this.worker?.postMessage(message);
  }

  private read(url: string, key: string): SoundFile {
    const viewers = new Set<ShowPeaks>();
    const requestId = ++this.lastRequestId;
    const file: SoundFile = {
      key,
      requestId,
      peaks: null,
      viewers,
      done: this.request(requestId, url, (peaks) => {
        file.peaks = peaks;
        for (const show of viewers) show(peaks);
      }),
    };
    return file;
  }

  private request(requestId: number, url: string, show: ShowPeaks): Promise<WaveformPeaks> {
    this.worker ??= this.startWorker();
    const message: WaveformWorkerRequest = { requestId, url, peakCount: PEAK_COUNT };
    this.worker.postMessage(message);
    return new Promise((resolve, reject) => this.waiting.set(requestId, { show, resolve, reject }));
  }

  private startWorker(): Worker {
    const worker = this.createWorker();
    worker.onmessage = ({ data }: MessageEvent<WaveformWorkerResponse>) => {
      const request = this.waiting.get(data.requestId);
      if (data.status !== 'reading') this.waiting.delete(data.requestId);
      if (data.status === 'failed') {
        request?.reject(new Error(data.error));
        return;
      }
      const peaks: WaveformPeaks = { peaks: data.peaks, durationMs: data.durationMs };
      request?.show(peaks);
      if (data.status === 'done') request?.resolve(peaks);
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
