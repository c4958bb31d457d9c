/*
 * Supplies the microphone variant of the shared device list, with reading and choosing fixed here.
 */
import { chooseMicrophone, microphoneEntries } from './deviceEntries';
import { type DeviceListRules, readLabelledDevices, useDeviceList } from './useDeviceList';

/** After the user has refused, the page doesn't ask again. */
const labelUnlock = { wasTried: false, retriesRefusal: false, constraints: { audio: true } };

/**
 * Kept outside the hook because the effect in useDeviceList depends on it; a new object per render
 * would read again.
 */
const rules: DeviceListRules = {
  read: async () => microphoneEntries(await readLabelledDevices('audioinput', labelUnlock)),
  choose: chooseMicrophone,
};

export const useMicrophoneDevices = (enabled = true, storedDeviceId?: string) =>
  useDeviceList(rules, enabled, storedDeviceId);
