import { getBridge } from '../../../../bridge/page';
import type { EncodedPicture } from '../../../../bridge/records/filmEncoder';
import type { IpcResult } from '../../../../bridge/records/ipcResult';
import type { Recorder } from '../createStreamRecorder';
import { MediaStreamTrackProcessor } from '../trackStreams';
import type { FilmNews, FilmOrder } from './film.worker';

/** So much sound waits while a busy machine gives its thread no time. */
const WAITING_SOUNDS = 500;
const WAITING_PICTURES = 4;

export interface FilmOptions {
  width: number;
  height: number;
  videoBitsPerSecond: number;
  audioBitsPerSecond?: number;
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
 * Records a screen as the browser's own recorder does, but has x264 encode the pictures, in the main
 * process. That takes less of the processor, and a screen on which little moves a smaller file.
 */
export class FilmRecorder extends EventTarget implements Recorder {
  readonly mimeType = 'video/x-matroska;codecs=avc1,opus';
  state: RecordingState = 'inactive';
  private readonly worker = new Worker(new URL('./film.worker.ts', import.meta.url), {
    type: 'module',
  });
  private encoderId = '';
  private pausedAt = 0;
  private durationMs = Number.POSITIVE_INFINITY;
  /** Settles when x264 has answered for all frames so far. */
  private encoding: Promise<void> = Promise.resolve();

  private constructor() {
    super();
  }

  /**
   * Null where x264 can't be had. Other systems have encoders of their own, which cost the browser
   * hardly anything. The stream's pictures all have this size.
   */
  static async open(stream: MediaStream, options: FilmOptions): Promise<FilmRecorder | null> {
    if ((await getBridge().getPlatform()) !== 'linux') return null;
    const recorder = new FilmRecorder();
    try {
      await recorder.open(stream, options);
      return recorder;
    } catch (error) {
      console.warn('The browser encodes the recording:', error);
      recorder.close();
      return null;
    }
  }

  start(): void {
    this.state = 'recording';
    this.order({ name: 'record' });
  }

  pause(): void {
    this.state = 'paused';
    this.pausedAt = performance.now();
    this.order({ name: 'pause' });
  }

  resume(): void {
    this.state = 'recording';
    this.order({ name: 'resume', pausedMs: performance.now() - this.pausedAt });
  }

  stop(durationMs = Number.POSITIVE_INFINITY): void {
    this.state = 'inactive';
    this.durationMs = durationMs;
    this.order({ name: 'stop' });
  }

  /** Ends all that it needs, once it has stopped or instead of recording. */
  close(): void {
    this.order({ name: 'close' });
    if (this.encoderId)
      getBridge()
        .filmEncoderClose(this.encoderId)
        .catch(() => {});
  }

  private async open(stream: MediaStream, options: FilmOptions): Promise<void> {
    const { width, height, videoBitsPerSecond, audioBitsPerSecond = 0 } = options;
    const opened = new Promise<string>((resolve, reject) => {
      this.worker.onmessage = ({ data }: MessageEvent<FilmNews>) => {
        if (data.name === 'opened') resolve(data.file);
        else reject(new Error('Its frames can’t be kept'));
      };
      this.worker.onerror = () => reject(new Error('Its thread can’t be started'));
    });
    const { pictures, sound } = openTracks(stream);
    const tracks = [pictures, ...(sound ? [sound] : [])];
    this.order({ name: 'open', width, height, pictures, sound, audioBitsPerSecond }, tracks);
    const film = { width, height, bitrate: videoBitsPerSecond, file: await opened };
    const reply = await getBridge().filmEncoderOpen(film);
    if (!reply.success) throw new Error(reply.error);
    this.encoderId = reply.encoderId;
    this.worker.onerror = () => this.fail();
    this.worker.onmessage = ({ data }: MessageEvent<FilmNews>) => this.hear(data);
  }

  private hear(news: FilmNews): void {
    switch (news.name) {
      case 'frames': {
        const { places } = news;
        const encoded = getBridge().filmEncoderEncode(this.encoderId, places);
        this.encoding = this.encoding.then(() => this.passOn(encoded, places));
        break;
      }
      case 'data':
        this.dispatchEvent(new BlobEvent('dataavailable', { data: new Blob([news.data]) }));
        break;
      case 'drained':
        void this.encoding
          .then(() => this.passOn(getBridge().filmEncoderFinish(this.encoderId), []))
          .then(() => this.order({ name: 'end', durationMs: this.durationMs }));
        break;
      case 'ended':
        this.dispatchEvent(new Event('stop'));
        break;
      case 'failed':
        this.fail();
    }
  }

  private async passOn(
    answer: Promise<IpcResult<{ pictures: EncodedPicture[] }>>,
    places: number[],
  ): Promise<void> {
    const reply = await answer.catch(() => null);
    if (reply?.success) this.order({ name: 'encoded', places, pictures: reply.pictures });
    else this.fail();
  }

  /** What there is can still be stored. */
  private fail(): void {
    if (this.state !== 'inactive') this.dispatchEvent(new Event('error'));
  }

  private order(order: FilmOrder, transfer: Transferable[] = []): void {
    this.worker.postMessage(order, transfer);
  }
}
