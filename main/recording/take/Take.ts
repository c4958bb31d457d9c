import type { FileHandle } from 'node:fs/promises';
import type { TakeEncoderOptions, TakePart } from '../../../bridge/records/takeEncoder';
import { TakeEncoder } from './TakeEncoder';
import { TakeWriter } from './TakeWriter';

/** So much is lost when the program dies. */
const PART_MS = 250;

/** Appends to the take's file, each part after the one before. */
type Append = (fileName: string, data: Uint8Array) => Promise<unknown>;

/** A take that grows in its file while it is recorded. */
export class Take {
  private readonly writer: TakeWriter;
  private readonly timer = setInterval(() => this.write(), PART_MS);
  private encoder!: TakeEncoder;
  private fileName = '';
  private hasData = false;
  private writing: Promise<unknown> = Promise.resolve();
  /** Why something is missing in the file. */
  private failure: unknown = null;

  private constructor(
    options: TakeEncoderOptions,
    private readonly append: Append,
  ) {
    this.writer = new TakeWriter(options);
  }

  /** The frames' file is closed with the take. */
  static async open(
    ffmpegPath: string,
    frames: FileHandle,
    options: TakeEncoderOptions,
    append: Append,
  ): Promise<Take> {
    const take = new Take(options, append);
    try {
      take.encoder = await TakeEncoder.open(ffmpegPath, frames, options, (timeMs, picture) =>
        take.writer.addPicture(timeMs, picture),
      );
      return take;
    } catch (error) {
      clearInterval(take.timer);
      throw error;
    }
  }

  /** Settles when the frames have been read. */
  async add(fileName: string, { frames, sounds }: TakePart): Promise<void> {
    if (this.failure) throw this.failure;
    this.fileName = fileName;
    for (const sound of sounds) this.writer.addSound(sound);
    await this.encoder.encode(frames);
  }

  /** Settles when all is in the file, and answers whether there is anything. */
  async finish(durationMs: number): Promise<boolean> {
    await this.encoder.finish().catch((error) => {
      this.failure ??= error;
    });
    this.writer.end(durationMs);
    this.write();
    await this.writing;
    if (this.failure) console.error('The end of a recording is missing:', this.failure);
    return this.hasData;
  }

  /** From now on its file can be finished by others. */
  async close(): Promise<void> {
    clearInterval(this.timer);
    await this.encoder.close();
  }

  private write(): void {
    const data = this.writer.take();
    if (data.length === 0) return;
    this.hasData = true;
    // Handed on at once, however slow the disk is: the window may go.
    const appending = this.append(this.fileName, data);
    this.writing = Promise.all([this.writing, appending]).catch((error) => {
      this.failure ??= error;
    });
  }
}
