/*
 * Lists the cameras and selects one, by giving the general device list its camera rules.
 */
import { cameraConstraints } from './cameraConstraints';
import { cameraEntries, chooseCamera } from './deviceEntries';
import { type DeviceListRules, readLabelledDevices, useDeviceList } from './useDeviceList';

/**
 * Shared by all reads in this module, whichever component asks.
 */
const labelUnlock = { wasTried: false, retriesRefusal: true, constraints: cameraConstraints() };

/**
 * Kept outside the hook, so that each render passes the same object.
 */
const rules: DeviceListRules = {
  read: async () => cameraEntries(await readLabelledDevices('videoinput', labelUnlock)),
  choose: chooseCamera,
};

export const useCameraDevices = (enabled = true, storedDeviceId?: string) =>
  useDeviceList(rules, enabled, storedDeviceId);
