import { CursorPicture } from '../../../scene/cursor/CursorPicture';
import { drawClickRings, type RingGraphics } from '../../../scene/cursor/clickEffect';
import { getCursorAsset } from '../../../scene/cursor/cursorAssets';
import type { CursorFrame } from '../../../scene/cursor/cursorMotion';
import type { SceneLayout } from '../../../scene/frame/frameLayout';
import { cornerRadiusFromPercent, squircleSvgPath } from '../../../scene/frame/squircle';
import { screenFineness } from '../../../ui/pageZoom';
import type { PaintedFrame, PaintedLook, PreviewPainter } from './previewPainter';
import { StillPicture } from './StillPicture';

/**
 * Paints with the page itself: the browser moves the media element and the cursor. Without a graphics
 * card this is ten times as fast as a scene graph. It has no motion blur.
 */
export class PagePainter implements PreviewPainter {
  readonly cameraBlur = null;
  private video: HTMLVideoElement | null = null;
  private readonly cursor = new PageCursor();
  private readonly still = new StillPicture();
  private baseScale = 1;
  private zoom = 1;

  /** `camera` holds `picture`, and `picture` holds the media element. */
  constructor(
    private readonly camera: HTMLElement,
    private readonly picture: HTMLElement,
  ) {
    // The browser moves the finished picture, instead of drawing everything anew at each step of a
    // zoom.
    camera.style.willChange = 'transform';
    camera.append(this.cursor.element);
    picture.append(this.still.canvas);
  }

  bindVideo(video: HTMLVideoElement): void {
    const before = this.video;
    this.video = video;
    this.still.setVideo(video);
    if (!before || before === video) return;
    // An element has no picture until the browser has painted it once. Until then, the one before
    // shows through.
    before.style.zIndex = '-1';
    video.requestVideoFrameCallback(() =>
      requestAnimationFrame(() => {
        if (before !== this.video) before.removeAttribute('style');
      }),
    );
  }

  unbindVideo(): void {
    this.video?.removeAttribute('style');
    this.picture.removeAttribute('style');
    this.still.setVideo(null);
    this.video = null;
  }

  arrange({ maskRect, baseScale, baseOffset }: SceneLayout, look: PaintedLook): void {
    const { video, picture } = this;
    if (!video) return;
    const { x, y, width, height } = maskRect;
    Object.assign(picture.style, {
      ...placeAt(x, y, width, height),
      overflow: 'hidden',
      // What lies over the video here stays below the cursor.
      isolation: 'isolate',
      ...roundCorners(width, height, look.borderRadius),
    });
    const place = placeAt(
      baseOffset.x - x,
      baseOffset.y - y,
      video.videoWidth * baseScale,
      video.videoHeight * baseScale,
    );
    this.baseScale = baseScale;
    this.still.place(place);
    Object.assign(video.style, {
      ...place,
      maxWidth: 'none',
      opacity: '1',
      zIndex: '0',
    });
  }

  draw({ camera, cursor, cursorConfig }: PaintedFrame): void {
    this.camera.style.transform = `translate(${camera.x}px, ${camera.y}px) scale(${camera.scale})`;
    this.cursor.draw(cursor, cursorConfig, camera.scale);
    this.zoom = camera.scale;
  }

  showScrubbed(picture: ImageData | null): void {
    this.still.showScrubbed(picture);
  }

  present(isPlaying: boolean): void {
    const fineness = screenFineness();
    this.still.update(isPlaying, this.baseScale * this.zoom * fineness);
  }

  destroy(): void {
    this.unbindVideo();
    this.camera.removeAttribute('style');
    this.cursor.element.remove();
    this.still.canvas.remove();
  }
}

function placeAt(left: number, top: number, width: number, height: number) {
  return { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` };
}

/** Up to this radius nobody can tell a squircle from an arc that leaves out as much of the corner. */
const LARGEST_ARC_PX = 48;
const ARC_SHARE = 0.49;

function roundCorners(width: number, height: number, percent: number) {
  const radius = cornerRadiusFromPercent(width, height, percent);
  // The browser clips a video to plain arcs at no cost; any other shape halves the frame rate.
  if (radius <= LARGEST_ARC_PX) return { clipPath: '', borderRadius: `${radius * ARC_SHARE}px` };
  const outline = squircleSvgPath({ x: 0, y: 0, width, height, radius });
  return { clipPath: `path("${outline}")`, borderRadius: '' };
}

/** The cursor and its click effects as elements over the video. */
class PageCursor {
  readonly element = document.createElement('div');
  private readonly rings = new SvgRings();
  private readonly picture = new CursorPicture(document.createElement('canvas'), getCursorAsset);

  constructor() {
    Object.assign(this.picture.canvas.style, {
      position: 'absolute',
      left: '0',
      top: '0',
      willChange: 'transform',
    });
    this.element.append(this.rings.svg, this.picture.canvas);
  }

  draw(frame: CursorFrame | null, config: PaintedFrame['cursorConfig'], zoom: number): void {
    const { picture, rings } = this;
    rings.svg.style.display = frame?.click ? '' : 'none';
    if (frame?.click) {
      const { x, y, rings: circles } = frame.click;
      drawClickRings(rings, x, y, circles, config.clickEffectColor);
    }
    picture.canvas.style.display = frame?.cursor ? '' : 'none';
    if (!frame?.cursor) return;
    const { x, y, rotation } = frame.cursor;
    const fineness = Math.ceil(zoom - 0.01) * screenFineness();
    const place = picture.show(frame.cursor, config, fineness);
    Object.assign(picture.canvas.style, {
      width: `${place.width}px`,
      height: `${place.height}px`,
      opacity: `${config.dotAlpha}`,
      transformOrigin: `${-place.x}px ${-place.y}px`,
      transform: `translate(${x + place.x}px, ${y + place.y}px) rotate(${rotation}rad) scale(${place.scale})`,
    });
  }
}

const SVG = 'http://www.w3.org/2000/svg';

/** Click effects have up to three rings. */
class SvgRings implements RingGraphics {
  readonly svg = document.createElementNS(SVG, 'svg');
  private readonly circles = [0, 1, 2].map(() => document.createElementNS(SVG, 'circle'));
  private used = 0;

  constructor() {
    Object.assign(this.svg.style, { position: 'absolute', inset: '0', overflow: 'visible' });
    this.svg.append(...this.circles);
  }

  clear(): void {
    this.used = 0;
    for (const circle of this.circles) circle.setAttribute('r', '0');
  }

  circle(x: number, y: number, radius: number): void {
    const circle = this.circles[this.used]!;
    circle.setAttribute('cx', `${x}`);
    circle.setAttribute('cy', `${y}`);
    circle.setAttribute('r', `${radius}`);
  }

  fill({ color, alpha }: { color: string; alpha: number }): void {
    this.finish({ fill: color, stroke: 'none', 'fill-opacity': alpha });
  }

  stroke({ color, alpha, width }: { color: string; alpha: number; width: number }): void {
    const line = { stroke: color, 'stroke-opacity': alpha, 'stroke-width': width };
    this.finish({ fill: 'none', ...line });
  }

  private finish(attributes: Record<string, string | number>): void {
    for (const [name, value] of Object.entries(attributes)) {
      this.circles[this.used]!.setAttribute(name, `${value}`);
    }
    this.used++;
  }
}
