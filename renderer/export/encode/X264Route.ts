/*
 * Leaves the encoding to a session in the main process, which is told where drawn frames lie in a
 * file. Frames that the page draws go to a worker, started with the first of them; others can get
 * a port of their own through `sharedEncoding`. Both ways lead through `connect`, which passes the
 * places on to the session and answers once they have been read.
 */
import { awaitedLater } from '../../../bridge/awaitedLater';
import type { AudioMuxOptions } from '../../../bridge/records/nativeExport';
import { clearFrameFiles, createTrialFile } from '../../scene/media/FrameFile';
import { PendingCalls } from '../../scene/media/PendingCalls';
import type { FinishingTools } from '../progress/FinishingTools';
import type { FramesTaken, PassedFrames } from './FrameSender';
import type { FramesAnswer, FramesCall, FramesRequest } from './frames.worker';
import { SessionWriter } from './SessionWriter';
import type { FinishedVideo, RouteRequest, SharedFrames, VideoRoute } from './videoRoute';

/** Drawn frames that wait for the thread which hands them on. */
const MOST_WAITING = 2;

/** The page draws, and x264 in the main process encodes. */
export class X264Route implements VideoRoute {
  readonly encodeBackend = 'ffmpeg';
  readonly sharedEncoding: SharedFrames = { connect: (onFrames) => this.connect(onFrames) };
  /** Sends on the frames that the page itself draws. */
  private worker: Worker | null = null;
  private readonly calls = new PendingCalls();
  private hasSound = Promise.resolve(false);
  /** Calls to the worker that haven't been awaited yet. */
  private readonly latest: Promise<void>[] = [];

  private constructor(private readonly session: SessionWriter) {}

  /** Fails with the reason why this machine can't. */
  static async open({ config, partsAtOnce }: RouteRequest): Promise<X264Route> {
    const { width, height, frameRate, bitrate, encodingMode } = config;
    await clearFrameFiles();
    const trial = await createTrialFile();
    const video = { width, height, frameRate, bitrate, encodingMode, partsAtOnce };
    try {
      // The await keeps the trial file in place until the session has opened or failed; without
      // it, `finally` would remove the file while the session is still starting.
      return new X264Route(
        await SessionWriter.open({ ...video, inputMode: 'stored-frames', trialFile: trial.name }),
      );
    } finally {
      await trial.remove();
    }
  }

  get encoderName() {
    return this.session.encoderName;
  }

  async start(_: number, sound: AudioMuxOptions | null): Promise<void> {
    // Not awaited, so drawing can begin while the sound is prepared; `finish` picks up the answer.
    if (sound) this.hasSound = this.session.addSound(sound);
  }

  async encode(frame: VideoFrame): Promise<void> {
    this.worker ??= this.startWorker();
    this.latest.push(this.call({ name: 'encode', frame }, [frame]));
    // When frames come one by one, the first waits for the worker's `open` call, the second for
    // the first frame, and so on, which leaves one call pending on return.
    while (this.latest.length >= MOST_WAITING) await this.latest.shift();
  }

  async finish({ meter, progress }: FinishingTools): Promise<FinishedVideo> {
    progress.reportFinalizing(99);
    await meter.finishStage({ key: 'encoderFlushMs', name: 'encoder flush' }, async () => {
      // Without a worker the page has drawn nothing itself, so there is nothing to finish here.
      if (this.worker) await this.call({ name: 'finish' });
    });
    return meter.finishStage({ key: 'muxerFinalizeMs', name: 'muxer finalization' }, async () => ({
      ...(await this.session.finalize()),
      hasSound: await this.hasSound,
    }));
  }

  close(): void {
    this.worker?.terminate();
    // The files are cleared after the cancelling has settled, not while the session may still be
    // reading them.
    void this.session.destroy().then(clearFrameFiles);
    // A terminated worker answers no more, so calls that still wait would hang without this.
    this.calls.rejectAll(new Error('The video encoder is closed'));
  }

  /** Passes on where frames lie, and answers when x264 has taken them. */
  private connect(onFrames: (count: number) => void): MessagePort {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = async ({ data: { id, frames } }: MessageEvent<PassedFrames>) => {
      // A failure becomes an answer too, because the sender waits for one with this id before it
      // reuses the places. Messages can overlap, so answers may leave in another order than the
      // messages came.
      const answer = await this.session.encodeStored(frames).then(
        (): FramesTaken => ({ id }),
        (error: Error): FramesTaken => ({ id, error: error.message }),
      );
      if (!answer.error) onFrames(frames.places.length);
      port1.postMessage(answer);
    };
    return port2;
  }

  private startWorker(): Worker {
    const worker = new Worker(new URL('./frames.worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data: { id, error } }: MessageEvent<FramesAnswer>) => {
      if (error === undefined) this.calls.resolve(id);
      else this.calls.reject(id, new Error(error));
    };
    // Set here because `call` below posts to this field, while the assignment in `encode` happens
    // only after this method returns.
    this.worker = worker;
    const port = this.connect(() => {});
    this.latest.push(this.call({ name: 'open', port }, [port]));
    return worker;
  }

  private call(request: FramesRequest, transfer: Transferable[] = []): Promise<void> {
    const { id, answered } = this.calls.add();
    const call: FramesCall = { id, request };
    this.worker!.postMessage(call, transfer);
    return awaitedLater(answered);
  }
}
