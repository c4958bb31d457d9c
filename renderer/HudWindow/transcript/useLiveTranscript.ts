import { useEffect, useRef, useState } from 'react';
import { findBridge } from '../../../bridge/page';
import type { RecordingPreferences } from '../../../bridge/records/settings';
import { pendingLiveTranscriber } from '../recording/pendingLiveTranscriber';
import { createLiveTranscriber } from './createLiveTranscriber';

/** The recording takes the transcriber over to have its text, unless it has got another one. */
const UNCLAIMED_AFTER_MS = 60_000;

/** What a signed-in user says while recording; empty when nothing is written down. */
export function useLiveTranscript(
  isRecording: boolean,
  isPaused: boolean,
  { microphoneEnabled, microphoneDeviceId }: RecordingPreferences,
): string {
  const [text, setText] = useState('');
  const current = useRef<ReturnType<typeof createLiveTranscriber>>(null);
  useEffect(() => {
    const getAccount = findBridge().quillary?.getAccount;
    if (!isRecording || !microphoneEnabled || !getAccount) return undefined;
    const transcriber = createLiveTranscriber();
    current.current = transcriber;
    let hasEnded = false;
    let stopListening = () => {};
    getAccount()
      .then(({ signedIn }) => {
        if (!signedIn || hasEnded) return undefined;
        pendingLiveTranscriber.current = transcriber;
        stopListening = transcriber.onUpdate(setText);
        return transcriber.start(microphoneDeviceId);
      })
      // The recording itself works without the transcript.
      .catch((error) => console.warn('Nothing is written down while recording:', error));
    return () => {
      hasEnded = true;
      stopListening();
      setText('');
      setTimeout(() => {
        if (pendingLiveTranscriber.current === transcriber) pendingLiveTranscriber.current = null;
        // A recording that has taken it over has stopped it by now; a second stop changes nothing.
        void transcriber.stop();
      }, UNCLAIMED_AFTER_MS);
    };
  }, [isRecording, microphoneEnabled, microphoneDeviceId]);
  useEffect(() => {
    // What is said during a pause is meant for nobody.
    if (isPaused) current.current?.pause();
    else current.current?.resume();
  }, [isPaused]);
  return text;
}
