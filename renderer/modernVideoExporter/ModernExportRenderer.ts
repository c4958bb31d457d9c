/*
 * Runs the inherited compositor with a `CanvasPainter` made from the same config, and names
 * 'canvas' as its backend.
 */
import type {
  ExportRendererConfig,
  RenderBackend,
  VideoFrameCompositor,
} from '../EditorWindow/export/types';
import { CanvasPainter } from './CanvasPainter';
import { ExportCompositor } from './ExportCompositor';

export class ModernExportRenderer extends ExportCompositor implements VideoFrameCompositor {
  constructor(config: ExportRendererConfig) {
    super(config, () => new CanvasPainter(config));
  }

  getRendererBackend(): RenderBackend {
    return 'canvas';
  }
}
