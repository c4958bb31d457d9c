/*
 * Draws what surrounds the video as one still picture and writes it to a temporary PNG file.
 * Background comes first, then the shadow, and last a hole in the video's shape, through which the
 * video can be seen.
 */
import { videoShadowLayers } from '../../scene/frame/frameEffects';
import { traceSquircleCanvasPath } from '../../scene/frame/squircle';
import type { RoundedRect } from '../../scene/geometry';
import { ExportStream } from '../ExportStream';
import { BackgroundLayer } from '../picture/BackgroundLayer';
import { drawShadow } from '../picture/drawShadow';
import { createPictureCanvas } from '../picture/FrameCanvas';
import type { ExportRendererConfig } from '../types';

export async function drawBackground(
  config: ExportRendererConfig,
): Promise<OffscreenCanvasRenderingContext2D> {
  const background = await BackgroundLayer.open(config);
  const context = createPictureCanvas(config);
  try {
    // Only the picture at time 0 is taken, so a moving background would stand still.
    const { image } = await background.pictureAt(0);
    context.drawImage(image, 0, 0);
    return context;
  } finally {
    background.close();
  }
}

/** Background and shadow as every frame shows them, open where the video is seen. */
export async function drawSurroundings(
  config: ExportRendererConfig,
  shape: RoundedRect,
): Promise<OffscreenCanvasRenderingContext2D> {
  const context = await drawBackground(config);
  const intensity = config.showShadow ? config.shadowIntensity : 0;
  const shadow = drawShadow(shape, videoShadowLayers(config.width, intensity));
  if (shadow) context.drawImage(shadow.image, shadow.x, shadow.y, shadow.width, shadow.height);
  // From here on, painting erases, so background and shadow must already be drawn. The context is
  // returned in this mode.
  context.globalCompositeOperation = 'destination-out';
  traceSquircleCanvasPath(context, shape);
  context.fill();
  return context;
}

/** The path of a temporary file, which the caller discards. */
export async function writePicture({ canvas }: OffscreenCanvasRenderingContext2D): Promise<string> {
  const picture = await canvas.convertToBlob({ type: 'image/png' });
  const file = await ExportStream.open('png');
  try {
    await file.write(0, new Uint8Array(await picture.arrayBuffer()));
    return (await file.close()).tempPath;
  } finally {
    // This also runs after a successful `close`, so the returned path relies on `abort` leaving a
    // closed file in place.
    await file.abort();
  }
}
