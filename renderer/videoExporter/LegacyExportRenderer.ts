import type { ExportRendererConfig } from '../EditorWindow/export/types';
import { CanvasPainter } from '../modernVideoExporter/CanvasPainter';
import { ExportCompositor } from '../modernVideoExporter/ExportCompositor';

/** For GIFs and thumbnails, whose pixels are read back: a graphics card would only be a detour. */
export class LegacyExportRenderer extends ExportCompositor {
  constructor(config: ExportRendererConfig) {
    super(config, () => new CanvasPainter(config));
  }
}
