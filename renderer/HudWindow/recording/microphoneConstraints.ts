import type { BrowserMicrophoneProfile } from '../../../bridge/records/settings';

/** All filters that make speech clearer are on, unless the profile switches some off. */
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
