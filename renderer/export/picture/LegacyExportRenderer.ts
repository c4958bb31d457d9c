import { getCursorAsset } from '../../scene/cursor/cursorAssets';
import { PixelPainter } from '../pixels/PixelPainter';
import type { ExportRendererConfig, VideoFrameCompositor } from '../types';
import { ExportCompositor } from './ExportCompositor';

/** For GIFs and thumbnails, whose pixels are read back: a graphics card would only be a detour. */
export class LegacyExportRenderer extends ExportCompositor implements VideoFrameCompositor {
  constructor(config: ExportRendererConfig, { isVideo = false } = {}) {
    super(config, () => PixelPainter.open({ ...config, isVideo, findCursorImage: getCursorAsset }));
  }

  getRendererBackend(): 'canvas' {
    return 'canvas';
  }
}
