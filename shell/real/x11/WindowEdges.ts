import type { Rect, SolidPart } from '../../index';
import type { X11Connection } from './connection';
import { paint, type RenderExtension } from './drawing';
import { scaleRect, surround } from './screens';
import { findRim, type RoundedRect, shadeAt } from './softEdges';
import {
  cutWindow,
  findPixels,
  type ShapeExtension,
  shapeKind,
  uncutWindow,
  WindowCut,
} from './windowCut';

const depth = 32;
const maskDepth = 8;
const wholePixels = 2;

/** How far a shadow can be seen round its part. */
export const shadowReach = 28;
const shadowBlur = 8;
const shadowDrop = 5;
const shadowDarkness = 0.42;
/** A fine line keeps a part apart from what has the same colour. */
const outlineDarkness = 0.2;

interface PaintedPart extends RoundedRect {
  /** Null until the page has found it out. */
  color: number[] | null;
}

interface Disc {
  free(): void;
  mask: number;
  /** Where its middle is, in both directions. */
  middle: number;
}

const readColor = (color: string) =>
  [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16) / 255);

const grow = ({ x, y, width, height }: Rect, by: number) => ({
  x: x - by,
  y: y - by,
  width: width + 2 * by,
  height: height + 2 * by,
});

const toNumbers = (rects: Rect[]) =>
  rects.flatMap(({ x, y, width, height }) => [x, y, width, height]);

/**
 * Gives the parts of a window smooth corners and a soft shadow. Its content lies in a pane, which is cut to
 * the pixels that the parts cover wholly; the window below it shows the rest, as its background.
 */
export class WindowEdges {
  /** What can be clicked; null while that is all that is seen. */
  #clickable: Rect[] | null = null;
  #frame: { cut: WindowCut; stopListening(): void } | null = null;
  /** By their radius. */
  readonly #discs = new Map<number, Disc>();

  constructor(
    private readonly x11: X11Connection,
    private readonly shape: ShapeExtension,
    private readonly scaleFactor: number,
    private readonly window: number,
    private readonly pane: number,
  ) {}

