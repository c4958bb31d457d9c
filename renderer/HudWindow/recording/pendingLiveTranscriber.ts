import type { LiveTranscript } from '../../../bridge/records/cloud';

/** Writes down what is said while a recording runs. */
export interface LiveTranscriber {
  /** Hears the whole text again after each result. */
  onUpdate(listener: (text: string) => void): () => void;
  start(microphoneDeviceId?: string): Promise<void>;
  /** Hears nothing until `resume`. */
  pause(): void;
  resume(): void;
  stop(): Promise<LiveTranscript>;
}

/** The transcriber of the running recording; taken out when the recording ends. */
export const pendingLiveTranscriber: { current: LiveTranscriber | null } = { current: null };
