/** Follows every decoded frame of the page from its making to its closing. */
interface FrameLedger {
  /** Frames that nobody has closed. */
  readonly open: number;
  readonly closedTwice: number;
}

/**
 * Has to run before the page makes its first frame. The ledger doesn't know an older one, and
 * closing it would count as closing twice.
 */
export function keepFrameLedger(): FrameLedger {
  const open = new Set<VideoFrame>();
  let closedTwice = 0;
  // Taken before the replacements go in, because these still call them.
  const { close, clone } = VideoFrame.prototype;
  VideoFrame.prototype.close = function () {
    if (!open.delete(this)) closedTwice++;
    close.call(this);
  };
  // A clone doesn't pass through the constructor below, so it is entered here.
  VideoFrame.prototype.clone = function () {
    const copy = clone.call(this);
    open.add(copy);
    return copy;
  };
  globalThis.VideoFrame = class extends VideoFrame {
    constructor(image: CanvasImageSource, init?: VideoFrameInit) {
      super(image, init);
      open.add(this);
    }
  } as typeof VideoFrame;
  globalThis.VideoDecoder = class extends VideoDecoder {
    constructor({ output, error }: VideoDecoderInit) {
      super({
        output(frame) {
          open.add(frame);
          output(frame);
        },
        error,
      });
    }
  };
  return {
    get open() {
      return open.size;
    },
    get closedTwice() {
      return closedTwice;
    },
  };
}
