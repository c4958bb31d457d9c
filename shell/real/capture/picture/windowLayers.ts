import type { Point, Rect, Size } from '../../../index';
import { eventMask, type X11Connection, type XEvent } from '../../x11/connection';
import {
  type CompositeExtension,
  type FixesExtension,
  formatOfDepth,
  type RenderExtension,
} from '../../x11/drawing';
import { intersect } from '../../x11/screens';
import { type Shade, unshaded } from './findShade';
import { drawGnomeWallpaper } from './gnomeWallpaper';

const viewable = 2;
const inputOnly = 2;
const wholeShape = 0;
const wallpaperProperty = '_XROOTPMAP_ID';

/** GNOME's window manager keeps hidden windows below one with such a name. */
const curtainName = 'guard window';

/** Events after which the desktop may look different. Others, as wishes of programs, change nothing. */
const changesOfWindows = new Set([
  'CirculateNotify',
  'ConfigureNotify',
  'DestroyNotify',
  'MapNotify',
  'ReparentNotify',
  'ShapeNotify',
  'UnmapNotify',
]);

/** One of the windows that lie on the desktop, with its frame. */
export interface WindowLayer {
  readonly id: number;
  state: 'unknown' | 'hidden' | 'shown';
  isCurtain: boolean;
  /** The part that is seen: frames can reach further, to be caught more easily. */
  place: Rect;
  /** Where that part begins in the window's picture. */
  corner: Point;
  /** The size of the whole window without its border. */
  size: Size;
  borderWidth: number;
  depth: number;
  /** A compositor may dim windows that don't have the keys. */
  shade: Shade;
  /** Which of its places is compared for that, and what was there in the last picture. */
  probe: number;
  own: Buffer | null;
  /** The server's number for what it looks like; null until it is needed. */
  picture: number | null;
}

interface Geometry extends Size {
  xPos: number;
  yPos: number;
  borderWidth: number;
  depth: number;
}

export interface LayerExtensions {
  render: RenderExtension;
  composite: CompositeExtension;
  fixes: FixesExtension | null;
}

/** The windows of the desktop, each whole once the server keeps its covered parts. */
export class WindowLayers {
  readonly #x11: X11Connection;
  readonly #extensions: LayerExtensions;
  readonly #layers = new Map<number, WindowLayer>();
  /** How often the desktop may have got another look. */
  changeCount = 0;
  /** Undefined until it has been looked for. */
  #wallpaper: number | null | undefined;

