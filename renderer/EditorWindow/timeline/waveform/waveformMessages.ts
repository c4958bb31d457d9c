import type { WaveformPeaks } from './WaveformPeaks';

export interface WaveformWorkerRequest {
  requestId: number;
  url: string;
  /** The fewest that are wanted; a long sound gets more. */
  peakCount: number;
}

/** Tells from where on the sound of a request is seen. */
export interface WaveformLook {
  requestId: number;
  seenMs: number;
}

export type WaveformWorkerResponse = { requestId: number } & (
  | ({
      /** While it is "reading" more will follow; the sound is told as far as it is known. */
      status: 'reading' | 'done';
    } & WaveformPeaks)
  | { status: 'failed'; error: string }
);
