import type { FileHandle } from 'node:fs/promises';
import type { FilmEncoderOptions, FilmPart } from '../../../bridge/records/filmEncoder';
import { FilmEncoder } from './FilmEncoder';
import { FilmWriter } from './FilmWriter';

/** So much is lost when the program dies. */
const PART_MS = 250;

/** Appends to the film's file. */
type Append = (fileName: string, data: Uint8Array) => Promise<unknown>;

/** A film that grows in its file while it is recorded. */
export class Film {
  private readonly writer: FilmWriter;
  private readonly timer = setInterval(() => this.write(), PART_MS);
  private encoder!: FilmEncoder;
  private fileName = '';
  private hasData = false;
  private isClosed = false;
  private writing: Promise<unknown> = Promise.resolve();
  /** Why something is missing in the file. */
  private failure: unknown = null;

  private constructor(
    options: FilmEncoderOptions,
    private readonly append: Append,
  ) {
    this.writer = new FilmWriter(options);
  }

  /** The frames' file is closed with the film. */
  static async open(
    ffmpegPath: string,
    frames: FileHandle,
    options: FilmEncoderOptions,
    append: Append,
  ): Promise<Film> {
    const film = new Film(options, append);
    try {
      film.encoder = await FilmEncoder.open(ffmpegPath, frames, options, (timeMs, picture) =>
        film.writer.addPicture(timeMs, picture),
      );
      return film;
    } catch (error) {
      clearInterval(film.timer);
      throw error;
    }
  }

  /** Settles when the frames have been read. */
  async add(fileName: string, { frames, sounds }: FilmPart): Promise<void> {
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
    this.isClosed = true;
    clearInterval(this.timer);
    await this.encoder.close();
  }

  private write(): void {
    const data = this.writer.take();
    if (data.length === 0 || this.isClosed) return;
    this.hasData = true;
    this.writing = this.writing
      .then(async () => {
        // On a slow disk the file may have been finished meanwhile, and would begin anew.
        if (!this.isClosed) await this.append(this.fileName, data);
      })
      .catch((error) => {
        this.failure ??= error;
      });
  }
}
