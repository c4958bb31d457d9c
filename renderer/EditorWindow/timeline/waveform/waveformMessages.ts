import type { WaveformPeaks } from './WaveformPeaks';

export interface WaveformWorkerRequest {
  requestId: number;
  url: string;
  /** The fewest that are wanted; a long sound gets more. */
  peakCount: number;
}

export type WaveformWorkerResponse = { requestId: number } & (WaveformPeaks | { error: string });
