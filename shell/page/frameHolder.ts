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
  let memory = new ArrayBuffer(0);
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

  /**
   * Encoders forget colours that lie one step beside grey, at first and at every key picture, and the
   * film would change its tint there. Even steps stay. The browser has rounded them all down.
   */
  function makeColorsEven(colors: Uint32Array): void {
    for (let index = 0; index < colors.length; index += 1) {
      const four = colors[index]!;
      colors[index] = four + (four & 0x01010101);
    }
  }

  /**
   * The browser says of a captured picture that its colours are those of old television sets. Players
   * would believe that and show them paler. A frame can't be told otherwise, only a copy.
   */
  async function correctColors(frame: VideoFrame): Promise<VideoFrame> {
    const { format, timestamp, colorSpace, visibleRect } = frame;
    if (!format || !visibleRect) return frame;
    const size = frame.allocationSize();
    if (memory.byteLength !== size) memory = new ArrayBuffer(size);
    const layout = await frame.copyTo(memory);
    frame.close();
    const { matrix, fullRange } = colorSpace;
    if (format === 'I420' && !fullRange) {
      const start = Math.ceil(layout[1]!.offset / 4) * 4;
      makeColorsEven(new Uint32Array(memory, start, Math.floor((size - start) / 4)));
    }
    return new VideoFrame(memory, {
      format,
      timestamp,
      layout,
      codedWidth: visibleRect.width,
      codedHeight: visibleRect.height,
      colorSpace: { primaries: 'bt709', transfer: 'iec61966-2-1', matrix, fullRange },
    });
  }

  const holder = new TransformStream<VideoFrame, VideoFrame>({
    async transform(frame, controller) {
      const { displayWidth: width, displayHeight: height } = frame;
      if (width < smallestSize || height < smallestSize) {
        frame.close();
        return;
      }
      canvas ??= new OffscreenCanvas(width, height);
      const picture = await correctColors(frame);
      if (width === canvas.width && height === canvas.height) {
        controller.enqueue(picture);
      } else {
        controller.enqueue(fitInto(picture, canvas));
        picture.close();
      }
      if (isTimeWanted) postMessage(Date.now());
      isTimeWanted = false;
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
