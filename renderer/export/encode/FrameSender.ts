import { awaitedLater } from '../../../bridge/awaitedLater';
import {
  STORED_FRAMES_PLACES as PLACES,
  type StoredFrames,
} from '../../../bridge/records/nativeExport';
import { FrameFile } from '../../scene/media/FrameFile';
import { PendingCalls } from '../../scene/media/PendingCalls';

/** Half of the frames are on their way while others are drawn. */
const BATCH = PLACES / 2;

/** What the sender passes on. */
export interface PassedFrames {
  id: number;
  frames: StoredFrames;
}

/** The answer to `PassedFrames`: x264 has read them. Parts are encoded side by side, so a later one can be first. */
export interface FramesTaken {
  /** Of the `PassedFrames`. */
  id: number;
  error?: string;
}

/** Gives frames to x264, from a thread; the page at the other end of the port passes on where they lie. */
export class FrameSender {
  /** Places that were filled since the last message. */
  private places: number[] = [];
  private count = 0;
  /** For each place, settles when the next frame may be written there. */
  private readonly free: Promise<void>[] = [];
  private readonly calls = new PendingCalls();

  private constructor(
    private readonly file: FrameFile,
    private readonly port: MessagePort,
  ) {
    port.onmessage = ({ data: { id, error } }: MessageEvent<FramesTaken>) => {
      if (error === undefined) this.calls.resolve(id);
      else this.calls.reject(id, new Error(error));
    };
  }

  static async open(port: MessagePort): Promise<FrameSender> {
    return new FrameSender(await FrameFile.create(), port);
  }

  /** Settles when there is room for another frame. Parts follow each other in the video. */
  async send(frame: Uint8Array<ArrayBuffer>, part: number): Promise<void> {
    const place = this.count % PLACES;
    this.file.write(frame, place);
    this.places.push(place);
    this.count++;
    if (this.count % BATCH === 0) this.pass(part, false);
    await this.free[this.count % PLACES];
  }

  endPart(part: number): void {
    this.pass(part, true);
  }

  /** Settles when x264 has all frames. */
  async finish(): Promise<void> {
    await Promise.all(this.free);
    await this.file.remove();
  }

  private pass(part: number, isPartDone: boolean): void {
    const { places } = this;
    this.places = [];
    const frames: StoredFrames = { part, isPartDone, file: this.file.name, places };
    const { id, answered } = this.calls.add();
    awaitedLater(answered);
    for (const place of places) this.free[place] = answered;
    const passed: PassedFrames = { id, frames };
    this.port.postMessage(passed);
  }
}
