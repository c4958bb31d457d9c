import type { ExportRendererConfig } from '../types';
import { CanvasPainter } from './CanvasPainter';
import { ExportCompositor } from './ExportCompositor';

/** For GIFs and thumbnails, whose pixels are read back: a graphics card would only be a detour. */
export class LegacyExportRenderer extends ExportCompositor {
  constructor(config: ExportRendererConfig) {
    super(config, () => new CanvasPainter(config));
  }
}
