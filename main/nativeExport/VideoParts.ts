import type { FileHandle } from 'node:fs/promises';
import { awaitedLater } from '../../bridge/awaitedLater';
import type { StoredFrames } from '../../bridge/records/nativeExport';
import { readStoredFrame } from '../ffmpeg/readStoredFrame';
import type { Encoder } from '../ffmpeg/startEncoder';

interface PartsOptions {
  frameBytes: number;
  /** How many are encoded at the same time. */
  partsAtOnce: number;
  /** An encoder with an output. */
  startEncoder(): Promise<Encoder>;
  /** See `ShellApp.openPageFile`. */
  openFile(beginning: string): Promise<FileHandle | null>;
  /** Takes the encoded video, in its order. */
  write(stream: Uint8Array): Promise<void>;
}

interface Part {
  encoder: Promise<Encoder>;
  /** Settles when the encoder has taken all frames so far. */
  taking: Promise<void>;
  /** Holds the frame that is being passed to the encoder. */
  frame: Buffer;
}

/** Encodes parts of a video at the same time, and puts them together as they follow each other. */
export class VideoParts {
  private readonly files = new Map<string, Promise<FileHandle>>();
  /** Encoders for the next parts: one needs as long to start as for twenty frames. */
  private readonly spare: Promise<Encoder>[] = [];
  /** Of parts whose encoders have all their frames. */
  private readonly spareFrames: Buffer[] = [];
  /** Those that aren't put together yet, by their numbers. */
  private readonly parts = new Map<number, Part>();
  private joinedCount = 0;
  private joining: Promise<void> = Promise.resolve();
  /** The first failure, which ends the whole encoding. */
  private failure: unknown = null;

  constructor(private readonly options: PartsOptions) {
    for (let count = 0; count < options.partsAtOnce; count++) this.addSpare();
  }

  /** Settles when the encoder has taken the frames. */
  encode(frames: StoredFrames): Promise<void> {
    if (this.failure) return Promise.reject(this.failure);
    const part = this.parts.get(frames.part) ?? this.openPart(frames.part);
    const taken = part.taking.then(() => this.take(part, frames));
    part.taking = taken.catch((error) => this.fail(error));
    return taken;
  }

  /** Settles when all encoded video has been written. */
  async finish(): Promise<void> {
    for (const { encoder, taking } of this.parts.values()) {
      void taking.then(async () => this.end(await encoder)).catch(() => {});
    }
    await this.joining;
    if (this.failure) throw this.failure;
    if (this.parts.size > 0) throw new Error('A part of the video is missing');
    await this.kill();
  }

  async kill(): Promise<void> {
    this.fail(new Error('The export has ended'));
    const encoders = [...this.spare, ...[...this.parts.values()].map(({ encoder }) => encoder)];
    await Promise.allSettled(encoders.map(async (encoder) => (await encoder).kill()));
    await this.closeFiles();
  }

  private async take(part: Part, { isPartDone, file, places }: StoredFrames): Promise<void> {
    // These frames have waited for others. Their file would be opened anew, and nobody would close it.
    if (this.failure) throw this.failure;
    const [source, encoder] = await Promise.all([this.openFile(file), part.encoder]);
    for (const place of places) {
      await readStoredFrame(source, place, part.frame);
      await encoder.write(part.frame);
    }
    if (!isPartDone) return;
    this.end(encoder);
    this.spareFrames.push(part.frame);
  }

  /** Its last frames are still being encoded while other parts begin. */
  private end(encoder: Encoder): void {
    encoder.finish().catch((error) => this.fail(error));
  }

  private openFile(beginning: string): Promise<FileHandle> {
    const known = this.files.get(beginning);
    if (known) return known;
    const opened = this.options.openFile(beginning).then((file) => {
      if (!file) throw new Error('The frames of the video can’t be read');
      return file;
    });
    this.files.set(beginning, opened);
    return opened;
  }

  private openPart(number: number): Part {
    const encoder = this.spare.shift()!;
    if (this.spare.length === 0) this.addSpare();
    const part: Part = {
      encoder,
      taking: Promise.resolve(),
      frame: this.spareFrames.pop() ?? Buffer.allocUnsafeSlow(this.options.frameBytes),
    };
    this.parts.set(number, part);
    this.joining = this.joining.then(() => this.join()).catch((error) => this.fail(error));
    return part;
  }

  private addSpare(): void {
    this.spare.push(awaitedLater(this.options.startEncoder()));
  }

  /**
   * Writes the parts in their order. A part that is finished too early waits in its encoder's
   * output.
   */
  private async join(): Promise<void> {
    for (;;) {
      const part = this.parts.get(this.joinedCount);
      if (!part) return;
      const encoder = await part.encoder;
      for await (const stream of encoder.output!) await this.options.write(stream);
      await encoder.finish();
      this.parts.delete(this.joinedCount);
      this.joinedCount++;
    }
  }

  private fail(error: unknown): void {
    this.failure ??= error;
  }

  private async closeFiles(): Promise<void> {
    const files = [...this.files.values()];
    this.files.clear();
    await Promise.allSettled(files.map(async (file) => (await file).close()));
  }
}
