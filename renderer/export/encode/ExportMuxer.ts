import {
  BufferTarget,
  EncodedPacket,
  EncodedVideoPacketSource,
  Mp4OutputFormat,
  Output,
  StreamTarget,
  type StreamTargetChunk,
} from 'mediabunny';
import { ExportStream } from '../ExportStream';

/** "stream" writes into a file of the main process while the export runs, "buffer" into memory. */
type MuxerMode = 'stream' | 'buffer';

type ExportMuxerResult =
  { mode: 'stream'; tempFilePath: string; bytesWritten: number } | { mode: 'buffer'; blob: Blob };

/**
 * A larger chunk would be held in memory several times on its way, and the last one would delay the
 * end of the export.
 */
const CHUNK_BYTES = 2 ** 20;

/** Writes encoded pictures into an MP4 file. FFmpeg adds the sound. */
export class ExportMuxer {
  private output: Output<Mp4OutputFormat, StreamTarget | BufferTarget> | null = null;
  private stream: ExportStream | null = null;
  private readonly videoSource = new EncodedVideoPacketSource('avc');

  constructor(
    /** The file's index gets room for this many frames. */
    private readonly config: { frameRate: number; frameCount: number },
    private readonly mode: MuxerMode = ExportStream.isAvailable() ? 'stream' : 'buffer',
  ) {}

  async initialize(): Promise<void> {
    const target = this.mode === 'stream' ? await this.openStream() : new BufferTarget();
    // With its index in front, a video plays in a browser before all of it is there.
    this.output = new Output({ format: new Mp4OutputFormat({ fastStart: 'reserve' }), target });
    const { frameRate, frameCount } = this.config;
    // One frame more than was computed must not make a long export fail.
    const maximumPacketCount = frameCount + 1;
    this.output.addVideoTrack(this.videoSource, { frameRate, maximumPacketCount });
    await this.output.start();
  }

  /** Settles when there is room for the next one. The first comes with what its decoder needs. */
  async addVideoChunk(
    chunk: EncodedVideoChunk,
    metadata?: EncodedVideoChunkMetadata,
  ): Promise<void> {
    if (!this.output) throw new Error('Muxer not initialized');
    await this.videoSource.add(EncodedPacket.fromEncodedChunk(chunk), metadata);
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

  /** Deletes what was written, unless it is finished. Can be called at any time. */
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
    return new StreamTarget(file, { chunked: true, chunkSize: CHUNK_BYTES });
  }
}
