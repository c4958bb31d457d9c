import { findBridge } from '../../../bridge/page';
import type { ExportSaveResult } from '../../../bridge/records/nativeExport';
import { ExportStream } from '../../export/ExportStream';
import type { ExportResult } from '../../export/types';
import type { PendingExportSave } from '../document/exportStores';

const CHUNK_BYTES = 16 * 1024 * 1024;
/** The largest file that can be sent to the main process in one piece. */
const IN_MEMORY_LIMIT_BYTES = 2 ** 31 - 1;

const UNAVAILABLE: ExportSaveResult = { success: false };

export function discard({ tempFilePath }: { tempFilePath?: string }): void {
  if (tempFilePath === undefined) return;
  findBridge()
    .discardExportedTemp?.(tempFilePath)
    .catch(() => {});
}

/** Deletes the file of an export that isn't needed any more. */
export function discardResult(result: ExportResult): void {
  const video = result.success ? result : result.withoutSound;
  if (video) discard(video);
}

function getExtension(fileName: string): string {
  return fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase() || 'bin';
}

/** Moves a rendered export to where the user wants it; without a path, the main process asks. */
export async function savePendingExport(
  { fileName, tempFilePath, arrayBuffer, captionSidecar, sourcePaths }: PendingExportSave,
  outputPath: string | null = null,
): Promise<ExportSaveResult> {
  const bridge = findBridge();
  if (tempFilePath !== undefined) {
    const payload = { tempPath: tempFilePath, fileName, outputPath, captionSidecar, sourcePaths };
    return (await bridge.finalizeExportedVideo?.(payload)) ?? UNAVAILABLE;
  }
  if (!arrayBuffer) return UNAVAILABLE;
  const bytes = new Uint8Array(arrayBuffer);
  const saving = outputPath
    ? bridge.writeExportedVideoToPath?.(bytes, outputPath, captionSidecar, sourcePaths)
    : bridge.saveExportedVideo?.(bytes, fileName, captionSidecar, sourcePaths);
  return (await saving) ?? UNAVAILABLE;
}

/** Writes the bytes into a file of the main process and answers its path. */
async function streamToTempFile(blob: Blob, extension: string): Promise<string> {
  const stream = await ExportStream.open(extension);
  try {
    for (let position = 0; position < blob.size; position += CHUNK_BYTES) {
      const chunk = await blob.slice(position, position + CHUNK_BYTES).arrayBuffer();
      await stream.write(position, new Uint8Array(chunk));
    }
    return (await stream.close()).tempPath;
  } finally {
    await stream.abort();
  }
}

function describeRefusal(blob: Blob, extension: string): string {
  const kind = extension.toUpperCase();
  return blob.size > IN_MEMORY_LIMIT_BYTES
    ? `The ${kind} export is too large to save through the legacy in-memory path. Please retry the export so Quillary can save it through the temp-file streaming path.`
    : `The ${kind} export could not be saved through the temp-file streaming path, and Quillary will not fall back to the legacy in-memory path for MP4 exports. Please retry the export.`;
}

/**
 * Brings an export that lives in the page to the main process, in pieces. Only a small one may cross
 * at once when that fails, and never a video.
 */
export async function handOverExport(
  blob: Blob,
  save: Pick<PendingExportSave, 'fileName' | 'captionSidecar' | 'sourcePaths'>,
): Promise<PendingExportSave> {
  const extension = getExtension(save.fileName);
  const canStream = ExportStream.isAvailable();
  if (canStream) {
    try {
      return { ...save, tempFilePath: await streamToTempFile(blob, extension) };
    } catch (error) {
      console.warn('The export could not be written in pieces:', error);
    }
  }
  if (blob.size > IN_MEMORY_LIMIT_BYTES || (canStream && extension === 'mp4')) {
    throw new Error(describeRefusal(blob, extension));
  }
  return { ...save, arrayBuffer: await blob.arrayBuffer() };
}
