/*
 * Turns the untyped graphics description into values with fixed types. Both readers accept
 * anything, even null after a failed query, and answer with an empty list or null instead of
 * throwing.
 */
import { isJsonObject } from '../ground/jsonFileStore';

/** A graphics device as the desktop describes it. */
export interface GraphicsDeviceInfo {
  vendorId: number | null;
  vendorString: string;
  deviceString: string;
  active: boolean | null;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

/** Some drivers give the number as text, hexadecimal or not. */
function readVendorId(value: unknown): number | null {
  // Number('') would be 0, so blank text becomes NaN and then null. Both '0x10de' and '4318' give
  // 4318.
  const id = typeof value === 'string' ? Number(value.trim() || Number.NaN) : value;
  return typeof id === 'number' && Number.isFinite(id) ? id : null;
}

export function readGraphicsDevices(gpuInfo: unknown): GraphicsDeviceInfo[] {
  const devices = isJsonObject(gpuInfo) ? gpuInfo.gpuDevice : null;
  if (!Array.isArray(devices)) return [];
  return devices.filter(isJsonObject).map((device) => ({
    vendorId: readVendorId(device.vendorId),
    vendorString: textOf(device.vendorString),
    deviceString: textOf(device.deviceString),
    active: typeof device.active === 'boolean' ? device.active : null,
  }));
}

export function readMachineModel(gpuInfo: unknown): string | null {
  if (!isJsonObject(gpuInfo)) return null;
  // Blank parts are left out before joining: 'Mac' and '14.2' give 'Mac 14.2', 'Mac' alone stays
  // 'Mac'.
  const parts = [textOf(gpuInfo.machineModelName), textOf(gpuInfo.machineModelVersion)];
  return parts.filter(Boolean).join(' ') || null;
}
