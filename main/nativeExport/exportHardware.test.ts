/*
 * Checks which reason the CUDA detection gives for each obstacle, and how the description of the
 * machine copes with blank or refused details. Both tests run on a fake shell whose GPU answers
 * are set by hand; `detect` also puts an empty script on disk, because the detection looks for a
 * real file.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { createFakeShell, type FakeShellOptions } from '../../shell/fake';
import { detectNativeExportCapabilities } from './exportCapabilities';
import { collectExportHardwareInfo } from './exportHardware';

// A refused GPU query is logged as a warning by the detection, which would clutter the test
// output.
beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
});

async function detect(options: FakeShellOptions, gpuInfo: unknown, hasScript = true) {
  const shell = createFakeShell(options);
  const { platform, env, app } = shell;
  // An `Error` stands for a query that fails; anything else becomes the answer of the fake.
  if (gpuInfo instanceof Error) app.getGpuInfo = () => Promise.reject(gpuInfo);
  else app.gpuInfo = gpuInfo;
  const application = app.getFolder('application');
  const script = join(application, 'native', 'nvidia-cuda-compositor', 'run-mp4-pipeline.mjs');
  // The folder is made in either case, so only the script file itself makes the difference.
  mkdirSync(dirname(script), { recursive: true });
  if (hasScript) writeFileSync(script, '');
  const search = { platform, env, app, workingFolder: application, arch: 'x64' };
  return (await detectNativeExportCapabilities(search)).nvidiaCuda;
}

/**
 * The vendor comes as a hexadecimal string here and as the number 4318 in a case below; both are
 * 0x10de and must be recognized.
 */
const nvidia = { gpuDevice: [{ vendorId: '0x10de' }] };
const intel = { gpuDevice: [{ vendorId: 0x8086, deviceString: ' ' }] };

// Each row that is refused has its other conditions met, so the reason can come only from the one
// obstacle. The last two rows differ in the switch: both are available, but only "1" removes the
// need to opt in.
test.each([
  ['linux', undefined, nvidia, true, 'not-windows'],
  ['win32', '0', nvidia, true, 'env-disabled'],
  ['win32', undefined, nvidia, false, 'cuda-wrapper-unavailable'],
  ['win32', undefined, intel, true, 'nvidia-gpu-unavailable'],
  ['win32', undefined, new Error('No GPU process'), true, 'nvidia-gpu-probe-unavailable'],
  ['win32', undefined, { gpuDevice: [{ deviceString: 'NVIDIA RTX' }] }, true, null],
  ['win32', '1', { gpuDevice: [{ vendorId: 4318 }] }, true, null],
] as const)(
  'on %s with the switch at %s, the CUDA export is offered or says why not (case %#)',
  async (platform, setting, gpuInfo, hasScript, skipReason) => {
    const env = { QUILLARY_EXPERIMENTAL_NVIDIA_CUDA_EXPORT: setting };
    expect(await detect({ platform, env }, gpuInfo, hasScript)).toMatchObject({
      available: skipReason === null,
      skipReason,
      explicitDisabled: setting === '0',
      userOptInRequired: setting !== '1',
    });
  },
);

test('the machine is described as far as it tells', async () => {
  const { platform, app } = createFakeShell();
  const cpu = {
    model: '  Some   CPU ',
    speed: 0,
    times: { user: 0, nice: 0, sys: 0, idle: 0, irq: 0 },
  };
  // 2 ** 34 bytes are expected as 16 GB, counted in units of 2 ** 30, and the two equal processors
  // as one model with a count of 2.
  const system = {
    release: () => '6.1',
    arch: () => 'x64' as const,
    cpus: () => [cpu, cpu],
    totalmem: () => 2 ** 34,
  };
  // The blank device name has to give way to the vendor's name, and the blank version must leave
  // no trace behind "Mac".
  app.gpuInfo = { ...intel, machineModelName: 'Mac', machineModelVersion: ' ' };
  app.gpuFeatureStatus = { webgl: 'enabled' };
  expect(await collectExportHardwareInfo({ platform, app }, system)).toEqual({
    platform: 'linux',
    release: '6.1',
    arch: 'x64',
    cpuModel: 'Some CPU',
    logicalProcessors: 2,
    totalMemoryGb: 16,
    machineModel: 'Mac',
    gpus: [{ name: 'Intel', vendor: 'Intel', active: null }],
    gpuFeatures: { videoDecode: null, videoEncode: null, webgl: 'enabled', webgpu: null },
  });
  // The same app now refuses both queries; the description must still resolve, with an empty list
  // of GPUs.
  app.getGpuInfo = app.getGpuFeatureStatus = () => Promise.reject(new Error('No GPU process'));
  expect(await collectExportHardwareInfo({ platform, app }, system)).toMatchObject({ gpus: [] });
});
