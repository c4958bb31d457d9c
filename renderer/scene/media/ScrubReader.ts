import { resolveLocalMediaPath } from './mediaReferences';
import type { ScrubAnswer, ScrubRequest } from './scrubMessages';

/**
 * Finds pictures of a video while its playhead is dragged. A media element answers only with the exact
 * one, which takes it up to a second. This gives out what is quickly there, and then whatever is nearer.
 */
export class ScrubReader {
  private worker: Worker | null = null;
  private isUnable: boolean;

  constructor(
    private readonly url: string,
    /** The picture is gone afterwards. */
    private readonly show: (picture: ImageData) => void,
  ) {
    this.isUnable = resolveLocalMediaPath(url) === null;
  }

  /** Opens the file, which takes a moment. */
  prepare(): void {
    if (this.worker || this.isUnable) return;
    this.worker = new Worker(new URL('./scrub.worker.ts', import.meta.url), { type: 'module' });
    this.worker.onmessage = ({ data }: MessageEvent<ScrubAnswer>) => {
      if (data.kind === 'unable') {
        this.close();
        return;
      }
      this.show(new ImageData(data.pixels, data.width, data.height));
      this.tell({ kind: 'shown', pixels: data.pixels }, [data.pixels.buffer]);
    };
    this.tell({ kind: 'open', url: this.url });
  }

  /**
   * Milliseconds of the video. Can be called as often as the playhead moves. Answers whether pictures can
   * be expected.
   */
  look(momentMs: number): boolean {
    this.prepare();
    this.tell({ kind: 'look', momentMs });
    return !this.isUnable;
  }

  /** The playhead rests, and others show its picture. */
  rest(): void {
    this.tell({ kind: 'rest' });
  }

  close(): void {
    this.isUnable = true;
    this.worker?.terminate();
    this.worker = null;
  }

  private tell(request: ScrubRequest, transfer: Transferable[] = []): void {
    this.worker?.postMessage(request, transfer);
  }
}
