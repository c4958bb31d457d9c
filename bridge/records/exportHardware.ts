export interface NvidiaCudaCapability {
  available: boolean;
  /** Null when it can be offered. */
  skipReason:
    | 'not-windows'
    | 'env-disabled'
    | 'cuda-wrapper-unavailable'
    | 'nvidia-gpu-unavailable'
    | 'nvidia-gpu-probe-unavailable'
    | null;
  /** Null when it isn't known. */
  hasNvidiaGpu: boolean | null;
  hasWrapper: boolean;
  explicitEnabled: boolean;
  explicitDisabled: boolean;
  userOptInRequired: boolean;
}

export interface NativeExportCapabilities {
  platform: string;
  nvidiaCuda: NvidiaCudaCapability;
}

export interface GraphicsDevice {
  name: string;
  vendor: string | null;
  active: boolean | null;
}

export interface ExportHardwareInfo {
  platform: string;
  release: string;
  arch: string;
  cpuModel: string | null;
  logicalProcessors: number;
  /** GiB with one decimal. */
  totalMemoryGb: number;
  machineModel: string | null;
  gpus: GraphicsDevice[];
  /** The browser's own words, null when it says nothing. */
  gpuFeatures: Record<'videoDecode' | 'videoEncode' | 'webgl' | 'webgpu', string | null>;
}
