import { randomUUID } from 'node:crypto';
import { type FileHandle, open } from 'node:fs/promises';
import { join } from 'node:path';
import { deleteTemporary } from '../ground/deleteTemporary';
import type { Directories } from '../ground/directories';
import { createExportFolder } from '../ground/exportFolder';
import { writeAll } from '../ground/writeAll';
import type { ManagedExportTemps } from './managedExportTemps';

interface ExportStream {
  sessionDir: string;
  tempPath: string;
  fileHandle: FileHandle;
  /** The end of the furthest write. */
  highestWatermark: number;
  /** Each write runs after the one before, whether that failed or not. */
  writeQueue: Promise<unknown>;
  aborted: boolean;
  closing?: Promise<ClosedExportStream>;
}

interface ClosedExportStream {
  /** `null` after an abort. */
  tempPath: string | null;
  bytesWritten: number;
}

/** Temporary files that a page writes piece by piece, in any order of positions. */
interface ExportStreams {
  openExportStreamFile(request?: {
    extension?: string;
  }): Promise<{ streamId: string; tempPath: string }>;
  writeExportStreamAt(streamId: string, position: number, data: Uint8Array): Promise<void>;
  closeExportStreamFile(
    streamId: string,
    options?: { abort?: boolean },
  ): Promise<ClosedExportStream>;
  /** Deletes every export that was not saved; at quit nobody can ask for it again. */
  cleanupExportStreams(): Promise<void>;
}

export function createExportStreams(
  directories: Directories,
  temps: ManagedExportTemps,
): ExportStreams {
  const streams = new Map<string, ExportStream>();

  function findStream(streamId: string): ExportStream {
    const stream = streams.get(streamId);
    if (!stream) throw new Error(`Export stream not found: ${streamId}`);
    return stream;
  }

  async function removeStream({ tempPath, sessionDir }: ExportStream) {
    temps.unregisterManagedExportTemp(tempPath);
    await deleteTemporary(sessionDir).catch(() => undefined);
  }

  async function close(streamId: string, stream: ExportStream): Promise<ClosedExportStream> {
    await stream.writeQueue;
    await stream.fileHandle.close().catch(() => undefined);
    streams.delete(streamId);
    if (!stream.aborted) {
      return { tempPath: stream.tempPath, bytesWritten: stream.highestWatermark };
    }
    await removeStream(stream);
    return { tempPath: null, bytesWritten: 0 };
  }

  return {
    async openExportStreamFile({ extension = 'mp4' } = {}) {
      if (!/^[a-z0-9]{1,8}$/.test(extension)) {
        throw new Error(`Invalid export stream extension: ${extension}`);
      }
      const streamId = `quillary-export-stream-${randomUUID()}`;
      const sessionDir = await createExportFolder(directories);
      const tempPath = join(sessionDir, `${streamId}.${extension}`);
      try {
        // The folder is closed to other users. The file itself gets normal permissions, because it
        // is moved to where the user may want to share it.
        const fileHandle = await open(tempPath, 'wx+');
        streams.set(streamId, {
          sessionDir,
          tempPath,
          fileHandle,
          highestWatermark: 0,
          writeQueue: Promise.resolve(),
          aborted: false,
        });
      } catch (error) {
        await deleteTemporary(sessionDir);
        throw error;
      }
      temps.registerManagedExportTemp(tempPath);
      return { streamId, tempPath };
    },

    async writeExportStreamAt(streamId, position, data) {
      const stream = findStream(streamId);
      if (stream.aborted) throw new Error('Export stream was aborted');
      if (stream.closing) throw new Error(`Export stream not found: ${streamId}`);
      if (!Number.isSafeInteger(position) || position < 0 || !(data instanceof Uint8Array)) {
        throw new TypeError('Invalid export stream write');
      }
      const write = stream.writeQueue.then(async () => {
        if (stream.aborted) return;
        await writeAll(stream.fileHandle, data, position);
        stream.highestWatermark = Math.max(stream.highestWatermark, position + data.length);
      });
      stream.writeQueue = write.catch(() => undefined);
      await write;
    },

    async closeExportStreamFile(streamId, { abort = false } = {}) {
      const stream = findStream(streamId);
      // This also applies to a close that is waiting for its last writes, so that a cancelled
      // export leaves no file.
      stream.aborted ||= abort === true;
      stream.closing ??= close(streamId, stream);
      return stream.closing;
    },

    async cleanupExportStreams() {
      const open = [...streams.values()];
      streams.clear();
      for (const stream of open) stream.aborted = true;
      await Promise.all(
        open.map(async (stream) => {
          await stream.fileHandle.close().catch(() => undefined);
          await removeStream(stream);
        }),
      );
      await temps.discardAll();
    },
  };
}
