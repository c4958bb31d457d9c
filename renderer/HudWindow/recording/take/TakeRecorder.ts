import { getBridge } from '../../../../bridge/page';
import type { PictureArea } from '../../../../bridge/records/recording';
import type { TakePart } from '../../../../bridge/records/takeEncoder';
import type { FileRecorder } from '../createStreamRecorder';
import { MediaStreamTrackProcessor } from '../trackStreams';
import type { TakeNews, TakeOrder } from './take.worker';

/** So much sound waits while a busy machine gives its thread no time. */
const WAITING_SOUNDS = 500;
const WAITING_PICTURES = 4;

interface TakeOptions {
  width: number;
  height: number;
  videoBitsPerSecond: number;
  audioBitsPerSecond?: number;
  /** Whether the pictures may be those of a window with the room for its shadow. */
  hasShadowRoom: boolean;
}

function openTracks(stream: MediaStream) {
  const [picture] = stream.getVideoTracks();
  const [sound] = stream.getAudioTracks();
  const pictures = { track: picture!, maxBufferSize: WAITING_PICTURES };
  return {
    pictures: new MediaStreamTrackProcessor<'video'>(pictures).readable,
    sound: sound
      ? new MediaStreamTrackProcessor<'audio'>({ track: sound, maxBufferSize: WAITING_SOUNDS })
          .readable
      : null,
  };
}

/**
 * Has x264 encode the pictures of a screen, in the main process, which also writes the take. That takes
 * less of the processor than the browser's own recorder, and a screen on which little moves a smaller
 * file.
 */
export class TakeRecorder implements FileRecorder {
  readonly extension = '.webm';
  readonly failed: Promise<unknown>;
  /** Found in the first picture of a window that has room for its shadow. */
  windowArea: PictureArea | null = null;
  private readonly worker = new Worker(new URL('./take.worker.ts', import.meta.url), {
    type: 'module',
  });
  private fail!: (reason: unknown) => void;
  private encoderId = '';
  private fileName = '';
  private pausedAt = 0;
  private onDrained = () => {};
  /** Settles when the main process has taken all parts so far. */
  private adding: Promise<void> = Promise.resolve();

  private constructor() {
    this.failed = new Promise((resolve) => {
      this.fail = resolve;
    });
  }

  /**
   * Null where x264 can't be had. Other systems have encoders of their own, which cost the browser
   * hardly anything. The stream's pictures all have this size.
   */
  static async open(stream: MediaStream, options: TakeOptions): Promise<TakeRecorder | null> {
    if ((await getBridge().getPlatform()) !== 'linux') return null;
    const recorder = new TakeRecorder();
    try {
      await recorder.open(stream, options);
      return recorder;
    } catch (error) {
      console.warn('The browser encodes the recording:', error);
      recorder.close();
      return null;
    }
  }

  start(fileName: string): void {
    this.fileName = fileName;
    this.order({ name: 'record' });
  }

  pause(): void {
    this.pausedAt = performance.now();
    this.order({ name: 'pause' });
  }

  resume(): void {
    this.order({ name: 'resume', pausedMs: performance.now() - this.pausedAt });
  }

  stop(): Promise<void> {
    return new Promise((resolve) => {
      this.onDrained = resolve;
      this.worker.onerror = () => resolve();
      this.order({ name: 'stop' });
    });
  }

  async finish(durationMs: number): Promise<boolean> {
    await this.adding;
    const reply = await getBridge().takeEncoderFinish(this.encoderId, durationMs);
    if (!reply.success) throw new Error(reply.error);
    return reply.hasData;
  }

  close(): void {
    this.order({ name: 'close' });
    if (this.encoderId)
      getBridge()
        .takeEncoderClose(this.encoderId)
        .catch(() => {});
  }

  private async open(stream: MediaStream, options: TakeOptions): Promise<void> {
    const { width, height, videoBitsPerSecond, audioBitsPerSecond = 0, hasShadowRoom } = options;
    const opened = new Promise<string>((resolve, reject) => {
      this.worker.onmessage = ({ data }: MessageEvent<TakeNews>) => {
        if (data.name === 'opened') resolve(data.file);
        else reject(new Error('Its frames can’t be kept'));
      };
      this.worker.onerror = () => reject(new Error('Its thread can’t be started'));
    });
    const { pictures, sound } = openTracks(stream);
    const tracks = [pictures, ...(sound ? [sound] : [])];
    const start = { width, height, pictures, sound, audioBitsPerSecond, hasShadowRoom };
    this.order({ name: 'open', ...start }, tracks);
    const hasSound = sound !== null;
    const take = { width, height, bitrate: videoBitsPerSecond, hasSound, file: await opened };
    const reply = await getBridge().takeEncoderOpen(take);
    if (!reply.success) throw new Error(reply.error);
    this.encoderId = reply.encoderId;
    this.worker.onerror = ({ message }) => this.fail(new Error(message));
    this.worker.onmessage = ({ data }: MessageEvent<TakeNews>) => this.hear(data);
  }

  private hear(news: TakeNews): void {
    if (news.name === 'part') {
      const added = this.add(news.part);
      this.adding = this.adding.then(() => added);
    } else if (news.name === 'windowFound') this.windowArea = news.area;
    else if (news.name === 'drained') this.onDrained();
    else if (news.name === 'failed') this.fail(new Error(news.reason));
  }

  private async add(part: TakePart): Promise<void> {
    try {
      const reply = await getBridge().takeEncoderAdd(this.encoderId, this.fileName, part);
      if (!reply.success) throw new Error(reply.error);
      this.order({ name: 'taken', places: part.frames.map(({ place }) => place) });
    } catch (error) {
      this.fail(error);
    }
  }

  private order(order: TakeOrder, transfer: Transferable[] = []): void {
    this.worker.postMessage(order, transfer);
  }
}
