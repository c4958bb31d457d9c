export interface FrameHolderStart {
  frames: ReadableStream<VideoFrame>;
  output: WritableStream<VideoFrame>;
}

/**
 * Gives every frame the size of the first one: a window that is resized while it is recorded would
 * otherwise end some recorders. Runs in a worker, where a busy page can't hold frames up; its text
 * is all that gets there, so it uses nothing from outside.
 */
function runFrameHolder(): void {
  /** What a window without a picture delivers. */
  const smallestSize = 8;
  let canvas: OffscreenCanvas | null = null;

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

  const holder = new TransformStream<VideoFrame, VideoFrame>({
    transform(frame, controller) {
      const { displayWidth: width, displayHeight: height } = frame;
      if (width < smallestSize || height < smallestSize) {
        frame.close();
        return;
      }
      canvas ??= new OffscreenCanvas(width, height);
      if (width === canvas.width && height === canvas.height) {
        controller.enqueue(frame);
        return;
      }
      controller.enqueue(fitInto(frame, canvas));
      frame.close();
    },
  });

  addEventListener('message', ({ data }: MessageEvent<FrameHolderStart>) => {
    const { frames, output } = data;
    // Either end may be closed by whoever holds the track.
    frames
      .pipeThrough(holder)
      .pipeTo(output)
      .catch(() => {})
      .finally(() => close());
  });
}

export function startFrameHolder(start: FrameHolderStart): Worker {
  const code = new Blob([`(${runFrameHolder})()`], { type: 'text/javascript' });
  const address = URL.createObjectURL(code);
  const worker = new Worker(address);
  URL.revokeObjectURL(address);
  worker.postMessage(start, [start.frames, start.output]);
  return worker;
}
