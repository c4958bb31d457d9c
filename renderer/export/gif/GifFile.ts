import { ExportStream } from '../ExportStream';
import type { FinishedFile } from '../types';

/**
 * A GIF that grows frame by frame in a file of the main process: one of some minutes has gigabytes. Only
 * where the page can't write files it stays in memory.
 */
export class GifFile {
  private position = 0;
  private readonly parts: Uint8Array<ArrayBuffer>[] = [];

  private constructor(private readonly stream: ExportStream | null) {}

  static async open(): Promise<GifFile> {
    return new GifFile(ExportStream.isAvailable() ? await ExportStream.open('gif') : null);
  }

  async add(bytes: Uint8Array<ArrayBuffer>): Promise<void> {
    if (this.stream) await this.stream.write(this.position, bytes);
    else this.parts.push(bytes);
    this.position += bytes.length;
  }

  async finish(): Promise<FinishedFile> {
    if (!this.stream) return { blob: new Blob(this.parts, { type: 'image/gif' }) };
    return { tempFilePath: (await this.stream.close()).tempPath };
  }

  /** Deletes what was written, unless it is finished. */
  abort(): void {
    void this.stream?.abort();
  }
}
