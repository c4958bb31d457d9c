import type { LiveTranscriber } from './types';

/** Who writes down what is said in the running recording; taken out when the recording ends. */
export const pendingLiveTranscriber: { current: LiveTranscriber | null } = { current: null };
