import { useEffect, useState } from 'react';
import { findBridge } from '../../../bridge/page';
import type { RecordingPreferences } from '../../../bridge/records/settings';
import type { RecordingController } from './types';

const ignoreFailure = () => {};

/** The stored recording choices. Capturing isn't part of it yet: nothing starts. */
export function useRecordingController(): RecordingController {
  const [preferences, setPreferences] = useState<RecordingPreferences>({
    microphoneEnabled: false,
    systemAudioEnabled: false,
    webcamEnabled: false,
  });
  const [countdownDelay, setCountdownDelay] = useState(3);

  useEffect(() => {
    const bridge = findBridge();
    bridge.getRecordingPreferences?.().then((reply) => {
      if (reply.success) setPreferences(reply);
    }, ignoreFailure);
    bridge.getCountdownDelay?.().then((reply) => {
      if (reply.success) setCountdownDelay(reply.delay);
    }, ignoreFailure);
  }, []);

  const change = (patch: Partial<RecordingPreferences>) => {
    setPreferences((current) => ({ ...current, ...patch }));
    findBridge().setRecordingPreferences?.(patch).catch(ignoreFailure);
  };

  return {
    recording: false,
    paused: false,
    finalizing: false,
    countdownActive: false,
    webcamPreviewSuspended: false,
    isMacOS: false,
    microphoneEnabled: preferences.microphoneEnabled,
    systemAudioEnabled: preferences.systemAudioEnabled,
    webcamEnabled: preferences.webcamEnabled,
    microphoneDeviceId: preferences.microphoneDeviceId || undefined,
    webcamDeviceId: preferences.webcamDeviceId || undefined,
    countdownDelay,
    toggleRecording() {},
    pauseRecording() {},
    resumeRecording() {},
    cancelRecording() {},
    preparePermissions: async () => true,
    setMicrophoneEnabled: (microphoneEnabled) => change({ microphoneEnabled }),
    setSystemAudioEnabled: (systemAudioEnabled) => change({ systemAudioEnabled }),
    setWebcamEnabled: (webcamEnabled) => change({ webcamEnabled }),
    setMicrophoneDeviceId: (microphoneDeviceId) => change({ microphoneDeviceId }),
    setWebcamDeviceId: (webcamDeviceId) => change({ webcamDeviceId }),
    setCountdownDelay(seconds) {
      setCountdownDelay(seconds);
      findBridge().setCountdownDelay?.(seconds).catch(ignoreFailure);
    },
  };
}
