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
import { ExportStream } from './ExportStream';

/** "stream" writes into a file of the main process while the export runs, "buffer" into memory. */
export type MuxerMode = 'stream' | 'buffer';

export type ExportMuxerResult =
  { mode: 'stream'; tempFilePath: string; bytesWritten: number } | { mode: 'buffer'; blob: Blob };

/** Writes encoded pictures and sound into an MP4 file. */
export class ExportMuxer {
  private output: Output<Mp4OutputFormat, StreamTarget | BufferTarget> | null = null;
  private stream: ExportStream | null = null;
  private readonly videoSource = new EncodedVideoPacketSource('avc');
  private readonly audioSource: EncodedAudioPacketSource | null;

  constructor(
    private readonly config: { frameRate: number },
    hasAudio = false,
    private readonly mode: MuxerMode = ExportStream.isAvailable() ? 'stream' : 'buffer',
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
    const { output } = this;
    if (!output) throw new Error('Muxer not initialized');
    await output.finalize();
    if (output.target instanceof BufferTarget) {
      return { mode: 'buffer', blob: new Blob([output.target.buffer!], { type: 'video/mp4' }) };
    }
    const { tempPath, bytesWritten } = await this.stream!.close();
    return { mode: 'stream', tempFilePath: tempPath, bytesWritten };
  }

  /** Deletes what was written, unless the file is finished. */
  async destroy(): Promise<void> {
    const { output } = this;
    this.output = null;
    await this.stream?.abort();
    if (output?.state === 'started') await output.cancel().catch(() => {});
  }

  private async openStream(): Promise<StreamTarget> {
    const stream = await ExportStream.open('mp4');
    this.stream = stream;
    const file = new WritableStream<StreamTargetChunk>({
      write: ({ position, data }) => stream.write(position, data),
    });
    return new StreamTarget(file, { chunked: true });
  }
}
