/** What has drawn and encoded the pictures, as far as it is known. */
export interface ExportRoute {
  /** "canvas" where there is no graphics card. */
  renderBackend?: 'webgpu' | 'webgl' | 'canvas';
  encodeBackend?: 'webcodecs' | 'ffmpeg';
  encoderName?: string;
}

export interface ExportProgress extends ExportRoute {
  currentFrame: number;
  totalFrames: number;
  percentage: number;
  /** Seconds; 0 while it isn't known. */
  estimatedTimeRemaining: number;
  renderFps?: number;
  nativeStaticLayoutSkipReason?: string;
  nativeStaticLayoutSkipReasons?: string[];
  phase?: 'preparing' | 'extracting' | 'finalizing' | 'saving';
  renderProgress?: number;
  /** 0 to 1. */
  audioProgress?: number;
}
