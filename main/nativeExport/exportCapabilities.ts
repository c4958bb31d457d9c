/*
 * Finds the helpers that can render a still layout on a Windows GPU, and reports whether the
 * NVIDIA CUDA export can be offered. Both searches build an ordered list of places and leave the
 * choice to `findFirst`. The report combines the script search, a look at the GPU and one
 * environment variable into a single reason to skip, where `null` means available.
 */
import { access } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  NativeExportCapabilities,
  NvidiaCudaCapability,
} from '../../bridge/records/exportHardware';
import type { Shell } from '../../shell';
import { type GraphicsDeviceInfo, readGraphicsDevices } from './graphicsDevices';

/** The desktop, and where and on which processor the program runs. */
export interface HelperSearch extends Pick<Shell, 'platform' | 'env' | 'app'> {
  workingFolder: string;
  arch: string;
}

/**
 * Tries the paths one after another, so their order is their rank. An unset or empty variable is
 * skipped, and a path that doesn't exist falls through to the next one.
 */
async function findFirst(paths: (string | undefined)[]): Promise<string | null> {
  for (const path of paths) {
    if (!path) continue;
    // `access` rejects for a missing file; turning that into `false` keeps the search going.
    const exists = await access(path).then(
      () => true,
      () => false,
    );
    if (exists) return path;
  }
  return null;
}

const exporterNames = ['quillary-gpu-export.exe', 'gpu-export-probe.exe'];

/** The Windows program that renders a still layout on the GPU. */
export async function findWindowsGpuExporter(search: HelperSearch): Promise<string | null> {
  const { platform, env, app, workingFolder, arch } = search;
  if (platform !== 'win32') return null;
  // Everything but arm64 gets the x64 folder.
  const binaries = join('native', 'bin', arch === 'arm64' ? 'win32-arm64' : 'win32-x64');
  const inFolder = (folder: string) => exporterNames.map((name) => join(folder, name));
  // In the resources folder both names are tried first. After that one name is looked for in all
  // four places before the next name gets its turn.
  return findFirst([
    env.QUILLARY_WINDOWS_GPU_EXPORT_EXE,
    ...inFolder(join(app.getFolder('resources'), binaries)),
    ...exporterNames.flatMap((name) => [
      join(workingFolder, binaries, name),
      join(app.getFolder('application'), binaries, name),
      join(workingFolder, '.tmp', 'gpu-export-probe-build', 'Release', name),
      join(workingFolder, 'native', 'gpu-export-probe', 'build', 'Release', name),
    ]),
  ]);
}

/** The script that lets an NVIDIA GPU compose and encode a still layout. */
export async function findCudaCompositorScript(search: HelperSearch): Promise<string | null> {
  const { platform, env, app, workingFolder } = search;
  if (platform !== 'win32') return null;
  const script = 'run-mp4-pipeline.mjs';
  const folders = [app.getFolder('resources'), workingFolder, app.getFolder('application')];
  // `slice(1)` leaves out the resources folder, so the `.tmp` build is looked for only in the
  // working and application folders.
  return findFirst([
    env.QUILLARY_NVIDIA_CUDA_EXPORT_SCRIPT,
    ...folders.map((folder) => join(folder, 'native', 'nvidia-cuda-compositor', script)),
    ...folders.slice(1).map((folder) => join(folder, '.tmp', 'nvdec-nvenc-probe', script)),
  ]);
}

function isNvidia({ vendorId, vendorString, deviceString }: GraphicsDeviceInfo): boolean {
  // The number is enough without any text, and the text without a number: "NVIDIA RTX" matches as
  // a whole word in any case.
  return (
    vendorId === 0x10de || [vendorString, deviceString].some((text) => /\bnvidia\b/i.test(text))
  );
}

/** `null` when the desktop doesn't tell. */
export async function probeNvidiaGpu(
  app: Pick<Shell['app'], 'getGpuInfo'>,
): Promise<boolean | null> {
  try {
    // An empty list of devices gives `false`, which differs from the `null` of a failed query.
    return readGraphicsDevices(await app.getGpuInfo()).some(isNvidia);
  } catch (error) {
    console.warn(
      '[native-static-layout-export] Unable to inspect GPU info before NVIDIA CUDA export; letting the helper decide',
      error,
    );
    return null;
  }
}

/**
 * The first obstacle wins: with the switch at "0" and no script, the answer is `env-disabled`.
 * `null` means that nothing stands in the way.
 */
function whyNoCuda(
  isDisabled: boolean,
  hasWrapper: boolean,
  hasNvidiaGpu: boolean | null,
): NvidiaCudaCapability['skipReason'] {
  if (isDisabled) return 'env-disabled';
  if (!hasWrapper) return 'cuda-wrapper-unavailable';
  if (hasNvidiaGpu === null) return 'nvidia-gpu-probe-unavailable';
  return hasNvidiaGpu ? null : 'nvidia-gpu-unavailable';
}

export async function detectNativeExportCapabilities(
  search: HelperSearch,
): Promise<NativeExportCapabilities> {
  const { platform, env, app } = search;
  // Unset or any other value leaves both flags false.
  const explicitEnabled = env.QUILLARY_EXPERIMENTAL_NVIDIA_CUDA_EXPORT === '1';
  const explicitDisabled = env.QUILLARY_EXPERIMENTAL_NVIDIA_CUDA_EXPORT === '0';
  const isWindows = platform === 'win32';
  const hasWrapper = (await findCudaCompositorScript(search)) !== null;
  // Elsewhere the GPU isn't queried, so `null` here doesn't have to mean a failed probe;
  // `skipReason` tells the two apart.
  const hasNvidiaGpu = isWindows ? await probeNvidiaGpu(app) : null;
  const skipReason = isWindows
    ? whyNoCuda(explicitDisabled, hasWrapper, hasNvidiaGpu)
    : 'not-windows';
  // `available` doesn't wait for consent: on Windows with script and GPU but no switch, it is true
  // and so is `userOptInRequired`.
  return {
    platform,
    nvidiaCuda: {
      available: skipReason === null,
      skipReason,
      hasNvidiaGpu,
      hasWrapper,
      explicitEnabled,
      explicitDisabled,
      userOptInRequired: !isWindows || !explicitEnabled,
    },
  };
}
