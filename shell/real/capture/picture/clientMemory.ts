import type { Rect } from '../../../index';
import { answer, type X11Connection } from '../../x11/connection';
import type { SharedMemoryExtension } from '../../x11/drawing';

const allPlanes = 0xffffffff;
const wholePixels = 2;
const pixelBytes = 4;

/** Where a client wants a picture of a whole screen, in memory that it shares with the X server. */
export interface ClientMemory {
  /** The system's number. */
  id: number;
  offset: number;
}

/** Puts a picture into the memory, and `patch` over the rows of it that begin with `patchRow`. */
export type FillMemory = (
  picture: { drawable: number; place: Rect },
  patch: { drawable: number; place: Rect },
  patchRow: number,
) => Promise<void>;

/** The X server lets every program of the same user use such memory. */
export async function createMemoryFilling(x11: X11Connection) {
  const extension = await x11.extension<SharedMemoryExtension>('shm');
  if (!extension) return null;
  const shared = extension;
  let attached: { id: number; segment: number } | null = null;

  function attach({ id }: ClientMemory): number {
    if (attached?.id === id) return attached.segment;
    if (attached) shared.Detach(attached.segment);
    attached = { id, segment: x11.newId() };
    shared.Attach(attached.segment, id, false);
    return attached.segment;
  }

  return (memory: ClientMemory): FillMemory =>
    async (picture, patch, patchRow) => {
      const segment = attach(memory);
      const read = (drawable: number, { x, y, width, height }: Rect, offset: number) =>
        answer((callback) => {
          const from = [drawable, x, y, width, height] as const;
          shared.GetImage(...from, allPlanes, wholePixels, segment, offset, callback);
        });
      const patchOffset = patchRow * picture.place.width * pixelBytes;
      await Promise.all([
        read(picture.drawable, picture.place, memory.offset),
        read(patch.drawable, patch.place, memory.offset + patchOffset),
      ]);
    };
}
