import type { ExportRendererConfig, VideoFrameCompositor } from '../types';
import { CanvasPainter } from './CanvasPainter';
import { ExportCompositor } from './ExportCompositor';

/** For GIFs and thumbnails, whose pixels are read back: a graphics card would only be a detour. */
export class LegacyExportRenderer extends ExportCompositor implements VideoFrameCompositor {
  constructor(config: ExportRendererConfig) {
    super(config, () => new CanvasPainter(config));
  }

  getRendererBackend(): 'canvas' {
    return 'canvas';
  }
}
