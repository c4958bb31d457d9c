import { findBridge } from '../../bridge/page';

/** Turns a failed answer of the main process into an error, with which the export ends. */
function orThrow<Reply extends { success: boolean; error?: string }>(
  reply: Reply | undefined,
  failure: string,
): Extract<Reply, { success: true }> {
  if (!reply?.success) throw new Error(reply?.error || failure);
  return reply as Extract<Reply, { success: true }>;
}

/** A temporary file of the main process, written while an export runs. */
export class ExportStream {
  private isOpen = true;

  private constructor(private readonly id: string) {}

  static isAvailable(): boolean {
    const { openExportStream, writeExportStreamChunk, closeExportStream } = findBridge();
    return Boolean(openExportStream && writeExportStreamChunk && closeExportStream);
  }

  static async open(extension: string): Promise<ExportStream> {
    const reply = await findBridge().openExportStream?.({ extension });
    return new ExportStream(orThrow(reply, 'Failed to open export stream').streamId);
  }

  /** Positions may come in any order. */
  async write(position: number, data: Uint8Array): Promise<void> {
    // The export was given up, so data that is still on its way is dropped.
    if (!this.isOpen) return;
    const reply = await findBridge().writeExportStreamChunk?.(this.id, position, data);
    orThrow(reply, 'Failed to write export chunk');
  }

  async close(): Promise<{ tempPath: string; bytesWritten: number }> {
    if (!this.isOpen) throw new Error('Stream target closed before finalization');
    const reply = await findBridge().closeExportStream?.(this.id);
    const { tempPath, bytesWritten } = orThrow(reply, 'Failed to close export stream');
    if (tempPath === null) throw new Error('Failed to close export stream');
    this.isOpen = false;
    return { tempPath, bytesWritten };
  }

  /** Deletes the file, unless it is finished. */
  async abort(): Promise<void> {
    if (!this.isOpen) return;
    this.isOpen = false;
    await findBridge()
      .closeExportStream?.(this.id, { abort: true })
      .catch(() => {});
  }
}
