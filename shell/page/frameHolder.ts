import { makeColorsEven } from './makeColorsEven';

interface FrameHolderStart {
  frames: ReadableStream<VideoFrame>;
  output: WritableStream<VideoFrame>;
  /** Frames come only when something changes, as from a Wayland desktop. */
  isSparse: boolean;
}

export interface FrameHolder {
  /** Hands nothing on until the next frame is asked for: a recorder's first one is then known. */
  hold(): Promise<void>;
  /**
   * When the next frame was taken, by `Date.now()`. A frame that comes a little after `since` counts as
   * taken then, so that what is recorded can begin at a given moment.
   */
  nextFrameAt(since?: number): Promise<number>;
  /**
   * From now on frames come in the colours that the browser gives them, for a recorder that corrects them
   * itself. That saves two copies of each.
   */
  keepColors(): void;
  /** By `Date.now()`. Frames of cameras and screens have one clock; others count when they arrive. */
  takenAt(frame: FrameTime): number;
}

export interface FrameTime {
  /** By the frame's own clock. */
  takenMs: number;
  /** By `Date.now()`. */
  arrivedAt: number;
}

/** A number also asks for the next frame. It is `since` by the frames' own clock. */
type Order = 'hold' | 'next' | 'keepColors' | number;

/** Frames that take the place of those so far. */
interface Successor {
  successor: ReadableStream<VideoFrame>;
}

/** A frame that seems to have been on its way for longer has a clock of its own. */
const longestWayMs = 2000;

/**
 * Gives every frame the size of the first one, because some recorders end when a recorded window is
 * resized, and corrects its colours. Runs in a worker, where a busy page can't hold frames up. Only the
 * text of this function gets there, so it uses nothing from outside but what it is given.
 */
function runFrameHolder(evenColors: typeof makeColorsEven): void {
  /** Smaller frames come from a window that has no picture. */
  const smallestSize = 8;
  /** A recorder needs a picture now and then, or it keeps the sound to itself. */
  const longestGapMs = 500;
  /** How often it is checked whether the last picture is due again. A held recording begins this late at most. */
  const lookMs = 50;
  /** A first frame that comes later than this isn't dated back: before it, there was nothing to be seen. */
  const longestDelayMs = 1500;
  /** After a gap between two looks, the computer has slept or the program stood still. */
  const watch = { eachMs: 500, gapMs: 5000, patientLooks: 6, lastLook: 20, stalledMs: 2000 };
  let looksSinceGap = watch.lastLook;
  let lookedAt = Date.now();
  let arrivedMs = 0;
  let successor: ReadableStream<VideoFrame> | null = null;
  let endFrames = new AbortController();
  let memory = new ArrayBuffer(0);
  let canvas: OffscreenCanvas | null = null;
  let order: 'hold' | 'next' | null = null;
  let keepsColors = false;
  let sinceMs = Number.NaN;
  /** The picture in the memory, which is seen until the next one comes; null while it is written. */
  let seen: { frame: VideoFrameBufferInit; since: number } | null = null;
  let lastTimestamp = Number.NEGATIVE_INFINITY;
  let handedOnAt = 0;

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
   * The browser marks captured pictures with the colours of old television sets, and players would show
   * them paler. The mark of a frame can't be changed, so this makes a copy with the right one.
   */
  async function correctColors(frame: VideoFrame): Promise<VideoFrame> {
    const { format, timestamp, colorSpace, visibleRect } = frame;
    if (!format || !visibleRect) return frame;
    const size = frame.allocationSize();
    if (memory.byteLength !== size) memory = new ArrayBuffer(size);
    seen = null;
    const layout = await frame.copyTo(memory);
    frame.close();
    const { matrix, fullRange } = colorSpace;
    if (format === 'I420' && !fullRange) evenColors(memory, layout[1]!.offset);
    const copy: VideoFrameBufferInit = {
      format,
      // The picture before may have been repeated with a later time. Recorders need growing times.
      timestamp: Math.max(timestamp, lastTimestamp + 1),
      layout,
      codedWidth: visibleRect.width,
      codedHeight: visibleRect.height,
      colorSpace: { primaries: 'bt709', transfer: 'iec61966-2-1', matrix, fullRange },
    };
    seen = { frame: copy, since: performance.now() };
    return new VideoFrame(memory, copy);
  }

  type Output = TransformStreamDefaultController<VideoFrame>;

  /** Gives the first frame the time at which the recording was to begin. */
  function dateBack(picture: VideoFrame): VideoFrame {
    const delayMs = picture.timestamp / 1000 - sinceMs;
    if (!(delayMs > 0 && delayMs < longestDelayMs)) return picture;
    const earlier = new VideoFrame(picture, { timestamp: Math.round(sinceMs * 1000) });
    picture.close();
    return earlier;
  }

  function handOn(next: VideoFrame, output: Output): void {
    const picture = order === 'next' ? dateBack(next) : next;
    const { displayWidth: width, displayHeight: height, timestamp } = picture;
    canvas ??= new OffscreenCanvas(width, height);
    if (width === canvas.width && height === canvas.height) {
      output.enqueue(picture);
    } else {
      output.enqueue(fitInto(picture, canvas));
      picture.close();
    }
    lastTimestamp = timestamp;
    handedOnAt = performance.now();
    if (order !== 'next') return;
    order = null;
    postMessage({ takenMs: timestamp / 1000, arrivedAt: Date.now() } satisfies FrameTime);
  }

  /** Hands the last picture on once more, as if it had been taken now. */
  function repeat(output: Output): void {
    const now = performance.now();
    const isWanted = order === 'next' || (order === null && now - handedOnAt >= longestGapMs);
    if (!seen || !isWanted) return;
    const timestamp = seen.frame.timestamp + Math.round((now - seen.since) * 1000);
    handOn(new VideoFrame(memory, { ...seen.frame, timestamp }), output);
  }

  /**
   * A capture may send nothing any more after such a gap. At other times that is no fault: a window may
   * have been minimised.
   */
  function look(): void {
    const hasSlept = Date.now() - lookedAt > watch.gapMs;
    lookedAt = Date.now();
    looksSinceGap = hasSlept ? 0 : looksSinceGap + 1;
    if (looksSinceGap < watch.patientLooks || looksSinceGap > watch.lastLook) return;
    if (performance.now() - arrivedMs < watch.stalledMs) return;
    looksSinceGap = watch.lastLook;
    postMessage('stalled');
  }

  async function follow({ frames, output, isSparse }: FrameHolderStart): Promise<void> {
    if (!isSparse) setInterval(look, watch.eachMs);
    for (let next: typeof successor = frames; next; next = successor) {
      successor = null;
      endFrames = new AbortController();
      const options = { preventClose: true, preventAbort: true, signal: endFrames.signal };
      // The recorder or the capture may close its end of the stream at any time, which is no failure.
      await next
        .pipeThrough(createHolder(isSparse))
        .pipeTo(output, options)
        .catch(() => {});
    }
    await output.close().catch(() => {});
    postMessage('ended');
    close();
  }

  const createHolder = (isSparse: boolean) =>
    new TransformStream<VideoFrame, VideoFrame>({
      start(output) {
        if (isSparse) setInterval(repeat, lookMs, output);
      },
      async transform(frame, output) {
        arrivedMs = performance.now();
        const isUnwanted = order === 'hold' && !isSparse;
        const { displayWidth: width, displayHeight: height } = frame;
        if (isUnwanted || width < smallestSize || height < smallestSize) {
          frame.close();
          return;
        }
        // The first one may have to be dated back, but the browser keeps the time of what it has captured
        // itself. The last one is repeated from its copy.
        const needsCopy = !keepsColors || isSparse || order === 'next';
        const picture = needsCopy ? await correctColors(frame) : frame;
        if (order === 'hold') picture.close();
        else handOn(picture, output);
      },
    });

  addEventListener('message', ({ data }: MessageEvent<FrameHolderStart | Successor | Order>) => {
    if (data === 'keepColors') {
      keepsColors = true;
    } else if (typeof data !== 'object') {
      sinceMs = typeof data === 'number' ? data : Number.NaN;
      order = typeof data === 'number' ? 'next' : data;
      if (order === 'hold') postMessage(null);
    } else if ('successor' in data) {
      successor = data.successor;
      endFrames.abort();
    } else {
      void follow(data);
    }
  });
}

