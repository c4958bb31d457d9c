import type { Rect, Size } from '../../../index';
import { eventMask, type X11Connection, type XEvent } from '../../x11/connection';
import {
  automatic,
  type CompositeExtension,
  type FixesExtension,
  formatOfDepth,
  type RenderExtension,
} from '../../x11/drawing';

const viewable = 2;
const inputOnly = 2;
const wholeShape = 0;
const wallpaperProperty = '_XROOTPMAP_ID';

/** One of the windows that lie on the desktop, with its frame. */
export interface WindowLayer {
  readonly id: number;
  state: 'unknown' | 'hidden' | 'shown';
  /** It takes input but has no picture. */
  isInvisible: boolean;
  place: Rect;
  borderWidth: number;
  depth: number;
  /** What lies below it shines through. */
  isTransparent: boolean;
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

function withBorder(corner: { x: number; y: number }, size: Size, border: number): Rect {
  return { ...corner, width: size.width + 2 * border, height: size.height + 2 * border };
}

/** The windows of the desktop, each whole, also where others cover it. */
export class WindowLayers {
  readonly #x11: X11Connection;
  readonly #extensions: LayerExtensions;
  readonly #layers = new Map<number, WindowLayer>();
  /** Without one, the screen shows nothing through a window. */
  readonly #hasCompositor: boolean;
  /** Undefined until it has been looked for. */
  #wallpaper: number | null | undefined;

  private constructor(x11: X11Connection, extensions: LayerExtensions, hasCompositor: boolean) {
    this.#x11 = x11;
    this.#extensions = extensions;
    this.#hasCompositor = hasCompositor;
    x11.onEvent((event) => this.#receive(event));
    x11.selectEvents(x11.root, eventMask.substructureNotify | eventMask.propertyChange);
    // From now on the server keeps their covered parts, until this connection ends.
    extensions.composite.RedirectSubwindows(x11.root, automatic);
  }

  static async open(x11: X11Connection, extensions: LayerExtensions): Promise<WindowLayers> {
    const compositor = await x11.ask<number>('GetSelectionOwner', x11.atom('_NET_WM_CM_S0'));
    return new WindowLayers(x11, extensions, compositor !== 0);
  }

  /** From the bottom up. */
  async listShown(): Promise<WindowLayer[]> {
    const { children } = await this.#x11.ask<{ children: number[] }>('QueryTree', this.#x11.root);
    const layers = await Promise.all(children.map((id) => this.#layers.get(id) ?? this.#read(id)));
    const shown = layers.filter(({ state }) => state === 'shown');
    // Some window managers keep hidden windows below an invisible one that covers the screen.
    const { width, height } = this.#x11.rootSize;
    const curtain = shown.findLastIndex(
      ({ isInvisible, place }) => isInvisible && place.width >= width && place.height >= height,
    );
    return shown.slice(curtain + 1).filter(({ isInvisible }) => !isInvisible);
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
    const [pixmap] = await this.#x11.getNumbers(this.#x11.root, wallpaperProperty);
    if (!pixmap) {
      this.#wallpaper = null;
      return null;
    }
    const { render } = this.#extensions;
    this.#wallpaper = this.#x11.newId();
    render.CreatePicture(this.#wallpaper, pixmap, render.rgb24, { repeat: 1 });
    return this.#wallpaper;
  }

  async #read(id: number): Promise<WindowLayer> {
    const layer: WindowLayer = {
      id,
      state: 'unknown',
      isInvisible: false,
      place: { x: 0, y: 0, width: 0, height: 0 },
      borderWidth: 0,
      depth: 24,
      isTransparent: false,
      picture: null,
    };
    this.#layers.set(id, layer);
    const [attributes, geometry] = await Promise.all([
      this.#x11.ask<{ klass: number; mapState: number }>('GetWindowAttributes', id),
      this.#x11.ask<Geometry>('GetGeometry', id),
    ]).catch(() => [null, null]);
    if (!attributes || !geometry) return layer;
    const { xPos: x, yPos: y, borderWidth, depth } = geometry;
    return Object.assign(layer, {
      state: attributes.mapState === viewable ? 'shown' : 'hidden',
      isInvisible: attributes.klass === inputOnly,
      place: withBorder({ x, y }, geometry, borderWidth),
      borderWidth,
      depth,
      isTransparent: depth === 32 && this.#hasCompositor,
    });
  }

  #receive(event: XEvent): void {
    if (event.name === 'PropertyNotify' && event.atom === this.#x11.atom(wallpaperProperty)) {
      this.#wallpaper = undefined;
    }
    // Of such an event, `wid` is the window that was listened to.
    const isPlaced = event.name === 'ConfigureNotify';
    const layer = this.#layers.get(isPlaced ? Number(event.wid1) : event.wid);
    if (!layer) return;
    if (isPlaced && layer.state !== 'unknown') {
      const { x, y, width, height, borderWidth } = event as XEvent & Rect & { borderWidth: number };
      const place = withBorder({ x, y }, { width, height }, borderWidth);
      const isMoved = place.width === layer.place.width && place.height === layer.place.height;
      layer.place = place;
      if (isMoved) return;
    }
    // Its picture is of another size now, or none; what is needed is read again.
    this.#layers.delete(layer.id);
    if (layer.picture !== null) this.#extensions.render.FreePicture(layer.picture);
  }
}