  /** `room` is the window's place in the coordinates of the parts. */
  soften(render: RenderExtension, parts: SolidPart[], room: Rect): void {
    const { scaleFactor, shape, window, pane } = this;
    const painted = parts.map((part) => ({
      ...findPixels({ ...part, x: part.x - room.x, y: part.y - room.y }, scaleFactor),
      color: part.color ? readColor(part.color) : null,
    }));
    const rims = painted.map(findRim);
    const inside = rims.flatMap((rim) => rim.inside);
    const edges = rims.flatMap(({ edge }) => [...edge.values()].flat());
    this.#paint(render, painted, scaleRect(room, scaleFactor));
    // The window itself isn't cut: compositors show a black place for an instant where one is cut off that was
    // just seen. So it tells where there is something on it.
    const seen = surround(painted.map((part) => grow(part, Math.ceil(shadowReach * scaleFactor))));
    const corners = painted.length > 0 ? toNumbers([seen]) : [0, 0, 0, 0];
    this.x11.setNumbers(
      window,
      '_QUILLARY_SEEN',
      'CARDINAL',
      corners.map((n) => Math.max(0, n)),
    );
    this.#clickable = [...inside, ...edges];
    cutWindow(shape, window, shapeKind.input, this.#clickable);
    this.#frame?.cut.setRows(this.#clickable);
    cutWindow(shape, pane, shapeKind.bounding, inside);
    this.x11.tell('ClearArea', window, 0, 0, 0, 0, 0);
  }

  /**
   * The window manager's frame, which is as large as the window. Not every one lets clicks through where the
   * window itself does.
   */
  setFrame(frame: number | null): void {
    const { x11, shape, scaleFactor } = this;
    this.#frame?.stopListening();
    this.#frame = null;
    if (frame === null) return;
    const cut = new WindowCut(frame, { shape, scaleFactor }, shapeKind.input);
    this.#frame = { cut, stopListening: x11.onWindowEvent(frame, (event) => cut.receive(event)) };
    if (this.#clickable) cut.setRows(this.#clickable);
  }

  /** Leaves the window as it was before. */
  harden(): void {
    const { shape, window, pane } = this;
    this.#clickable = null;
    this.#frame?.cut.end();
    uncutWindow(shape, pane, shapeKind.bounding);
    uncutWindow(shape, window, shapeKind.input);
    this.x11.tell('DeleteProperty', window, this.x11.atom('_QUILLARY_SEEN'));
    this.x11.tell('ChangeWindowAttributes', window, { backgroundPixel: 0 });
  }

  /** The window is closed. */
  forget(): void {
    this.setFrame(null);
    for (const disc of this.#discs.values()) disc.free();
  }

  /** The server keeps the picture, and shows it again wherever the window is uncovered. */
  #paint(render: RenderExtension, parts: PaintedPart[], { width, height }: Rect): void {
    const { x11, window } = this;
    const [pixmap, picture] = [x11.newId(), x11.newId()];
    x11.tell('CreatePixmap', pixmap, window, depth, width, height);
    render.CreatePicture(picture, pixmap, render.rgba32);
    render.FillRectangles(paint.replace, picture, [0, 0, 0, 0], [0, 0, width, height]);
    for (const part of parts) this.#paintShadow(render, picture, part);
    for (const part of parts) {
      const outline = { ...grow(part, 1), radius: part.radius + 1 };
      fill(render, picture, outline, [0, 0, 0], outlineDarkness);
    }
    for (const part of parts) if (part.color) fill(render, picture, part, part.color, 1);
    render.FreePicture(picture);
    x11.tell('ChangeWindowAttributes', window, { backgroundPixmap: pixmap });
    x11.tell('FreePixmap', pixmap);
  }

  /** Its corners are quarters of a disc; between them it is the same all along. */
  #paintShadow(render: RenderExtension, target: number, part: RoundedRect): void {
    const { x11, scaleFactor } = this;
    const { width, height } = part;
    const corner = Math.floor(Math.min(part.radius, width / 2, height / 2));
    const { mask, middle } = this.#findDisc(render, corner);
    const drop = Math.round(shadowDrop * scaleFactor);
    const [left, top] = [part.x + corner - middle, part.y + corner - middle + drop];
    const [right, bottom] = [part.x + width - corner, part.y + height - corner + drop];
    const black = x11.newId();
    render.CreateSolidFill(black, 0, 0, 0, shadowDarkness);
    for (const [x, fromX] of [[left, 0] as const, [right, middle] as const]) {
      for (const [y, fromY] of [[top, 0] as const, [bottom, middle] as const]) {
        render.Composite(paint.over, black, mask, target, 0, 0, fromX, fromY, x, y, middle, middle);
      }
    }
    render.FreePicture(black);
    const [across, down] = [width - 2 * corner, height - 2 * corner];
    for (let line = 0; line < middle; line += 1) {
      const shade =
        shadowDarkness * shadeAt(corner - middle + line + 0.5, shadowBlur * scaleFactor);
      const [farX, farY] = [right + middle - 1 - line, bottom + middle - 1 - line];
      const places = [
        ...[left + middle, top + line, across, 1],
        ...[left + middle, farY, across, 1],
        ...[left + line, top + middle, 1, down],
        ...[farX, top + middle, 1, down],
      ];
      render.FillRectangles(paint.over, target, [0, 0, 0, shade], places);
    }
  }

  /** The shadow of a disc, which stays on the server for the next time. */
  #findDisc(render: RenderExtension, radius: number): Disc {
    const known = this.#discs.get(radius);
    if (known) return known;
    const { x11, scaleFactor } = this;
    // The server wants rows of whole words.
    const middle = 2 * Math.ceil((radius + shadowReach * scaleFactor) / 2);
    const size = 2 * middle;
    const pixels = Buffer.alloc(size * size);
    for (let y = 0; y < size; y += 1) {
      for (let x = 0; x < size; x += 1) {
        const distance = radius - Math.hypot(x + 0.5 - middle, y + 0.5 - middle);
        pixels[y * size + x] = Math.round(255 * shadeAt(distance, shadowBlur * scaleFactor));
      }
    }
    const [pixmap, pen, mask] = [x11.newId(), x11.newId(), x11.newId()];
    x11.tell('CreatePixmap', pixmap, this.window, maskDepth, size, size);
    x11.tell('CreateGC', pen, pixmap, {});
    x11.tell('PutImage', wholePixels, pixmap, pen, size, size, 0, 0, 0, maskDepth, pixels);
    render.CreatePicture(mask, pixmap, render.a8);
    x11.tell('FreeGC', pen);
    x11.tell('FreePixmap', pixmap);
    const disc = { mask, middle, free: () => render.FreePicture(mask) };
    this.#discs.set(radius, disc);
    return disc;
  }
}

function fill(
  render: RenderExtension,
  target: number,
  shape: RoundedRect,
  color: number[],
  opacity: number,
): void {
  const { inside, edge } = findRim(shape);
  for (const [covered, places] of [[1, inside] as const, ...edge]) {
    const strength = covered * opacity;
    const blended = [...color.map((share) => share * strength), strength];
    render.FillRectangles(paint.over, target, blended, toNumbers(places));
  }
}
