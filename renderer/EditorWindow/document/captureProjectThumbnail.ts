import type { EditorStores } from './editorStores';

const WIDTH = 320;
const HEIGHT = 180;
/** Around a picture of another shape. */
const BACKGROUND = '#111113';

/** Draws the edit with its whole look at the playhead, as large as it fits; null when it can't. */
export type DrawEdit = (room: {
  width: number;
  height: number;
}) => Promise<HTMLCanvasElement | null>;

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/** The picture in the middle of the thumbnail, as large as it fits whole. */
function fitInside(width: number, height: number) {
  const scale = Math.min(WIDTH / width, HEIGHT / height);
  const fitted = { width: Math.round(width * scale), height: Math.round(height * scale) };
  return {
    ...fitted,
    x: Math.round((WIDTH - fitted.width) / 2),
    y: Math.round((HEIGHT - fitted.height) / 2),
  };
}

/**
 * A small picture of the edit as a PNG data URL, null when there is nothing to draw. When the edit
 * can't be drawn with its look, what the preview shows has to do.
 */
export async function captureProjectThumbnail(
  stores: EditorStores,
  drawEdit?: DrawEdit,
): Promise<string | null> {
  const preview = stores.parts.videoPlaybackRef.current;
  const video = preview?.video;
  let drawn: HTMLCanvasElement | null | undefined;
  try {
    if (preview && video?.paused) {
      await preview.refreshFrame();
      await nextFrame();
    }
    drawn = video?.videoWidth ? await drawEdit?.({ width: WIDTH, height: HEIGHT }) : null;
  } catch {
    // The thumbnail then shows the preview's picture.
  }

  // The preview's own picture lacks the blurs, so it would show what they hide.
  const hidesSomething = stores.timeline
    .getState()
    .annotationRegions.some(({ type }) => type === 'blur');
  if (!drawn && hidesSomething) return null;

  const shown =
    drawn ?? preview?.containerRef?.current?.querySelector<HTMLCanvasElement>(':scope > canvas');
  const canvas = document.createElement('canvas');
  canvas.width = WIDTH;
  canvas.height = HEIGHT;
  const context = canvas.getContext('2d');
  const picture =
    shown && shown.width > 0 && shown.height > 0
      ? { image: shown, ...fitInside(shown.width, shown.height) }
      : video && video.videoWidth > 0 && video.videoHeight > 0
        ? { image: video, ...fitInside(video.videoWidth, video.videoHeight) }
        : null;
  if (!context || !picture) return null;
  try {
    context.imageSmoothingQuality = 'high';
    context.fillStyle = BACKGROUND;
    context.fillRect(0, 0, WIDTH, HEIGHT);
    context.drawImage(picture.image, picture.x, picture.y, picture.width, picture.height);
    return canvas.toDataURL('image/png');
  } catch {
    return null;
  }
}
