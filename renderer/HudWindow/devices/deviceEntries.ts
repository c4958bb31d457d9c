import { say } from '../../locales/say';
/** A microphone or camera as the lists show it. */
export interface MediaDeviceEntry {
  deviceId: string;
  label: string;
  groupId: string;
}

/** The web view's name of the system's default device. */
export const defaultDeviceId = 'default';

export function microphoneEntries(devices: readonly MediaDeviceInfo[]): MediaDeviceEntry[] {
  return devices.map(({ deviceId, label, groupId }) => ({
    deviceId,
    groupId,
    label:
      // The web view names it in English, alone or before the device that it stands for.
      (deviceId === defaultDeviceId
        ? label.replace(/^Default\b/, say('launch.recording.defaultDevice'))
        : label) || say('launch.recording.microphoneNumber', { number: deviceId.slice(0, 8) }),
  }));
}

export function cameraEntries(devices: readonly MediaDeviceInfo[]): MediaDeviceEntry[] {
  return devices.map(({ deviceId, label, groupId }, index) => ({
    deviceId,
    groupId,
    label: label || say('launch.recording.cameraNumber', { number: index + 1 }),
  }));
}

interface Choice {
  entries: readonly MediaDeviceEntry[];
  storedId: string | undefined;
  /** What the list has selected so far. */
  previousId: string;
}

export function chooseMicrophone({ entries, storedId, previousId }: Choice): string {
  const has = (id: string) => entries.some(({ deviceId }) => deviceId === id);
  const wanted = storedId || defaultDeviceId;
  if (has(wanted)) return wanted;
  if (previousId !== defaultDeviceId && has(previousId)) return previousId;
  const named = entries.find(({ deviceId }) => deviceId !== defaultDeviceId);
  return (named ?? entries[0])?.deviceId ?? defaultDeviceId;
}

export function chooseCamera({ entries, storedId, previousId }: Choice): string {
  const has = (id: string) => entries.some(({ deviceId }) => deviceId === id);
  if (storedId && has(storedId)) return storedId;
  if (previousId !== defaultDeviceId && has(previousId)) return previousId;
  return entries[0]?.deviceId ?? defaultDeviceId;
}
