import { getBridge } from '../../../bridge/page';
import type { WebcamTiming } from '../../../bridge/records/recording';
import type { FileRecorder } from './createStreamRecorder';
import { recordingExtensionForMime } from './recorderFormats';

/** A long recording has to be kept in pieces, and little is lost when the program dies. */
const PART_MS = 250;

/** The browser's own recorder, whose pieces are sent to the file. */
export class BrowserRecorder implements FileRecorder {
  readonly extension: string;
  readonly failed: Promise<unknown>;
  private readonly stopped: Promise<unknown>;
  private fail!: (reason: unknown) => void;
  private fileName = '';
  private hasFailed = false;
  private hasData = false;
  /** Each part is sent once the one before has arrived. */
  private sending: Promise<void> = Promise.resolve();

  constructor(
    private readonly recorder: MediaRecorder,
    private readonly describeWebcam: () => WebcamTiming = () => ({}),
  ) {
    this.extension = recordingExtensionForMime(recorder.mimeType);
    this.failed = new Promise((resolve) => {
      this.fail = resolve;
    });
    this.stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve));
    recorder.addEventListener('error', ({ error }) => this.fail(error));
    recorder.addEventListener('dataavailable', ({ data }) => {
      if (data.size > 0) this.sendNext(data);
    });
  }

  /** Sends the present description also when there is nothing to record at the moment. */
  describe(): void {
    if (this.hasData) this.sendNext(new Blob());
  }

  start(fileName: string): void {
    this.fileName = fileName;
    this.recorder.start(PART_MS);
  }

  pause(): void {
    if (this.recorder.state === 'recording') this.recorder.pause();
  }

  resume(): void {
    if (this.recorder.state === 'paused') this.recorder.resume();
  }

  async stop(): Promise<void> {
    if (this.recorder.state !== 'inactive') this.recorder.stop();
    await this.stopped;
  }

  async finish(): Promise<boolean> {
    await this.sending;
    return this.hasData;
  }

  close(): void {}

  private sendNext(data: Blob): void {
    this.sending = this.sending
      .then(() => this.send(data))
      .catch((error) => {
        this.hasFailed = true;
        this.fail(error);
      });
  }

  private async send(data: Blob): Promise<void> {
    if (this.hasFailed) return;
    this.hasData = true;
    const bytes = new Uint8Array(await data.arrayBuffer());
    const reply = await getBridge().appendRecordedVideo(
      bytes,
      this.fileName,
      this.describeWebcam(),
    );
    if (!reply.success) throw new Error(reply.error ?? reply.message);
  }
}
