import type { SolidPart } from '../../index';
import type { XEvent } from './connection';
import { scaleRect } from './screens';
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
const shapeBounding = 0;
const shapeInput = 2;
const unsorted = 0;

/** Cuts a window to some parts, again and again: the browser makes it whole when it moves or resizes it. */
export class WindowCut {
  /** Null while the window is a plain rectangle. */
  #rows: number[][] | null = null;

  constructor(
    private readonly id: number,
    private readonly parts: { shape: ShapeExtension | null; scaleFactor: number },
  ) {}

  set(solid: SolidPart[]): void {
    const { shape, scaleFactor } = this.parts;
    const rows = solid.flatMap((part) =>
      roundedRows({ ...scaleRect(part, scaleFactor), radius: part.radius * scaleFactor }),
    );
    if (!this.#rows) shape?.SelectInput(this.id, 1);
    this.#rows = rows.map(({ x, y, width, height }) => [x, y, width, height]);
    this.#cut();
  }

  receive({ name, kind, shaped }: XEvent): void {
    if (name === 'ShapeNotify' && kind === shapeBounding && !shaped) this.#cut();
  }

  #cut(): void {
    if (!this.#rows) return;
    this.parts.shape?.Rectangles(shapeSet, shapeBounding, this.id, 0, 0, this.#rows, unsorted);
  }
}

/** Lets the mouse reach what lies below a window, or not any more. */
export function setClickThrough(shape: ShapeExtension | null, window: number, enabled: boolean) {
  if (enabled) shape?.Rectangles(shapeSet, shapeInput, window, 0, 0, [], unsorted);
  else shape?.Mask(shapeSet, shapeInput, window, 0, 0, 0);
}
