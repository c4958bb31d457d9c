import {
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacket,
  EncodedVideoPacketSource,
  Mp4OutputFormat,
  Output,
  StreamTarget,
  type StreamTargetChunk,
} from 'mediabunny';
import { findBridge } from '../../bridge/page';

/** "stream" writes into a file of the main process while the export runs, "buffer" into memory. */
export type MuxerMode = 'stream' | 'buffer';

export type ExportMuxerResult =
  { mode: 'stream'; tempFilePath: string; bytesWritten: number } | { mode: 'buffer'; blob: Blob };

/** A failed answer of the main process becomes the error that the export ends with. */
function orThrow<Reply extends { success: boolean; error?: string }>(
  reply: Reply | undefined,
  failure: string,
): Extract<Reply, { success: true }> {
  if (!reply?.success) throw new Error(reply?.error || failure);
  return reply as Extract<Reply, { success: true }>;
}

function chooseMode(): MuxerMode {
  const { openExportStream, writeExportStreamChunk, closeExportStream } = findBridge();
  return openExportStream && writeExportStreamChunk && closeExportStream ? 'stream' : 'buffer';
}

/** Writes encoded pictures and sound into an MP4 file. */
export class ExportMuxer {
  private output: Output<Mp4OutputFormat, StreamTarget | BufferTarget> | null = null;
  private streamId: string | null = null;
  private readonly videoSource = new EncodedVideoPacketSource('avc');
  private readonly audioSource: EncodedAudioPacketSource | null;

  constructor(
    private readonly config: { frameRate: number },
    hasAudio = false,
    private readonly mode: MuxerMode = chooseMode(),
  ) {
    this.audioSource = hasAudio ? new EncodedAudioPacketSource('aac') : null;
  }

  getTargetMode(): MuxerMode {
    return this.mode;
  }

  async initialize(): Promise<void> {
    const target = this.mode === 'stream' ? await this.openStream() : new BufferTarget();
    // The index follows the pictures; FFmpeg brings it to the front when it adds the sound.
    this.output = new Output({ format: new Mp4OutputFormat({ fastStart: false }), target });
    this.output.addVideoTrack(this.videoSource, { frameRate: this.config.frameRate });
    if (this.audioSource) this.output.addAudioTrack(this.audioSource);
    await this.output.start();
  }

  /** The first chunk of a track comes with the description of its decoder. */
  async addVideoChunk(
    chunk: EncodedVideoChunk,
    metadata?: EncodedVideoChunkMetadata,
  ): Promise<void> {
    if (!this.output) throw new Error('Muxer not initialized');
    await this.videoSource.add(EncodedPacket.fromEncodedChunk(chunk), metadata);
  }

  async addAudioChunk(
    chunk: EncodedAudioChunk,
    metadata?: EncodedAudioChunkMetadata,
  ): Promise<void> {
    if (!this.output || !this.audioSource) {
      throw new Error('Audio not configured for this muxer');
    }
    await this.audioSource.add(EncodedPacket.fromEncodedChunk(chunk), metadata);
  }

  async finalize(): Promise<ExportMuxerResult> {
    const { output, streamId } = this;
    if (!output) throw new Error('Muxer not initialized');
    if (this.mode === 'stream' && streamId === null) {
      throw new Error('Stream target closed before finalization');
    }
    await output.finalize();
    if (output.target instanceof BufferTarget) {
      return { mode: 'buffer', blob: new Blob([output.target.buffer!], { type: 'video/mp4' }) };
    }
    const reply = await findBridge().closeExportStream?.(streamId!);
    const { tempPath, bytesWritten } = orThrow(reply, 'Failed to close export stream');
    this.streamId = null;
    if (tempPath === null) throw new Error('Failed to close export stream');
    return { mode: 'stream', tempFilePath: tempPath, bytesWritten };
  }

  /** Deletes what was written, unless the file is finished. */
  async destroy(): Promise<void> {
    const { output, streamId } = this;
    this.output = null;
    this.streamId = null;
    if (output?.state === 'started') await output.cancel().catch(() => {});
    if (streamId !== null) {
      await findBridge()
        .closeExportStream?.(streamId, { abort: true })
        .catch(() => {});
    }
  }

  private async openStream(): Promise<StreamTarget> {
    const reply = await findBridge().openExportStream?.({ extension: 'mp4' });
    const { streamId } = orThrow(reply, 'Failed to open export stream');
    this.streamId = streamId;
    const file = new WritableStream<StreamTargetChunk>({
      // Positions don't follow one another: sizes are put in once they are known.
      write: async ({ position, data }) => {
        // Given up: what is still on its way isn't wanted any more.
        if (this.streamId !== streamId) return;
        const answer = await findBridge().writeExportStreamChunk?.(streamId, position, data);
        orThrow(answer, 'Failed to write export chunk');
      },
    });
    return new StreamTarget(file, { chunked: true });
  }
}