  constructor(x11: X11Connection, extensions: LayerExtensions) {
    this.#x11 = x11;
    this.#extensions = extensions;
    x11.onEvent((event) => this.#receive(event));
    x11.selectEvents(x11.root, eventMask.substructureNotify | eventMask.propertyChange);
  }

  /** From the bottom up. */
  async listShown(): Promise<WindowLayer[]> {
    const { children } = await this.#x11.ask<{ children: number[] }>('QueryTree', this.#x11.root);
    const layers = await Promise.all(children.map((id) => this.#layers.get(id) ?? this.#read(id)));
    const curtain = layers.findLastIndex(({ isCurtain }) => isCurtain);
    return layers.slice(curtain + 1).filter(({ state }) => state === 'shown');
  }

  pictureOf(layer: WindowLayer): number {
    if (layer.picture !== null) return layer.picture;
    const { render, composite, fixes } = this.#extensions;
    const [pixmap, picture, shape] = [this.#x11.newId(), this.#x11.newId(), this.#x11.newId()];
    composite.NameWindowPixmap(layer.id, pixmap);
    render.CreatePicture(picture, pixmap, formatOfDepth(render, layer.depth));
    this.#x11.tell('FreePixmap', pixmap);
    if (fixes) {
      fixes.CreateRegionFromWindow(shape, layer.id, wholeShape);
      fixes.SetPictureClipRegion(picture, shape, layer.borderWidth, layer.borderWidth);
      fixes.DestroyRegion(shape);
    }
    layer.picture = picture;
    return picture;
  }

  /** Null where the desktop has none, or draws it in a way of its own. */
  async wallpaper(): Promise<number | null> {
    if (this.#wallpaper !== undefined) return this.#wallpaper;
    const { render } = this.#extensions;
    const [pixmap] = await this.#x11.getNumbers(this.#x11.root, wallpaperProperty);
    if (!pixmap) {
      this.#wallpaper = await drawGnomeWallpaper(this.#x11, render).catch(() => null);
      return this.#wallpaper;
    }
    this.#wallpaper = this.#x11.newId();
    render.CreatePicture(this.#wallpaper, pixmap, render.rgb24, { repeat: 1 });
    return this.#wallpaper;
  }

  async #read(id: number): Promise<WindowLayer> {
    const layer: WindowLayer = {
      id,
      state: 'unknown',
      isCurtain: false,
      place: { x: 0, y: 0, width: 0, height: 0 },
      corner: { x: 0, y: 0 },
      size: { width: 0, height: 0 },
      borderWidth: 0,
      depth: 24,
      shade: unshaded,
      probe: 0,
      own: null,
      picture: null,
    };
    this.#layers.set(id, layer);
    // It may have closed.
    return Object.assign(layer, await this.#describe(id).catch(() => null));
  }

  async #describe(id: number): Promise<Partial<WindowLayer>> {
    const [{ klass, mapState }, geometry] = await Promise.all([
      this.#x11.ask<{ klass: number; mapState: number }>('GetWindowAttributes', id),
      this.#x11.ask<Geometry>('GetGeometry', id),
    ]);
    if (klass === inputOnly) {
      const name = await this.#x11.getProperty(id, 'WM_NAME');
      return { state: 'hidden', isCurtain: name.includes(curtainName) };
    }
    if (mapState !== viewable) return { state: 'hidden' };
    const { xPos, yPos, borderWidth, depth } = geometry;
    const seen = await this.#findSeen(id, geometry);
    return {
      state: 'shown',
      place: { ...seen, x: xPos + seen.x, y: yPos + seen.y },
      corner: { x: seen.x, y: seen.y },
      size: { width: geometry.width, height: geometry.height },
      borderWidth,
      depth,
    };
  }

  /** The part of a window that isn't the invisible edge of its frame. */
  async #findSeen(id: number, { width, height, borderWidth }: Geometry): Promise<Rect> {
    const { children } = await this.#x11.ask<{ children: number[] }>('QueryTree', id);
    const extents = await Promise.all(
      children.map((child) => this.#x11.getNumbers(child, '_NET_FRAME_EXTENTS')),
    );
    const whole = { x: 0, y: 0, width: width + 2 * borderWidth, height: height + 2 * borderWidth };
    const framed = extents.findIndex(({ length }) => length === 4);
    if (framed < 0) return whole;
    const [left, right, top, bottom] = extents[framed] as [number, number, number, number];
    const inner = await this.#x11.ask<Geometry>('GetGeometry', children[framed]);
    const seen = {
      x: inner.xPos - left,
      y: inner.yPos - top,
      width: inner.width + left + right,
      height: inner.height + top + bottom,
    };
    return intersect(whole, seen);
  }

  #receive(event: XEvent): void {
    if (event.name === 'PropertyNotify' && event.atom === this.#x11.atom(wallpaperProperty)) {
      this.#wallpaper = undefined;
    }
    const isFocus = event.atom === this.#x11.atom('_NET_ACTIVE_WINDOW');
    if (!isFocus && !changesOfWindows.has(event.name ?? '')) return;
    this.changeCount += 1;
    // Here `wid` is the parent, which was listened to, and `wid1` the window that has changed.
    const isPlaced = event.name === 'ConfigureNotify';
    const layer = this.#layers.get(isPlaced ? Number(event.wid1) : event.wid);
    if (!layer) return;
    const { x, y, width, height } = event as XEvent & Rect;
    if (isPlaced && width === layer.size.width && height === layer.size.height) {
      layer.place = { ...layer.place, x: x + layer.corner.x, y: y + layer.corner.y };
      return;
    }
    // The window has another size or is gone. It is read again when it is needed.
    this.#layers.delete(layer.id);
    if (layer.picture !== null) this.#extensions.render.FreePicture(layer.picture);
  }
}
