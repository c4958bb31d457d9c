import { ScrubReader } from '../../../scene/media/ScrubReader';
import type { PreviewViewStore } from '../previewView';

/** After a seek, an element may give out its old picture for a moment longer. */
const OLD_PICTURE_MS = 50;

/** Shows pictures of the recording while the playhead is dragged, and until the element has its own. */
export class Scrubbing {
  private readonly reader: ScrubReader;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private isShowing = false;

  constructor(
    video: string,
    private readonly options: {
      view: PreviewViewStore;
      /** See `PreviewPainter.showScrubbed`. */
      show(picture: ImageData | null): void;
    },
  ) {
    this.reader = new ScrubReader(video, (picture) => {
      // It may have been on its way when the element found its place.
      if (!options.view.getState().scrubbed) return;
      this.isShowing = true;
      options.show(picture);
    });
    // On a slow computer, this takes a second or two, which the first drag would have to wait.
    this.reader.prepare();
  }

  /** Milliseconds of the recording. False where only the element can show something. */
  look(sourceMs: number): boolean {
    clearTimeout(this.timer);
    const isScrubbed = this.reader.look(sourceMs);
    this.options.view.setState({ scrubbed: isScrubbed ? 'dragged' : null });
    return isScrubbed;
  }

  /** The playhead rests, and the element looks for its place. */
  letElementSeek(): void {
    const { view } = this.options;
    if (view.getState().scrubbed) view.setState({ scrubbed: 'let go' });
  }

  /** The element has found it. */
  rest(): void {
    const { view, show } = this.options;
    this.reader.rest();
    clearTimeout(this.timer);
    if (view.getState().scrubbed) view.setState({ scrubbed: null });
    if (!this.isShowing) return;
    this.timer = setTimeout(() => {
      this.isShowing = false;
      show(null);
    }, OLD_PICTURE_MS);
  }

  close(): void {
    this.rest();
    clearTimeout(this.timer);
    this.reader.close();
  }
}
