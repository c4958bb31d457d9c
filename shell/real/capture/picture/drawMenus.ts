import type { Rect } from '../../../index';
import { belongsTo, findTopLevel, listChildren } from '../../x11/belongsTo';
import type { X11Connection } from '../../x11/connection';
import {
  automatic,
  type CompositeExtension,
  type FixesExtension,
  formatOfDepth,
  paint,
  type RenderExtension,
  withChildren,
} from '../../x11/drawing';
import { intersect } from '../../x11/screens';
import { findWindow } from '../../x11/windowShadow';
import { type Canvas, fitCanvas } from './canvas';
import type { Cutout } from './captureSource';
import { followDrawing } from './stillness';
import { type WindowLayer, WindowLayers } from './windowLayers';

/**
 * Draws over the picture of a window what it has opened: menus, lists, hints and dialogs are windows of
 * their own. What reaches beyond it is cut off.
 */
export async function createMenuDrawing(
  x11: X11Connection,
  window: number,
  composite: CompositeExtension,
): Promise<((picture: Cutout) => Promise<Cutout>) | null> {
  const [render, fixes] = await Promise.all([
    x11.extension<RenderExtension>('render'),
    x11.extension<FixesExtension>('fixes'),
  ]);
  if (!render) return null;
  const layers = new WindowLayers(x11, { render, composite, fixes });
  // The server keeps what the launch bar covers of a menu only if it was told so before the menu is shown.
  const keepWhole = (id: number) => composite.RedirectWindow(id, automatic);
  x11.onEvent(({ name, parent, wid }) => {
    if (name === 'CreateNotify' && parent === x11.root) keepWhole(wid);
  });
  const [frame, all] = await Promise.all([findTopLevel(x11, window), listChildren(x11, x11.root)]);
  // It makes drawing slower, so the recorded window's frame is spared.
  for (const id of all) if (id !== frame) keepWhole(id);
  const followed = new Set<number>();
  let canvas: Canvas | null = null;
  /** The lowest first. */
  let opened: WindowLayer[] = [];
  /** Where the window itself is on the screen. */
  let place: Rect | null = null;
  let lookedAt = -1;

  async function follow({ id }: WindowLayer) {
    if (followed.has(id)) return;
    followed.add(id);
    await followDrawing(x11, id);
  }

  async function findOpened(): Promise<WindowLayer[]> {
    const [shown, topLevel] = await Promise.all([layers.listShown(), findTopLevel(x11, window)]);
    const own = shown.findIndex(({ id }) => id === topLevel);
    // A minimised window keeps its last picture, in which nothing is open.
    const above = own < 0 ? [] : shown.slice(own + 1);
    const isOpened = await Promise.all(
      // It may have closed.
      above.map(({ id }) => belongsTo(x11, id, window).catch(() => false)),
    );
    return above.filter((_, index) => isOpened[index]);
  }

  async function lookAround() {
    const { changeCount } = layers;
    if (lookedAt === changeCount) return;
    lookedAt = changeCount;
    // The window may have closed.
    const finding = findOpened().catch(() => []);
    [opened, place] = await Promise.all([finding, findWindow(x11, window)]);
    await Promise.all(opened.map(follow));
  }

  /** On the canvas everything lies where it does in the window. */
  const copy = ({ drawable, depth, place: { x, y, width, height } }: Cutout): Canvas => {
    const size = { width: x + width, height: y + height };
    canvas = fitCanvas(x11, render, canvas, size);
    const source = x11.newId();
    render.CreatePicture(source, drawable, formatOfDepth(render, depth), withChildren);
    const places = [0, 0, 0, 0, 0, 0, size.width, size.height];
    render.Composite(paint.replace, source, 0, canvas.picture, ...places);
    render.FreePicture(source);
    return canvas;
  };

  return async (picture) => {
    await lookAround();
    if (opened.length === 0 || !place) return picture;
    const target = copy(picture);
    const { width, height } = picture.place;
    const [left, top] = [picture.place.x - place.x, picture.place.y - place.y];
    for (const layer of opened) {
      const { x, y, ...size } = intersect(layer.place, { ...place, width, height });
      const from = [x - layer.place.x + layer.corner.x, y - layer.place.y + layer.corner.y];
      const places = [...from, 0, 0, x + left, y + top, size.width, size.height];
      render.Composite(paint.over, layers.pictureOf(layer), 0, target.picture, ...places);
    }
    await x11.drawn();
    return { ...picture, drawable: target.drawable, depth: target.depth };
  };
}
