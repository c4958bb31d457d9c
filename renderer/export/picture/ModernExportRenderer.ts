import { getCursorAsset } from '../../scene/cursor/cursorAssets';
import type { CursorOverlayConfig } from '../../scene/cursor/cursorOverlayConfig';
import { hasGraphicsCard, hasWebGpuCard } from '../../scene/frame/graphicsCard';
import type { SceneBackend } from '../../scene/graph/sceneApplication';
import { PixelPainter } from '../pixels/PixelPainter';
import type { ExportRendererConfig, RenderBackend, VideoFrameCompositor } from '../types';
import { ExportCompositor } from './ExportCompositor';
import type { FrameContent, FramePainter, FrameTimes } from './frameContent';
import type { GraphicsCardPainter } from './GraphicsCardPainter';

/** Draws the frames of videos: with the graphics card where there is one. */
export class ModernExportRenderer
  extends ExportCompositor<ModernPainter>
  implements VideoFrameCompositor
{
  constructor(config: ExportRendererConfig) {
    super(config, async () => new ModernPainter(config, await startGraphicsCard(config)));
  }

  getRendererBackend(): RenderBackend {
    return this.getParts().painter.backend;
  }
}

/** Null where the processor is faster, or the card can't be used. */
async function startGraphicsCard(
  config: ExportRendererConfig,
): Promise<GraphicsCardPainter | null> {
  const backends = await chooseBackends(config.preferredRenderBackend);
  if (backends.length === 0) return null;
  try {
    // Loaded only where it can be used.
    const { GraphicsCardPainter } = await import('./GraphicsCardPainter');
    return await GraphicsCardPainter.start(config, backends);
  } catch (error) {
    console.warn('The export does without the graphics card.', error);
    return null;
  }
}

/**
 * In the order in which they are tried. A backend that was asked for by name is used even without a
 * card.
 */
async function chooseBackends(preferred?: RenderBackend): Promise<SceneBackend[]> {
  if (preferred === 'canvas') return [];
  if (preferred === 'webgl') return ['webgl', 'webgpu'];
  if (preferred === 'webgpu') return ['webgpu', 'webgl'];
  if (!hasGraphicsCard()) return [];
  return (await hasWebGpuCard()) ? ['webgpu', 'webgl'] : ['webgl'];
}

/**
 * Paints with the graphics card, and with the processor what the card can't paint or when it has
 * failed.
 */
class ModernPainter implements FramePainter {
  private pixelPainter: PixelPainter | null = null;
  private latest: FramePainter | null = null;

  constructor(
    private readonly config: ExportRendererConfig,
    private card: GraphicsCardPainter | null,
  ) {}

  takeFrame(times: FrameTimes): VideoFrame {
    return this.latest!.takeFrame(times);
  }

  get backend(): RenderBackend {
    return this.card?.backend ?? 'canvas';
  }

  async paint(content: FrameContent, cursorConfig: CursorOverlayConfig): Promise<void> {
    const needsProcessor =
      content.shutter || content.annotations.some((annotation) => 'blurredBy' in annotation);
    if (this.card && !needsProcessor) {
      await this.card.paint(content, cursorConfig);
      this.latest = this.card;
      if (!this.card.isLost) return;
      console.warn('The graphics card was lost; the export goes on without it.');
      this.card.destroy();
      this.card = null;
    }
    this.pixelPainter ??= await PixelPainter.open({
      ...this.config,
      isVideo: true,
      findCursorImage: getCursorAsset,
    });
    await this.pixelPainter.paint(content, cursorConfig);
    this.latest = this.pixelPainter;
  }

  destroy(): void {
    this.card?.destroy();
    this.pixelPainter?.destroy();
  }
}
