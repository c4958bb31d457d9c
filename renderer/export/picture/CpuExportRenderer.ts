import { getCursorAsset } from '../../scene/cursor/cursorAssets';
import { PixelPainter } from '../pixels/PixelPainter';
import type { ExportRendererConfig, VideoFrameCompositor } from '../types';
import { ExportCompositor } from './ExportCompositor';

/**
 * Draws the frames of every GIF and thumbnail, and those of the older pipeline. It uses the
 * processor only: the pixels are read back, which takes long from a graphics card.
 * `ModernExportRenderer` draws the frames of videos.
 */
export class CpuExportRenderer extends ExportCompositor implements VideoFrameCompositor {
  constructor(config: ExportRendererConfig, { isVideo = false } = {}) {
    super(config, () => PixelPainter.open({ ...config, isVideo, findCursorImage: getCursorAsset }));
  }

  getRendererBackend(): 'canvas' {
    return 'canvas';
  }
}