/** `clockZero` is the moment from which frames count their time, by `Date.now()`. */
export function startFrameHolder(
  start: FrameHolderStart,
  clockZero: number,
  /** No frames come any more, although the capture goes on. */
  onStalled = () => {},
): FrameHolder & { goOnWith(frames: ReadableStream<VideoFrame>): void } {
  const code = new Blob([`(${runFrameHolder})(${makeColorsEven})`], { type: 'text/javascript' });
  const address = URL.createObjectURL(code);
  const worker = new Worker(address);
  URL.revokeObjectURL(address);
  worker.postMessage(start, [start.frames, start.output]);
  let tellEnded = () => {};
  const ended = new Promise<void>((resolve) => {
    tellEnded = resolve;
  });
  const ask = (order: Order) =>
    new Promise<FrameTime | null>((resolve) => {
      const hear = ({ data }: MessageEvent<FrameTime | null | 'stalled' | 'ended'>) => {
        if (typeof data === 'string') return;
        worker.removeEventListener('message', hear);
        resolve(data);
      };
      worker.addEventListener('message', hear);
      worker.postMessage(order);
    });
  worker.addEventListener('message', ({ data }) => {
    if (data === 'stalled') onStalled();
    if (data === 'ended') tellEnded();
  });
  const takenAt = ({ takenMs, arrivedAt }: FrameTime) => {
    const wayMs = arrivedAt - (clockZero + takenMs);
    return wayMs >= 0 && wayMs < longestWayMs ? arrivedAt - wayMs : arrivedAt;
  };
  return {
    async hold() {
      // A window may close before the recorder is ready; the thread answers nothing from then on.
      await Promise.race([ask('hold'), ended]);
    },
    keepColors: () => worker.postMessage('keepColors' satisfies Order),
    nextFrameAt: async (since) =>
      takenAt((await ask(since === undefined ? 'next' : since - clockZero))!),
    takenAt,
    goOnWith: (successor) => worker.postMessage({ successor } satisfies Successor, [successor]),
  };
}
