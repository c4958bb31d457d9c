import { findBridge } from '../../../bridge/page';
import type {
  AudioMuxOptions,
  NativeVideoExportStartOptions,
  StoredFrames,
} from '../../../bridge/records/nativeExport';
import type { FinishedVideo } from './videoRoute';

/** A message to the main process holds this much at most, and a bit more when the last frame is big. */
const MAX_BATCH_CHUNKS = 12;
const MAX_BATCH_BYTES = 2 * 1024 * 1024;

/**
 * Sends encoded frames to FFmpeg in the main process, which writes the file while others are still
 * drawn. They have to be in the format "annexb".
 */
export class SessionWriter {
  peakWritesInFlight = 0;
  private batch: Uint8Array[] = [];
  private batchBytes = 0;
  /** In the order in which they were sent. */
  private readonly writes = new Set<Promise<void>>();
  private failure: Error | null = null;
  private isOpen = true;

  private constructor(
    private readonly sessionId: string,
    readonly encoderName: string,
    /** Batches that the main process hasn't taken yet. */
    private readonly maxWritesInFlight: number,
  ) {}

  /** Fails with the reason why this machine can't. */
  static async open(
    options: NativeVideoExportStartOptions,
    maxWritesInFlight = 1,
  ): Promise<SessionWriter> {
    const { nativeVideoExportStart } = findBridge();
    if (!nativeVideoExportStart) throw new Error('Vazeza export is not available in this build.');
    const reply = await nativeVideoExportStart(options);
    if (reply.success) {
      return new SessionWriter(reply.sessionId, reply.encoderName, maxWritesInFlight);
    }
    throw new Error(reply.error || 'Vazeza export could not be started on this system.');
  }

  /** Settles when there is room for the next one. */
  async addVideoChunk(chunk: EncodedVideoChunk): Promise<void> {
    const data = new Uint8Array(chunk.byteLength);
    chunk.copyTo(data);
    this.batch.push(data);
    this.batchBytes += data.length;
    if (this.batch.length >= MAX_BATCH_CHUNKS || this.batchBytes >= MAX_BATCH_BYTES) {
      this.sendBatch();
    }
    await this.waitForWrites(this.maxWritesInFlight - 1);
  }

  /** Settles when the frames have been read, so that others may take their places in the file. */
  async encodeStored(frames: StoredFrames): Promise<void> {
    const reply = await findBridge().nativeVideoExportEncodeStoredFrames?.(this.sessionId, frames);
    if (!reply?.success)
      throw new Error(reply?.error || 'Failed to encode the frames of the video');
  }

  /** Before the first frame. Answers when the sound is ready: whether the video will have it. */
  async addSound(sound: AudioMuxOptions): Promise<boolean> {
    const reply = await findBridge()
      .nativeVideoExportAddSound?.(this.sessionId, sound)
      .catch(() => null);
    return reply?.success === true;
  }

  async finalize(): Promise<FinishedVideo> {
    this.sendBatch();
    await this.waitForWrites(0);
    const reply = await findBridge().nativeVideoExportFinish?.(this.sessionId);
    if (!reply?.success) throw new Error(reply?.error || 'Failed to finalize Vazeza export');
    this.isOpen = false;
    return { tempFilePath: reply.tempPath };
  }

  /** Deletes what was written, unless it is finished. Can be called at any time. */
  async destroy(): Promise<void> {
    if (!this.isOpen) return;
    this.isOpen = false;
    await findBridge()
      .nativeVideoExportCancel?.(this.sessionId)
      .catch(() => {});
  }

  private sendBatch(): void {
    const { batch } = this;
    if (batch.length === 0 || !this.isOpen) return;
    this.batch = [];
    this.batchBytes = 0;
    const write = this.write(batch).finally(() => this.writes.delete(write));
    this.writes.add(write);
    this.peakWritesInFlight = Math.max(this.peakWritesInFlight, this.writes.size);
  }

  /** Never rejects: an error is kept and makes the next frame fail. */
  private async write(batch: Uint8Array[]): Promise<void> {
    const outcome = await findBridge().nativeVideoExportWriteFrames?.(this.sessionId, batch);
    if (outcome?.success) return;
    this.failure ??= new Error(outcome?.error || 'Failed to write H.264 chunks to native encoder');
  }

  /** Settles when no more than these are under way. */
  private async waitForWrites(count: number): Promise<void> {
    while (this.writes.size > count) {
      const [oldest] = this.writes;
      await oldest;
    }
    if (this.failure) throw this.failure;
  }
}
