import type { Rect, SolidPart } from '../../index';
import type { XEvent } from './connection';
import type { RoundedRect } from './softEdges';
import { roundedRows } from './windowHints';

export interface ShapeExtension {
  Rectangles(
    operation: number,
    kind: number,
    window: number,
    x: number,
    y: number,
    rectangles: number[][],
    ordering: number,
  ): void;
  SelectInput(window: number, enable: number): void;
  Mask(operation: number, kind: number, window: number, x: number, y: number, mask: number): void;
}

const shapeSet = 0;
const unsorted = 0;

/** What is seen of a window, and what takes the mouse. */
export const shapeKind = { bounding: 0, input: 2 };

export function cutWindow(shape: ShapeExtension, window: number, kind: number, parts: Rect[]) {
  const rows = parts.map(({ x, y, width, height }) => [x, y, width, height]);
  shape.Rectangles(shapeSet, kind, window, 0, 0, rows, unsorted);
}

/** Where the browser paints a part: it rounds the place of each edge. */
export function findPixels({ x, y, width, height, radius }: SolidPart, scale: number): RoundedRect {
  const [left, right] = [Math.round(x * scale), Math.round((x + width) * scale)];
  const [top, bottom] = [Math.round(y * scale), Math.round((y + height) * scale)];
  return { x: left, y: top, width: right - left, height: bottom - top, radius: radius * scale };
}

/** Makes a window whole again. */
export function uncutWindow(shape: ShapeExtension, window: number, kind: number) {
  shape.Mask(shapeSet, kind, window, 0, 0, 0);
}

/**
 * Cuts a window to some parts, again and again: the browser makes its window whole when it moves or resizes
 * it, and window managers do so with their frames.
 */
export class WindowCut {
  /** Null while the window is a plain rectangle. */
  #rows: Rect[] | null = null;

  constructor(
    private readonly id: number,
    private readonly parts: { shape: ShapeExtension | null; scaleFactor: number },
    private readonly kind = shapeKind.bounding,
  ) {}

  set(solid: SolidPart[]): void {
    const { scaleFactor } = this.parts;
    this.setRows(solid.flatMap((part) => roundedRows(findPixels(part, scaleFactor))));
  }

  /** In pixels of the screen. */
  setRows(rows: Rect[]): void {
    const { shape } = this.parts;
    if (!this.#rows) shape?.SelectInput(this.id, 1);
    this.#rows = rows;
    this.#cut();
  }

  end(): void {
    if (!this.#rows) return;
    this.#rows = null;
    if (this.parts.shape) uncutWindow(this.parts.shape, this.id, this.kind);
  }

  receive({ name, kind, shaped }: XEvent): void {
    if (name === 'ShapeNotify' && kind === this.kind && !shaped) this.#cut();
  }

  #cut(): void {
    const { shape } = this.parts;
    if (this.#rows && shape) cutWindow(shape, this.id, this.kind, this.#rows);
  }
}

/** Lets the mouse reach what lies below a window, or not any more. */
export function setClickThrough(shape: ShapeExtension | null, window: number, enabled: boolean) {
  if (!shape) return;
  if (enabled) cutWindow(shape, window, shapeKind.input, []);
  else uncutWindow(shape, window, shapeKind.input);
}
