export interface FrameHolderStart {
  frames: ReadableStream<VideoFrame>;
  output: WritableStream<VideoFrame>;
}

export interface FrameHolder {
  /** When the next frame is handed on, by `Date.now()`. */
  nextFrameAt(): Promise<number>;
}

/** Asks the worker for the time of the next frame. */
const timeWanted = 'time';

/**
 * Gives every frame the size of the first one, because a window that is resized while it is recorded
 * would otherwise end some recorders, and the colours of a screen. Runs in a worker, where a busy
 * page can't hold frames up; its text is all that gets there, so it uses nothing from outside.
 */
function runFrameHolder(): void {
  /** What a window without a picture delivers. */
  const smallestSize = 8;
  const picturesUntilRight = 3;
  let canvas: OffscreenCanvas | null = null;
  let isTimeWanted = false;

  function fitInto(frame: VideoFrame, target: OffscreenCanvas): VideoFrame {
    const context = target.getContext('2d', { alpha: false })!;
    const scale = Math.min(target.width / frame.displayWidth, target.height / frame.displayHeight);
    const [width, height] = [frame.displayWidth * scale, frame.displayHeight * scale];
    context.fillRect(0, 0, target.width, target.height);
    context.drawImage(
      frame,
      (target.width - width) / 2,
      (target.height - height) / 2,
      width,
      height,
    );
    return new VideoFrame(target, { timestamp: frame.timestamp, alpha: 'discard' });
  }

  /** A frame of its own, in the colours of a screen. */
  async function copy(frame: VideoFrame, timestamp = frame.timestamp): Promise<VideoFrame> {
    const { format, colorSpace, visibleRect } = frame;
    if (!format || !visibleRect) return frame.clone();
    const data = new ArrayBuffer(frame.allocationSize());
    const layout = await frame.copyTo(data);
    const { matrix, fullRange } = colorSpace;
    const init: VideoFrameBufferInit & { transfer: ArrayBuffer[] } = {
      format,
      timestamp,
      layout,
      codedWidth: visibleRect.width,
      codedHeight: visibleRect.height,
      colorSpace: { primaries: 'bt709', transfer: 'iec61966-2-1', matrix, fullRange },
      transfer: [data],
    };
    return new VideoFrame(data, init);
  }

  /**
   * Without the filter, the browser says that the colours are those of old television sets. Players
   * would believe that and show them paler. A frame can't be told otherwise, only a copy.
   */
  async function correctColors(frame: VideoFrame): Promise<VideoFrame> {
    if (frame.colorSpace.primaries !== 'smpte170m') return frame;
    const corrected = await copy(frame);
    frame.close();
    return corrected;
  }

  /** An encoder gets the faint colours of the first pictures wrong, so these pass in no time. */
  async function repeat(
    picture: VideoFrame,
    controller: TransformStreamDefaultController<VideoFrame>,
  ) {
    const copies = [];
    while (copies.length < picturesUntilRight) {
      copies.push(await copy(picture, picture.timestamp + (copies.length + 1) * 2000));
    }
    for (const each of [picture, ...copies]) controller.enqueue(each);
  }

  const holder = new TransformStream<VideoFrame, VideoFrame>({
    async transform(frame, controller) {
      const { displayWidth: width, displayHeight: height } = frame;
      if (width < smallestSize || height < smallestSize) {
        frame.close();
        return;
      }
      canvas ??= new OffscreenCanvas(width, height);
      const isAsExpected = width === canvas.width && height === canvas.height;
      const picture = isAsExpected ? await correctColors(frame) : fitInto(frame, canvas);
      if (!isAsExpected) frame.close();
      if (isTimeWanted) {
        isTimeWanted = false;
        postMessage(Date.now());
        await repeat(picture, controller);
      } else {
        controller.enqueue(picture);
      }
    },
  });

  addEventListener('message', ({ data }: MessageEvent<FrameHolderStart | string>) => {
    if (typeof data === 'string') {
      isTimeWanted = true;
      return;
    }
    const { frames, output } = data;
    // Either end may be closed by whoever holds the track.
    frames
      .pipeThrough(holder)
      .pipeTo(output)
      .catch(() => {})
      .finally(() => close());
  });
}

export function startFrameHolder(start: FrameHolderStart): FrameHolder {
  const code = new Blob([`(${runFrameHolder})()`], { type: 'text/javascript' });
  const address = URL.createObjectURL(code);
  const worker = new Worker(address);
  URL.revokeObjectURL(address);
  worker.postMessage(start, [start.frames, start.output]);
  return {
    nextFrameAt: () =>
      new Promise((resolve) => {
        const onTime = ({ data }: MessageEvent<number>) => resolve(data);
        worker.addEventListener('message', onTime, { once: true });
        worker.postMessage(timeWanted);
      }),
  };
}
