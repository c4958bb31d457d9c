import type { Point, Rect, Size } from '../../../index';
import { X11Connection } from '../../x11/connection';
import type { CompositeExtension, FixesExtension, RenderExtension } from '../../x11/drawing';
import { intersect } from '../../x11/screens';
import type { CaptureView } from '../filter/captureView';
import { type Cutout, followSource } from './captureSource';
import { createClearing } from './clearPicture';
import { type ClientMemory, createMemoryFilling } from './clientMemory';
import { createFitting, measureFit } from './fitPicture';
import { createStillness } from './stillness';

const hasSize = (picture: Size, { width, height }: Size) =>
  picture.width === width && picture.height === height;

/** What one capture gets to see: a picture that keeps its size, whatever happens to its source. */
export interface CapturedPicture {
  readonly size: Size;
  /** The root of all windows, by which a client knows the screen. */
  readonly root: number;
  readonly rootVisual: number;
  readonly showsPointer: boolean;
  /** Whether it was of a window that has closed. A screen may come back. */
  hasEnded(): boolean;
  /**
   * Takes the next picture and answers where it lies; null when all of it is in the client's memory
   * already, which is only done where that is the faster way.
   */
  prepare(memory?: ClientMemory): Promise<({ drawable: number } & Point) | null>;
  /** Converts a place on the screen to the one in the picture. */
  locate(point: Point): Point;
  close(): void;
}

export async function openCapturedPicture(
  display: string,
  { target, showsPointer }: CaptureView,
  listLeftOut: () => number[],
): Promise<CapturedPicture> {
  // The X server frees all that belongs to a capture when its connection closes.
  const x11 = await X11Connection.open(display);
  const drawn = target.kind === 'window' ? target.id : x11.root;
  let hasEnded = false;
  x11.onWindowEvent(drawn, ({ name }) => {
    if (name === 'DestroyNotify') hasEnded = true;
  });
  try {
    const [source, render, composite, fixes] = await Promise.all([
      followSource(x11, target),
      x11.extension<RenderExtension>('render'),
      x11.extension<CompositeExtension>('composite'),
      x11.extension<FixesExtension>('fixes'),
    ]);
    const first = await source();
    if (!first) throw new Error('The screen to record is no longer there');
    if (!render) throw new Error('The X server has no RENDER extension');
    /** Where the latest picture was taken. */
    let { place } = first;
    const size = { width: first.place.width, height: first.place.height };
    const keepSize = createFitting(x11, render, size);
    let clearing: Awaited<ReturnType<typeof createClearing>> | null = null;

    let lendMemory = target.kind === 'monitor' ? await createMemoryFilling(x11) : null;

    async function clear(screen: Cutout, memory?: ClientMemory): Promise<Cutout | null> {
      const leftOut = listLeftOut();
      if (target.kind === 'window' || !composite || leftOut.length === 0) return screen;
      clearing ??= await createClearing(x11, { render: render!, composite, fixes });
      if (!memory || !lendMemory || !hasSize(screen.place, size)) {
        return clearing.clearPicture(screen, leftOut, null);
      }
      try {
        return await clearing.clearPicture(screen, leftOut, lendMemory(memory));
      } catch {
        // The server may refuse to share a client's memory with others.
        lendMemory = null;
        return clear(screen);
      }
    }

    function isUnseen(area: Rect): boolean {
      const { width, height } = intersect(place, area);
      return width === 0 || height === 0 || (clearing?.isLeftOut(area) ?? false);
    }

    // No event reports a moving pointer, so a picture that shows it is always taken.
    const waitWhileStill = showsPointer
      ? null
      : await createStillness(x11, drawn, {
          isUnseen,
          isWindow: target.kind === 'window',
        });

    async function prepare(memory?: ClientMemory) {
      await waitWhileStill?.();
      const found = await source();
      // The client's memory still holds what was seen last of a display that was unplugged.
      if (!found && memory) return null;
      if (found) place = found.place;
      const cleared = found && (await clear(found, memory));
      if (found && !cleared) return null;
      const fitted = await keepSize(cleared);
      return { drawable: fitted.drawable, x: fitted.place.x, y: fitted.place.y };
    }

    await prepare();
    // Without a single picture, the client would wait for one for ever.
    if (hasEnded) throw new Error('The window to record has closed');
    return {
      size,
      root: x11.root,
      rootVisual: x11.rootVisual,
      showsPointer,
      hasEnded: () => hasEnded,
      prepare,
      locate({ x, y }) {
        const fit = measureFit(place, size);
        return {
          x: fit.place.x + (x - place.x) * fit.scale,
          y: fit.place.y + (y - place.y) * fit.scale,
        };
      },
      close: () => x11.close(),
    };
  } catch (error) {
    x11.close();
    throw error;
  }
}
