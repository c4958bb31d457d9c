import { ModernExportRenderer } from '../picture/ModernExportRenderer';
import type { VideoExportConfig } from '../types';
import { ModernVideoExporter } from './ModernVideoExporter';
import { getRuntimePlatform } from './runtimePlatform';

/** The exporter with this browser's own parts. */
export function createModernVideoExporter(config: VideoExportConfig): ModernVideoExporter {
  return new ModernVideoExporter(config, {
    Encoder: VideoEncoder,
    platform: getRuntimePlatform(),
    hardwareConcurrency: navigator.hardwareConcurrency,
    createCompositor: (rendererConfig) => new ModernExportRenderer(rendererConfig),
  });
}
