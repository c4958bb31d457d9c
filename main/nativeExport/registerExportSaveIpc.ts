import { access } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { ExportSaveResult } from '../../bridge/records/nativeExport';
import type { ShellWindow } from '../../shell';
import { addMissingExtension } from '../app/addMissingExtension';
import type { MainContext } from '../app/context';
import { inLanguage } from '../app/desktopLanguage';
import { describeFileFailure } from '../app/fileFailures';
import { normalizeCaptionSidecar, writeCaptionSidecars } from './captionFiles';
import { inMemorySaveLimitError } from './inMemorySaveLimit';
import { isInsideTempDirectory, type ManagedExportTemps } from './managedExportTemps';
import { moveExportToDestination, writeInPlace } from './replaceFile';

const video = { title: 'Save Exported Video', name: 'MP4 Video', extension: 'mp4' } as const;
const gif = { title: 'Save Exported GIF', name: 'GIF Image', extension: 'gif' } as const;

/** The last step of every export: the finished file goes where the user wants it. */
export function registerExportSaveIpc(
  { ipc, shell, directories, approvedMedia }: MainContext,
  temps: ManagedExportTemps,
) {
  async function askForDestination(parent: ShellWindow, fileName: string): Promise<string | null> {
    const { extension, ...kind } = fileName.toLowerCase().endsWith('.gif') ? gif : video;
    const title = inLanguage(kind.title);
    const chosen = await shell.dialogs.saveFile({
      title,
      defaultPath: join(shell.app.getFolder('downloads'), fileName),
      filters: [{ name: inLanguage(kind.name), extensions: [extension] }],
      parent: parent.isDestroyed() ? null : parent,
    });
    if (!chosen) return null;
    return addMissingExtension(shell.dialogs, chosen, { title, extension: `.${extension}` });
  }

  /** Without a destination the user has dismissed the dialog. */
  async function save(
    failure: string,
    findDestination: () => string | Promise<string | null>,
    captions: unknown,
    put: (destination: string) => Promise<void>,
  ): Promise<ExportSaveResult> {
    try {
      const path = await findDestination();
      if (path === null) return { success: false, canceled: true, message: 'Export canceled' };
      await put(path);
      const hasCaptions = await writeCaptionSidecars(path, normalizeCaptionSidecar(captions));
      await approvedMedia.approveMediaPathWithRealpath(path);
      const warning = hasCaptions ? '' : ' Captions could not be saved alongside the video.';
      const message = `Video exported successfully${warning}`;
      return { success: true, path, canceled: false, message };
    } catch (error) {
      console.error(`${failure}:`, error);
      return {
        success: false,
        canceled: false,
        message: describeFileFailure(failure, error),
        error: String(error),
      };
    }
  }

  ipc.handle('finalize-exported-video', async (sender, payload) => {
    const { tempPath, fileName, outputPath, captionSidecar } = payload ?? {};
    if (typeof tempPath !== 'string' || typeof fileName !== 'string') {
      return { success: false, error: 'Invalid finalize-exported-video payload' };
    }
    if (
      !isInsideTempDirectory(tempPath, directories.temp) ||
      !temps.isManagedExportTemp(tempPath)
    ) {
      return { success: false, error: 'Temp path is not an app-managed export temp' };
    }
    try {
      await access(tempPath);
    } catch {
      return { success: false, error: `Exported video temp file is missing: ${tempPath}` };
    }
    return save(
      'Failed to save exported video',
      () => (outputPath ? resolve(outputPath) : askForDestination(sender, fileName)),
      captionSidecar,
      async (destination) => {
        await moveExportToDestination(tempPath, destination);
        temps.unregisterManagedExportTemp(tempPath);
      },
    );
  });

  ipc.handle('save-exported-video', async (sender, data, fileName, captions) => {
    const tooLarge = inMemorySaveLimitError(data);
    if (tooLarge) return { success: false, message: tooLarge, error: tooLarge };
    return save(
      'Failed to save exported video',
      () => askForDestination(sender, fileName),
      captions,
      (destination) => writeInPlace(destination, data),
    );
  });

  ipc.handle('write-exported-video-to-path', async (_, data, path, captions) => {
    const tooLarge = inMemorySaveLimitError(data);
    if (tooLarge) return { success: false, message: tooLarge, error: tooLarge, canceled: false };
    return save(
      'Failed to write exported video',
      () => resolve(path),
      captions,
      (destination) => writeInPlace(destination, data),
    );
  });
}
