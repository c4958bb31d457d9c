import type { BrowserMicrophoneProfile } from '../../../bridge/records/settings';

/** Everything that makes speech clearer is on, unless the profile says otherwise. */
export function microphoneConstraints(
  deviceId: string | undefined,
  profile: BrowserMicrophoneProfile,
): MediaStreamConstraints {
  const isUnless = (without: BrowserMicrophoneProfile) => profile !== without && profile !== 'raw';
  return {
    audio: {
      echoCancellation: isUnless('no-echo'),
      noiseSuppression: isUnless('no-noise-suppression'),
      autoGainControl: isUnless('no-agc'),
      channelCount: { ideal: 1 },
      sampleRate: { ideal: 48_000 },
      ...(deviceId && { deviceId: { exact: deviceId } }),
    },
    video: false,
  };
}
