import { findBridge } from '../../../bridge/page';
import type { ExportSaveResult } from '../../../bridge/records/nativeExport';
import type { ExportResult } from '../../export/types';
import type { PendingExportSave } from '../document/exportStores';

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

/** Only where a page can't write files, an export is in its memory, and crosses all at once. */
export async function handOverExport(
  blob: Blob,
  save: Pick<PendingExportSave, 'fileName' | 'captionSidecar' | 'sourcePaths'>,
): Promise<PendingExportSave> {
  if (blob.size > IN_MEMORY_LIMIT_BYTES) {
    const kind = save.fileName.slice(save.fileName.lastIndexOf('.') + 1).toUpperCase();
    throw new Error(
      `The ${kind} export is too large to save through the legacy in-memory path. Please retry the export so Quillary can save it through the temp-file streaming path.`,
    );
  }
  return { ...save, arrayBuffer: await blob.arrayBuffer() };
}
