/*
 * Puts together an exporter from the browser's globals and the renderer for the modern pipeline.
 */
import { hasGraphicsCard } from '../../scene/frame/graphicsCard';
import { getRuntimePlatform } from '../encode/runtimePlatform';
import { countLanes } from '../lanes/countLanes';
import { ModernExportRenderer } from '../picture/ModernExportRenderer';
import type { VideoExportConfig } from '../types';
import { ModernVideoExporter } from './ModernVideoExporter';

/** The exporter with this browser's own parts. */
export function createModernVideoExporter(config: VideoExportConfig): ModernVideoExporter {
  // The standard `Navigator` type lacks `deviceMemory`, and some browsers don't offer it, so it
  // may be undefined here.
  const { hardwareConcurrency, deviceMemory } = navigator as Navigator & { deviceMemory?: number };
  return new ModernVideoExporter(config, {
    Encoder: VideoEncoder,
    platform: getRuntimePlatform(),
    hardwareConcurrency,
    laneCount: hasGraphicsCard() ? 1 : countLanes(config, hardwareConcurrency, deviceMemory),
    // A factory rather than an instance, so a renderer is made only when one is asked for.
    createCompositor: (rendererConfig) => new ModernExportRenderer(rendererConfig),
  });
}
