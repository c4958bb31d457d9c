/*
 * Gathers what can be said about the machine: processor, memory and system from node:os, graphics
 * from two calls to the app, which run together. A failing graphics call is replaced by null or an
 * empty record, so the rest is still reported, with null for unknown features.
 */
import os from 'node:os';
import type { ExportHardwareInfo, GraphicsDevice } from '../../bridge/records/exportHardware';
import type { Shell } from '../../shell';
import { type GraphicsDeviceInfo, readGraphicsDevices, readMachineModel } from './graphicsDevices';

const vendorNames = new Map([
  [0x1002, 'AMD'],
  [0x106b, 'Apple'],
  [0x10de, 'NVIDIA'],
  [0x8086, 'Intel'],
]);

function describeDevice(device: GraphicsDeviceInfo): GraphicsDevice {
  // A missing id is looked up as 0, which isn't in the table, and so gives null like any unlisted
  // id.
  const vendorName = vendorNames.get(device.vendorId ?? 0) ?? null;
  // An absent vendor text is '' and not null, so this must be || for the name from the id to take
  // over.
  const vendor = device.vendorString || vendorName;
  return {
    name: device.deviceString || vendor || 'Unknown GPU',
    vendor,
    active: device.active,
  };
}

/** What a failed export reports of the machine it ran on. */
export async function collectExportHardwareInfo(
  { platform, app }: Pick<Shell, 'platform' | 'app'>,
  system: Pick<typeof os, 'release' | 'arch' | 'cpus' | 'totalmem'> = os,
): Promise<ExportHardwareInfo> {
  const [gpuInfo, features] = await Promise.all([
    app.getGpuInfo().catch(() => null),
    app.getGpuFeatureStatus().catch((): Record<string, string> => ({})),
  ]);
  // The list may be empty, which gives a null model and 0 processors.
  const cpus = system.cpus();
  return {
    platform,
    release: system.release(),
    arch: system.arch(),
    cpuModel: cpus[0]?.model.replace(/\s+/g, ' ').trim() || null,
    logicalProcessors: cpus.length,
    totalMemoryGb: Math.round((system.totalmem() / 2 ** 30) * 10) / 10,
    machineModel: readMachineModel(gpuInfo),
    gpus: readGraphicsDevices(gpuInfo).map(describeDevice),
    gpuFeatures: {
      videoDecode: features.video_decode ?? null,
      videoEncode: features.video_encode ?? null,
      webgl: features.webgl ?? null,
      webgpu: features.webgpu ?? null,
    },
  };
}
