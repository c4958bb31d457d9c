import type { Point, Rect } from '../../../index';
import { followCompositor } from '../../x11/compositor';
import type { X11Connection } from '../../x11/connection';
import { automatic, paint, withChildren } from '../../x11/drawing';
import { contains, intersect } from '../../x11/screens';
import { type Canvas, createCanvas, fitCanvas } from './canvas';
import type { Cutout } from './captureSource';
import type { FillMemory } from './clientMemory';
import { Covers } from './covers';
import { findShade, unshaded } from './findShade';
import { type LayerExtensions, type WindowLayer, WindowLayers } from './windowLayers';

/** While windows move all the time, a picture has to be good enough at some point. */
const mostAttempts = 3;

/** Where in a window its opacity may be measured, in sixths of its size: its middle first. */
const probePlaces = [3, 2, 4, 1, 5];
const probeSize = { width: 8, height: 48 };
const allPlanes = 0xffffffff;
const wholePixels = 2;

/** The bare desktop is looked for at every 16th pixel; smaller gaps between windows don't matter. */
const groundStep = 16;

const isEmpty = ({ width, height }: Rect) => width === 0 || height === 0;

/** Draws a screen as it would look if some windows weren't there. */
export async function createClearing(x11: X11Connection, extensions: LayerExtensions) {
  const { render } = extensions;
  const covers = await Covers.create(x11);
  const layers = new WindowLayers(x11, extensions);
  // From now on the server keeps the covered parts of all windows, until this connection ends.
  extensions.composite.RedirectSubwindows(x11.root, automatic);
  const compositor = followCompositor(x11);
  const [pen, mask, black] = [x11.newId(), x11.newId(), x11.newId()];
  render.CreateSolidFill(black, 0, 0, 0, 1);
  x11.tell('CreateGC', pen, x11.root, { ...withChildren, graphicsExposures: 0 });
  let canvas: Canvas | null = null;
  let probe: Canvas | null = null;
  /** The windows that the picture shall show, and when they were looked at. */
  let shown: WindowLayer[] = [];
  let lookedAt: { changeCount: number; leftOut: number[] } | null = null;

  async function lookAround(leftOut: number[]) {
    const { changeCount } = layers;
    if (lookedAt?.changeCount === changeCount && lookedAt.leftOut === leftOut) return;
    lookedAt = { changeCount, leftOut };
    const [all] = await Promise.all([layers.listShown(), covers.find(leftOut)]);
    shown = all.filter(({ id }) => !covers.includes(id));
  }

  /** There is one for the whole screen. */
  function prepareCanvas({ width, height }: Rect, screen: Rect): Canvas {
    canvas = fitCanvas(x11, render, canvas, screen);
    return { ...canvas, place: { x: 0, y: 0, width, height } };
  }

  /** A point of the screen where the bare desktop is to be seen; any, when windows hide it all. */
  function findGround(screen: Rect, spot: Rect): Point {
    const covered = [spot, ...shown.map((layer) => layer.place)];
    for (let y = screen.y + screen.height - 1; y >= screen.y; y -= groundStep) {
      for (let x = screen.x; x < screen.x + screen.width; x += groundStep) {
        if (!covered.some((rect) => contains(rect, { x, y, width: 1, height: 1 }))) return { x, y };
      }
    }
    return screen;
  }

  /** Where the desktop doesn't tell its background, it mostly has a single colour. */
  function extendGround(
    { drawable }: Canvas,
    { x, y, width, height }: Rect,
    screen: Cutout,
    ground: Point,
  ) {
    const copy = (from: Point, to: Point, columns: number, rows: number, source = drawable) =>
      x11.tell('CopyArea', source, drawable, pen, from.x, from.y, to.x, to.y, columns, rows);
    const start = { x, y };
    copy(ground, start, 1, 1, screen.drawable);
    for (let done = 1; done < width; done *= 2) {
      copy(start, { x: x + done, y }, Math.min(done, width - done), 1);
    }
    for (let done = 1; done < height; done *= 2) {
      copy(start, { x, y: y + done }, width, Math.min(done, height - done));
    }
  }

  /** Without a compositor, all windows are opaque. */
  const hides = ({ depth, shade, place }: WindowLayer, spot: Rect) =>
    contains(place, spot) &&
    (!compositor.render || (depth !== 32 && (shade.isDark || shade.opacity === 1)));

  /** `spot` is a place on the screen, the canvas begins at `corner` of it. */
  function drawWindow(
    target: Canvas,
    spot: Rect,
    corner: Point,
    layer: WindowLayer,
    shade = layer.shade,
  ) {
    const part = intersect(layer.place, spot);
    if (isEmpty(part)) return;
    const { x, y, width, height } = part;
    const source = [x - layer.place.x + layer.corner.x, y - layer.place.y + layer.corner.y];
    const place = [x - corner.x, y - corner.y, width, height];
    const picture = layers.pictureOf(layer);
    const operator = compositor.render ? paint.over : paint.replace;
    const { isDark, opacity } = compositor.render ? shade : unshaded;
    if (isDark)
      render.Composite(operator, black, picture, target.picture, 0, 0, ...source, ...place);
    render.CreateSolidFill(mask, 0, 0, 0, opacity);
    render.Composite(operator, picture, mask, target.picture, ...source, 0, 0, ...place);
    render.FreePicture(mask);
  }

  /** Draws the desktop with some of its windows, the lowest first. */
  async function draw(
    target: Canvas,
    spot: Rect,
    corner: Point,
    screen: Cutout,
    windows: WindowLayer[],
  ) {
    const ground = windows.findLastIndex((layer) => hides(layer, spot));
    if (ground < 0) {
      const wallpaper = await layers.wallpaper();
      const [x, y] = [spot.x - corner.x, spot.y - corner.y];
      if (wallpaper === null) {
        extendGround(target, { ...spot, x, y }, screen, findGround(screen.place, spot));
      } else {
        const places = [spot.x, spot.y, 0, 0, x, y, spot.width, spot.height];
        render.Composite(paint.replace, wallpaper, 0, target.picture, ...places);
      }
    }
    for (const layer of windows.slice(Math.max(0, ground))) {
      drawWindow(target, spot, corner, layer);
    }
  }

  /** Parts of a window that nothing covers. */
  function listProbes({ place }: WindowLayer, above: Rect[], screen: Rect): Rect[] {
    const probes = probePlaces.flatMap((down) =>
      probePlaces.map((right) => ({
        x: Math.round(place.x + (place.width * right) / 6),
        y: Math.round(place.y + (place.height * down) / 6),
        ...probeSize,
      })),
    );
    const isFree = (probe: Rect) => above.every((rect) => isEmpty(intersect(rect, probe)));
    return probes.filter((probe) => contains(screen, probe) && isFree(probe));
  }

  /** Compares what the compositor shows of a window with the window itself. */
  async function measureShade(layer: WindowLayer, spot: Rect, screen: Cutout) {
    const index = shown.indexOf(layer);
    const above = [spot, ...shown.slice(index + 1).map(({ place }) => place)];
    const probes = listProbes(layer, above, screen.place);
    const place = probes[layer.probe % probes.length];
    if (!place) return;
    probe ??= createCanvas(x11, render, probeSize);
    const { drawable } = probe;
    const read = async (from: number, { x, y }: Point) => {
      const part = [from, x, y, probeSize.width, probeSize.height, allPlanes];
      return (await x11.ask<{ data: Buffer }>('GetImage', wholePixels, ...part)).data;
    };
    await draw(probe, place, place, screen, shown.slice(0, index));
    const lower = read(drawable, { x: 0, y: 0 });
    drawWindow(probe, place, place, layer, unshaded);
    const upper = read(drawable, { x: 0, y: 0 });
    const [seen, own, below] = await Promise.all([read(screen.drawable, place), upper, lower]);
    if (!layer.own) {
      layer.own = own;
      return;
    }
    // A compositor shows changes a moment later, and until then anything could be taken for a mix.
    const shade = layer.own.equals(own) ? findShade(seen, own, below) : null;
    layer.shade = shade ?? layer.shade;
    if (shade?.isDark === false) return;
    // Elsewhere it may be clear that something shines through.
    layer.own = null;
    layer.probe += 1;
  }

  /** Null when all of the picture is in the client's memory instead. */
  async function clearPicture(
    picture: Cutout,
    leftOut: number[],
    fillMemory: FillMemory | null,
  ): Promise<Cutout | null> {
    const { drawable, place } = picture;
    for (let attempt = 1; ; attempt += 1) {
      await lookAround(leftOut);
      const cover = covers.place();
      const spot = cover && intersect(cover, place);
      if (!spot || isEmpty(spot)) return picture;
      // To draw the whole screen anew would cost as much as reading it. In memory whole rows follow each other.
      const area = fillMemory ? { ...place, y: spot.y, height: spot.height } : place;
      const { x, y, width, height } = area;
      const target = prepareCanvas(area, place);
      x11.tell('CopyArea', drawable, target.drawable, pen, x, y, 0, 0, width, height);
      if (compositor.render) {
        // The lowest first, also of those that are hidden: they shine through once another one is dimmed.
        const beneath = shown.filter((layer) => !isEmpty(intersect(layer.place, spot)));
        // The screen may just have become smaller.
        for (const layer of beneath) await measureShade(layer, spot, picture).catch(() => {});
      }
      await draw(target, spot, area, picture, shown);
      // The server has then also reported everything that happened before the copy.
      if (fillMemory) await fillMemory(picture, target, y - place.y);
      else await x11.drawn();
      if (lookedAt?.changeCount === layers.changeCount || attempt === mostAttempts) {
        return fillMemory ? null : target;
      }
    }
  }

  return {
    clearPicture,
    /** Whether what is shown there lies within the windows that are left out. */
    isLeftOut(area: Rect): boolean {
      const cover = covers.place();
      return cover !== null && contains(cover, area);
    },
  };
}
