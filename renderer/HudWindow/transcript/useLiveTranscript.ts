import { useEffect, useState } from 'react';
import { findBridge } from '../../../bridge/page';
import { pendingLiveTranscriber } from '../recording/pendingLiveTranscriber';
import type { RecordingController } from '../recording/types';
import { createLiveTranscriber } from './createLiveTranscriber';

/** The recording takes the transcriber over to have its text, unless it has got another one. */
const UNCLAIMED_AFTER_MS = 60_000;

/** What a signed-in user says while recording; empty when nothing is written down. */
export function useLiveTranscript({
  recording,
  microphoneEnabled,
  microphoneDeviceId,
}: Pick<RecordingController, 'recording' | 'microphoneEnabled' | 'microphoneDeviceId'>): string {
  const [text, setText] = useState('');
  useEffect(() => {
    const getAccount = findBridge().quillary?.getAccount;
    if (!recording || !microphoneEnabled || !getAccount) return undefined;
    const transcriber = createLiveTranscriber();
    let hasEnded = false;
    let stopListening = () => {};
    getAccount()
      .then(({ signedIn }) => {
        if (!signedIn || hasEnded) return undefined;
        pendingLiveTranscriber.current = transcriber;
        stopListening = transcriber.onUpdate(setText);
        return transcriber.start(microphoneDeviceId);
      })
      // The recording doesn't need it.
      .catch((error) => console.warn('Nothing is written down while recording:', error));
    return () => {
      hasEnded = true;
      stopListening();
      setText('');
      setTimeout(() => {
        if (pendingLiveTranscriber.current === transcriber) pendingLiveTranscriber.current = null;
        // Another one may have taken its place. One that was claimed has stopped already.
        void transcriber.stop();
      }, UNCLAIMED_AFTER_MS);
    };
  }, [recording, microphoneEnabled, microphoneDeviceId]);
  return text;
}
